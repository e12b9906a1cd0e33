// What the host's material makes of its images.
#include <gtest/gtest.h>

#include <cmath>

#include "../ExpectNear.h"
#include "../PaintedMap.h"
#include "ShadingParts.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace {

using namespace ZYN;

class UberTextures : public testing::Test {
protected:
    void setTexture(const char* name, const float4& color) {
        mpMaterial->setParameter(name, mMaps.fill(color));
    }

    // The normal of a surface that faces up, after the material's images.
    ShadingFrame frameAt(float u, float v, float side = 1) {
        mHit.mNormal = mHit.mGeometricNormal = {0, 0, 1, 0};
        mHit.mTangent = {1, 0, 0, 0};
        mHit.mBinormal = {0, 1, 0, 0};
        mHit.mTexCoords[0] = {u, v, 0, 0};
        mRay = LitSquare::rayFrom(side);
        return mpMaterial->computeShadingFrame(mRay, mHit, mContext, true, false);
    }

    const MapMaker mMaps;
    const Ref<QuillmereUberShader> mpMaterial = new QuillmereUberShader;
    RenderContext mContext;
    HitAttributes mHit;
    Ray mRay;
    const float2 mUV = {0.3f, 0.6f};
};

TEST_F(UberTextures, LieOverTheMaterialsColorsWithTheirAlpha) {
    mpMaterial->setParameter("Diffuse", 0.0f, 1.0f, 1.0f, 1.0f);
    mpMaterial->setParameter("Reflection", 0.0f, 0.0f, 1.0f, 0.0f);
    mpMaterial->setParameter("Emissive", 0.0f, 0.0f, 0.0f, 7.0f);
    struct {
        float mfAlpha, mfShare;
    } const cases[] = {{0, 0}, {0.5f, 0.5f}, {1.1f, 1.1f}, {51, 0.2f}, {255, 1}};
    for (const auto [alpha, share] : cases) {
        SCOPED_TRACE(alpha);
        for (const char* map : {"DiffuseTexture", "ReflectionTexture", "EmissiveTexture"})
            setTexture(map, {1, 0, 0, alpha});
        ExpectColor(mpMaterial->sampleDiffuse(mUV, 0, FILTER_BILINEAR),
                    {share, 1 - share, 1 - share, 1});
        ExpectColor(mpMaterial->sampleReflection(mUV, 0, FILTER_NEAREST), {share, 0, 1 - share, 0});
        ExpectColor(mpMaterial->getEmission(mUV, 0, mHit, mContext), {share, 0, 0, 1});
    }
    mpMaterial->setParameter("EmissiveTexture", Ref<ITexture2D>());
    ExpectColor(mpMaterial->getEmission(mUV, 0, mHit, mContext), {0, 0, 0, 7});
}

TEST_F(UberTextures, OpacityComesFromBrightnessOrFromTheDiffuseAlpha) {
    mpMaterial->setParameter("Transparency", 0.25f, 0.5f, 1.5f, 0.0f);
    ExpectColor(mpMaterial->getOpacity(mUV, 0), {0.75f, 0.5f, -0.5f, -0.5f});

    setTexture("OpacityTexture", {0.25f, 0.5f, 0, 1});
    ExpectColor(mpMaterial->getOpacity(mUV, 0), {0.5f, 0.5f, 0.5f, 0});

    const Ref<ITexture2D> cutOut = mMaps.fill({0.2f, 0.4f, 0.6f, 0.5f});
    mpMaterial->setParameter("OpacityTexture", cutOut);
    mpMaterial->setParameter("DiffuseTexture", cutOut);
    ExpectColor(mpMaterial->sampleDiffuse(mUV, 0, FILTER_BILINEAR), {0.2f, 0.4f, 0.6f, 1});
    ExpectColor(mpMaterial->getOpacity(mUV, 0), {0.375f, 0.25f, 0, 0});
}

TEST_F(UberTextures, ShininessStaysInItsTable) {
    struct {
        float mfRed, mfExponent;
    } const cases[] = {{0, 2}, {0.5f, 64}, {1, 128}, {7, 128}, {-1, 2}, {NAN, 2}};
    for (const auto [red, exponent] : cases) {
        setTexture("ShininessTexture", {red, 0, 0, 1});
        EXPECT_NEAR(mpMaterial->sampleShininess(mUV, 0, FILTER_NEAREST), exponent, 0.2f) << red;
    }
}

TEST_F(UberTextures, UnlitImagesMayBlendWithTheDiffuseColor) {
    mpMaterial->setParameter("Diffuse", 0.0f, 1.0f, 0.0f, 1.0f);
    setTexture("UnlitDiffuseTexture", {1, 0, 0, 0.25f});
    ExpectColor(mpMaterial->getUnlitColor(mUV, 0), {1, 0, 0, 0.25f});
    mpMaterial->setParameter("BlendUnlitWithBaseValue", true);
    ExpectColor(mpMaterial->getUnlitColor(mUV, 0), {0.25f, 0.75f, 0, 1});
}

TEST_F(UberTextures, NormalMapsReplaceTheNormalWhereTheyArePainted) {
    setTexture("NormalTexture", {0.8f, 0.5f, 0.9f, 1});
    ExpectColor(frameAt(0.5f, 0.5f).mNormal, {0.6f, 0, 0.8f, 0});
    for (const float blank : {0.0f, 1.0f}) {
        setTexture("NormalTexture", {blank, blank, blank, 1});
        const ShadingFrame frame = frameAt(0.5f, 0.5f);
        ExpectColor(frame.mNormal, {0, 0, 1, 0});
        EXPECT_TRUE(frame.mbPerturbed);
    }
}

// Enlarged maps are smooth instead of tiled.
TEST_F(UberTextures, NormalsChangeGraduallyBetweenTexels) {
    mpMaterial->setParameter("NormalTexture", mMaps.make(4, 4, [](float u, float) {
        return float4(u < 0.5f ? 0.8f : 0.2f, 0.5f, 0.9f, 1);
    }));
    ExpectColor(frameAt(0.375f, 0.5f).mNormal, {0.6f, 0, 0.8f, 0});
    ExpectColor(frameAt(0.5f, 0.5f).mNormal, {0, 0, 1, 0});
}

TEST_F(UberTextures, TheSkyAboveDoesNotMixWithTheGround) {
    mpMaterial->setParameter("EnvironmentTexture", mMaps.make(8, 4, [](float, float v) {
        return float4(v < 0.5f ? 1.0f : 0.0f);
    }));
    for (const float up : {-1.0f, 1.0f}) {
        const float4 seen =
            mpMaterial->lookupEnvironment({0, up, 0, 0}, 0, float4(1.0f), FILTER_BILINEAR);
        EXPECT_EQ(seen.x, up < 0); // the material's map is turned
    }
}

// A slope that rises with u tilts the normal back towards smaller u, seen from either side.
TEST_F(UberTextures, BumpMapsTiltTheNormalAwayFromTheSlope) {
    constexpr int kSize = 64;
    mpMaterial->setParameter("BumpTexture", mMaps.make(kSize, kSize, [](float u, float) {
        return float4(8 * u, 0, 0, 1);
    }));
    // Two texels' difference, twice.
    const float slope = 2 * 8 * 2.0f / kSize, unit = std::sqrt(1 + slope * slope);
    ExpectColor(frameAt(0.5f, 0.5f).mNormal, {-slope / unit, 0, 1 / unit, 0});
    ExpectColor(frameAt(0.5f, 0.5f, -1).mNormal, {slope / unit, 0, -1 / unit, 0});

    mpMaterial->setParameter("BumpTextureScale", 0.0f, 1.0f);
    const ShadingFrame frame = frameAt(0.5f, 0.5f);
    ExpectColor(frame.mNormal, {0, 0, 1, 0});
    EXPECT_TRUE(frame.mbPerturbed);
}

} // namespace
