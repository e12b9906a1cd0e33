// What the host's material does with a hit, without its images.
#include <gtest/gtest.h>

#include <cstring>
#include <limits>

#include "../CountingAllocator.h"
#include "../ExpectNear.h"
#include "../PaintedMap.h"
#include "ShadingParts.h"
#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/shaders/uber/Jitter.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace {

using namespace ZYN;

constexpr float4 kOpaque(1, 1, 1, 0);

// A matt square under one straight light, whose faces have flags and ids.
class UberSquare : public LitSquare {
public:
    UberSquare() : LitSquare(Ref<IShader>(new QuillmereUberShader)) {
        mpMesh->setFaceStream(FACE_FLAGS, 1, UINT, mFlags);
        mpMesh->setFaceStream(FACE_ID, 1, UINT, mIds);
        mpMaterial->setParameter("Specular", 0.0f, 0.0f, 0.0f, 0.0f);
        mpMaterial->setParameter("Reflection", 0.0f, 0.0f, 0.0f, 0.0f);
        SetIntegrator(&mContext, mIntegrator);
    }

    void setFlags(uint32_t flags) { mFlags[0] = mFlags[1] = flags; }
    void setId(uint32_t id) { mIds[0] = mIds[1] = id; }

    ShadedColor shade(Ray ray = rayFrom(1)) {
        prepare().traceAndShade(&ray, kNoSky);
        EXPECT_TRUE(ray.mpHit);
        return ray.mShaded;
    }

    const Ref<QuillmereUberShader> mpMaterial =
        static_cast<QuillmereUberShader*>(mpInstance->getShader());

private:
    uint32_t mFlags[2] = {kDefaultFaceFlags, kDefaultFaceFlags};
    uint32_t mIds[2] = {};
    const ProgressiveIntegrator2D mIntegrator;
};

TEST(UberShader, WorksOutWhatFollowsFromEachParameter) {
    const Ref<QuillmereUberShader> shader(new QuillmereUberShader);
    shader->setParameter("Irradiance Max Bounces", 5);
    int bounces = 0;
    EXPECT_TRUE(shader->getParameter("Irradiance Max Bounces", &bounces));
    EXPECT_EQ(bounces, 1);

    const uint32_t dark = LastChangeStamp();
    shader->setParameter("Emissive", 0.0f, 0.0f, 0.0f, 5.0f);
    EXPECT_FALSE(shader->hasSwitchedSince(dark)) << "alpha gives no light";
    shader->setParameter("Emissive", 0.0f, 0.5f, 0.0f, 0.0f);
    EXPECT_TRUE(shader->isEmissive());
    EXPECT_TRUE(shader->hasSwitchedSince(dark));
    const uint32_t glowing = LastChangeStamp();
    shader->setParameter("Emissive", 0.5f, 0.0f, 0.0f, 0.0f);
    EXPECT_FALSE(shader->hasSwitchedSince(glowing));

    shader->setParameter("Transparency", 0.0f, -0.5f, 0.0f, 1.0f);
    EXPECT_FALSE(shader->isTransparent());
    shader->setParameter("Transparency", 0.0f, 0.0f, -0.5f, 0.0f);
    EXPECT_TRUE(shader->isTransparent());
}

TEST(UberShader, WithoutMemoryForItsBackgroundKeepsItsParameters) {
    CountingAllocator allocator;
    allocator.mnRefuseAfter = 1;
    const Ref<QuillmereUberShader> shader(new QuillmereUberShader);
    ASSERT_TRUE(shader);
    EXPECT_LT(allocator.mnRefuseAfter, 0);
    const uint32_t before = LastChangeStamp();
    shader->setParameter("Emissive", 0.0f, 0.5f, 0.0f, 0.0f);
    EXPECT_TRUE(shader->hasSwitchedSince(before));
}

TEST(UberShader, LightsASurfaceWithItsColors) {
    UberSquare square;
    square.mpMaterial->setParameter("Diffuse", 0.5f, 0.25f, 1.0f, 1.0f);
    ExpectColor(square.shade().mColor, {0.5f, 0.25f, 1, 0});
    ExpectColor(square.shade().mOpacity, kOpaque);

    square.mpMaterial->setParameter("Ambient", 1.0f, 1.0f, 0.0f, 0.0f);
    square.mpMaterial->setParameter("Emissive", 0.0f, 0.0f, 2.0f, 0.0f);
    square.mpMaterial->setParameter("Specular", 0.1f, 0.0f, 0.0f, 1.0f);
    ExpectColor(square.shade().mColor, {1.1f, 0.5f, 3, 0});
}

TEST(UberShader, OnlyWhatTheCameraSeesGlowsAndTakesTheSecondLights) {
    UberSquare square;
    const Ref<LightCollection> more(new LightCollection);
    more->addLight(Ref<Light>(new StraightLight));
    square.mpInstance->setSecondLightCollection(more);
    square.mpMaterial->setParameter("Emissive", 0.0f, 0.0f, 1.0f, 0.0f);
    ExpectColor(square.shade().mColor, {2, 2, 3, 0});

    Ray gathered = LitSquare::rayFrom(1);
    gathered.incrementCounter(COUNT_DIFFUSE);
    ExpectColor(square.shade(gathered).mColor, {1, 1, 1, 0});

    square.mpLight->mnKind = LIGHT_MESH;
    ExpectColor(square.shade(gathered).mColor, {0, 0, 0, 0});
}

TEST(UberShader, TakesTheFirstExitThatApplies) {
    UberSquare square;
    Ray deep = LitSquare::rayFrom(1);
    deep.mnDepth = 50;
    ExpectColor(square.shade(deep).mOpacity, kOpaque);
    deep.mnDepth = 51;
    ExpectColor(square.shade(deep).mOpacity, float4(0.0f));

    Ray emission = LitSquare::rayFrom(1);
    emission.setKind(RAY_EMISSION);
    ExpectColor(square.shade(emission).mColor, float4(0.0f));
    ExpectColor(square.shade(emission).mOpacity, kOpaque);
    square.mpMaterial->setParameter("Emissive", 0.0f, 3.0f, 0.0f, 1.0f);
    ExpectColor(square.shade(emission).mColor, {0, 3, 0, 0});

    square.mpMaterial->setParameter("RenderFaceIDs", true);
    square.setId(0xC00007); // as a float this is no number
    for (const Ray& ray : {emission, deep}) {
        const float seen = square.shade(ray).mColor.x;
        uint32_t bits;
        std::memcpy(&bits, &seen, sizeof bits);
        EXPECT_EQ(bits, 0xFFC00007);
    }

    square.setFlags(FACE_NOT_RENDERED);
    ExpectColor(square.shade(deep).mColor, float4(0.0f));
    ExpectColor(square.shade(deep).mOpacity, float4(0.0f));
}

TEST(UberShader, ColorsTheLightThatPasses) {
    UberSquare square;
    square.mpMaterial->setParameter("Diffuse", 1.0f, 0.5f, 0.0f, 1.0f);
    square.mpMaterial->setParameter("Transparency", 0.5f, 0.5f, 0.5f, 0.0f);
    Ray shadow = LitSquare::rayFrom(1);
    shadow.setKind(RAY_SHADOW);
    // Of half the light, the colour's share passes, and half of the rest.
    ExpectColor(square.shade(shadow).mOpacity, {0.5f, 0.625f, 0.75f, 0});
    ExpectColor(square.shade(shadow).mColor, float4(0.0f));
}

TEST(UberShader, NeverShowsColorsThatArentNumbers) {
    UberSquare square;
    for (const float bad : {std::numeric_limits<float>::infinity(), std::nanf("")}) {
        square.mpLight->mSample.mColor = {bad, 1, 1, 0};
        ExpectColor(square.shade().mColor, float4(0.0f));
        ExpectColor(square.shade().mOpacity, kOpaque);
    }
}

// One such pixel would stay in the picture forever, and spoil those around it.
TEST(UberShader, TakesNoOpacityThatIsntANumber) {
    const MapMaker maps;
    UberSquare square;
    square.mpMaterial->setParameter("Transparency", 0.25f, 0.25f, 0.25f, 0.0f);
    square.mpMaterial->setParameter("OpacityTexture", maps.fill(float4(std::nanf(""))));
    EXPECT_TRUE(isFinite4(square.shade().mOpacity));
    Ray shadow = LitSquare::rayFrom(1);
    shadow.setKind(RAY_SHADOW);
    EXPECT_TRUE(isFinite4(square.shade(shadow).mOpacity));
}

TEST(UberShader, HidesWhatLiesBehindButNotTheBackground) {
    UberSquare square;
    square.setFlags(FACE_NOT_RENDERED);
    const Ref<ConstantColorBackground> picture(new ConstantColorBackground);
    picture->setParameter("Background Color", 0.0f, 0.5f, 0.0f, 1.0f);
    square.mContext.mpBackground[0] = picture.get();
    ExpectColor(square.shade().mColor, {0, 0.5f, 0, 0});
    ExpectColor(square.shade().mOpacity, kOpaque);
}

TEST(UberShader, MarksRepairedFaces) {
    UberSquare square;
    float colors[64] = {};
    const float lit[] = {1, 0, 0, 0.5f}, finished[] = {0, 1, 0, -0.5f};
    std::copy(lit, lit + 4, colors + 4);            // repair type 1
    std::copy(finished, finished + 4, colors + 60); // and 15
    square.mpMaterial->setParameter("RepairTypeColorLUT", colors, 64);
    square.mpMaterial->setParameter("Ambient", 1.0f, 1.0f, 1.0f, 0.0f);
    const float4 plain(2, 2, 2, 0);

    square.setId(1);
    ExpectColor(square.shade().mColor, plain);
    square.mpMaterial->setParameter("IncludeFaceRepairType", true);
    ExpectColor(square.shade().mColor, {2, 1, 1, 0});
    square.setId(15);
    ExpectColor(square.shade().mColor, {1, 1.5f, 1, 0});
    for (const uint32_t unknown : {0u, 16u, ~0u}) {
        square.setId(unknown);
        ExpectColor(square.shade().mColor, plain);
    }
}

TEST(UberShader, TurnsNormalsTowardsTheViewer) {
    UberSquare square;
    const Ray below = LitSquare::rayFrom(-1);
    HitAttributes hit;
    hit.mPosition = {0, 0, 0, 1};
    hit.mNormal = {0, 0.6f, 0.8f, 0};
    hit.mGeometricNormal = {0, 0, 1, 0};
    const ShadingFrame smooth =
        square.mpMaterial->computeShadingFrame(below, hit, square.mContext, true, false);
    EXPECT_TRUE(smooth.mbBackfacing);
    ExpectColor(smooth.mView, {0, 0, -1, 0});
    ExpectColor(smooth.mNormal, {0, -0.6f, -0.8f, 0});
    ExpectColor(smooth.mGeometricNormal, {0, 0, -1, 0});

    const ShadingFrame flat =
        square.mpMaterial->computeShadingFrame(below, hit, square.mContext, true, true);
    ExpectColor(flat.mNormal, {0, 0, -1, 0});
    ExpectColor(flat.mPlainNormal, {0, 0, -1, 0});
}

TEST(UberShader, RoughnessAndNoiseBendTheNormal) {
    UberSquare square;
    HitAttributes hit;
    hit.mPosition = {0.3f, 0.4f, 0.5f, 1};
    hit.mNormal = hit.mGeometricNormal = {0, 0, 1, 0};
    hit.mTangent = {1, 0, 0, 0};
    Ray ray = LitSquare::rayFrom(1);
    const auto normal = [&] {
        return square.mpMaterial->computeShadingFrame(ray, hit, square.mContext, false, false)
            .mNormal;
    };
    square.mpMaterial->setParameter("Roughness Strength", 0.4f);
    constexpr int kDraws = 4000;
    float4 squares(0.0f);
    for (int i = 0; i < kDraws; ++i) {
        const float4 n = normal();
        EXPECT_NEAR(length(n), 1, 1e-5f);
        squares += n * n;
    }
    // The bend is half the strength on both sides, a little less at unit length.
    EXPECT_NEAR(std::sqrt(squares.x / kDraws), 0.19f, 0.015f);
    EXPECT_NEAR(std::sqrt(squares.y / kDraws), 0.19f, 0.015f);
    ray.setKind(RAY_SHADOW);
    ExpectColor(normal(), {0, 0, 1, 0});

    square.mpMaterial->setParameter("VolumeNoiseParameters", 2.0f, 2.0f, 1.0f, 0.5f);
    const float4 noisy = normal();
    EXPECT_NE(noisy.x, 0);
    EXPECT_NEAR(length(noisy), 1, 1e-5f) << "or highlights burst into white specks";

    const float2 rare = gaussianPair(0.5f, 0, 0.25f); // a legal draw
    EXPECT_TRUE(std::isfinite(rare.x) && std::isfinite(rare.y));
}

} // namespace
