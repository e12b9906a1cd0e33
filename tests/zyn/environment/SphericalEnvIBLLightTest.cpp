#include "zyn/lights/SphericalEnvIBLLight.h"

#include <gtest/gtest.h>

#include "../PaintedMap.h"
#include "../shading/ShadingParts.h"
#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/backgrounds/SphereMapBackground.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/lighting/PhongBRDF.h"

namespace {

using namespace ZYN;

class EnvironmentLight : public testing::Test {
protected:
    Ref<IBackgroundShader> makeSky() {
        const Ref<SphereMapBackground> background(new SphereMapBackground);
        background->setParameter("Use Constant Color", false);
        background->setParameter("Environment Map", mMaps.make(256, 128, [](float u, float v) {
            return PaintSky(u, 1 - v); // the sky is in the last rows
        }));
        return background;
    }

    MapMaker mMaps;
    const Ref<SphericalEnvIBLLight> mpLight = new SphericalEnvIBLLight;
    const Ray mRay{{0, 0, 1, 1}, {0, 0, -1, 0}};
    const HitAttributes mHit{};
    RenderContext mContext;
    const ShadingPoint mPoint = {{0, 0, 0, 1}, {0, 0, 1, 0}, {0, 0, 1, 0}, {0, 0, 1, 0},
                                 mRay,         mHit,         mContext};
};

TEST_F(EnvironmentLight, Parameters) {
    EXPECT_EQ(mpLight->getParameterCount(), 6);
    EXPECT_TRUE(mpLight->getCastsShadows() && mpLight->getTransparentShadows());
    EXPECT_EQ(mpLight->getSamples(), 64);
    mpLight->setParameter("Samples", 50);
    EXPECT_EQ(mpLight->getSamples(), 49);
}

TEST_F(EnvironmentLight, GivesNothingWithoutABackground) {
    LightSample sample;
    EXPECT_FALSE(mpLight->getDiffuseSample(0.5f, 0.5f, mPoint, 0, &sample));
    EXPECT_FALSE(mpLight->getSpecularSample(0.5f, 0.5f, mPoint, mPoint.mNormal, 5, 0, &sample));
    EXPECT_EQ(mpLight->illuminate(0.5f, 0.5f, mPoint, 0).mColor.x, 0);
    EXPECT_FALSE(mpLight->usesEnvironmentSampling());
    float4 sum(0.0f);
    const PhongBRDF brdf;
    mpLight->addSampleContribution(0.5f, 0.5f, mPoint, brdf, {}, &sum);
    mpLight->addUnshadowedContribution(mPoint, brdf, {}, &sum);
    EXPECT_EQ(sum.x, 0);
}

TEST_F(EnvironmentLight, EvenSurroundingsAreSampledAllAround) {
    mpLight->setBackground(Ref<IBackgroundShader>(new ConstantColorBackground));
    LightSample sample;
    ASSERT_TRUE(mpLight->getDiffuseSample(0.25f, 0.25f, mPoint, 0, &sample));
    EXPECT_FLOAT_EQ(sample.mColor.x, 0.7f);
    EXPECT_NEAR(sample.mDirection.z, 0.5, 1e-4);
    EXPECT_EQ(sample.mfDistance, 1e8f);
    sample = mpLight->illuminate(0.25f, 0.25f, mPoint, 0);
    EXPECT_FLOAT_EQ(sample.mColor.x, 1.4f);
    EXPECT_NEAR(sample.mDirection.z, 0.25, 1e-4);
    sample = mpLight->radianceFromDirection(mPoint.mPosition, mPoint.mNormal);
    EXPECT_FLOAT_EQ(sample.mColor.x, 0.7f);
}

TEST_F(EnvironmentLight, LightsSmokeFromAllSidesWhateverLiesBehind) {
    mpLight->setBackground(makeSky());
    mpLight->setCastsShadows(false);
    PhongBRDF brdf;
    brdf.mSpecular = float4(0.0f);
    float light[2] = {};
    for (int i = 0; i < 2; ++i) {
        float4 sum(0.0f);
        for (int k = 0; k < 400; ++k)
            mpLight->integrate(i ? mPoint.turnedRound() : mPoint, brdf, false, &sum);
        light[i] = sum.x / 400;
    }
    EXPECT_GT(light[0], 1);
    EXPECT_NEAR(light[0], light[1], 0.03f * light[0]);
}

TEST_F(EnvironmentLight, LightsASurfaceWithoutMakingItMoreOpaque) {
    mpLight->setBackground(Ref<IBackgroundShader>(new ConstantColorBackground));
    const Ref<Shader> shader(ObjectFactory().create("CompleteOpenGL"));
    shader->setParameter("Diffuse", 0.5f, 0.5f, 0.5f, 1.0f);
    shader->setParameter("Specular", 0.0f, 0.0f, 0.0f, 1.0f);
    LitSquare square(shader);
    square.mpLights->clearLights();
    square.mpLights->addLight(mpLight);
    Ray ray = LitSquare::rayFrom(1);
    ASSERT_TRUE(square.prepare().traceAndShade(&ray, kNoSky));
    EXPECT_FLOAT_EQ(ray.mShaded.mColor.x, 0.35f);
    EXPECT_TRUE(ray.mShaded.isOpaque());
}

// Or brushed metal would show a polished ball as a matt one, with a blot for the sun.
TEST_F(EnvironmentLight, HighlightsInRoughMirrorsAreAsSharpButHaveNoDots) {
    const float4 sun = SphereMapBackground::kDefaultTransform * MapDirection(0.7f, 0.7f);
    mpLight->setBackground(makeSky());
    Ray bent = mRay;
    bent.mbBent = true;
    const ShadingPoint point = {
        mPoint.mPosition, mPoint.mNormal, mPoint.mNormal, mPoint.mView, bent, mHit, mContext};
    for (const bool steady : {false, true}) {
        mpLight->setParameter("Steady", steady);
        for (const float4& axis : {mPoint.mNormal, sun}) {
            LightSample direct, mirrored;
            ASSERT_TRUE(mpLight->getSpecularSample(0.5f, 0.999f, mPoint, axis, 1e4f, 0, &direct));
            ASSERT_TRUE(mpLight->getSpecularSample(0.5f, 0.999f, point, axis, 1e4f, 0, &mirrored));
            EXPECT_EQ(direct.mColor.x > Ray::kBrightestSource, axis.x == sun.x);
            EXPECT_EQ(mirrored.mColor.x, std::min(direct.mColor.x, Ray::kBrightestSource));
        }
    }
}

// Narrow highlights look into their own direction, wide ones towards the sun.
TEST_F(EnvironmentLight, HighlightsAskTheMapUnlessTheyAreNarrow) {
    mpLight->setBackground(makeSky());
    EXPECT_TRUE(mpLight->usesEnvironmentSampling());

    LightSample wide, narrow, soft;
    ASSERT_TRUE(mpLight->getSpecularSample(0.5f, 0.5f, mPoint, mPoint.mNormal, 2, 0, &wide));
    ASSERT_TRUE(mpLight->getSpecularSample(0.5f, 0.5f, mPoint, mPoint.mNormal, 500, 0, &narrow));
    EXPECT_GT(wide.mColor.x, 2);
    EXPECT_GT(narrow.mDirection.z, 0.99f);
    EXPECT_LT(narrow.mColor.x, 1);

    // Only the eye sees narrow ones: for another surface they would be rare and bright. It still
    // sees where they are.
    Ray gathering = mRay;
    gathering.incrementCounter(COUNT_DIFFUSE);
    const ShadingPoint point = {mPoint.mPosition, mPoint.mNormal, mPoint.mNormal, mPoint.mView,
                                gathering,        mHit,           mContext};
    ASSERT_TRUE(mpLight->getSpecularSample(0.5f, 0.5f, mPoint, mPoint.mNormal, 20, 0, &soft));
    ASSERT_TRUE(mpLight->getSpecularSample(0.5f, 0.5f, point, mPoint.mNormal, 500, 0, &narrow));
    EXPECT_EQ(narrow.mColor.x, soft.mColor.x);
}

TEST_F(EnvironmentLight, HasHighlightsWithoutGrainWhereItIsSteady) {
    mpLight->setBackground(makeSky());
    mpLight->setParameter("Steady", true);
    mpLight->setCastsShadows(false);
    PhongBRDF brdf;
    brdf.mDiffuse = float4(0.0f);
    brdf.mSpecular = float4(1.0f);
    for (const float shininess : {2.0f, 500.0f}) {
        brdf.mfShininess = shininess;
        float4 light(0.0f), again(0.0f);
        mpLight->addSampleContribution(0.2f, 0.9f, mPoint, brdf, {}, &light);
        mpLight->addSampleContribution(0.7f, 0.4f, mPoint, brdf, {}, &again);
        EXPECT_GT(light.x, 0.2f) << shininess;
        EXPECT_EQ(light.x, again.x) << shininess;
    }
}

// One shadow ray for a wide highlight would show things with hard edges on a matt surface.
TEST_F(EnvironmentLight, HidesOnlySharpHighlightsWhereItIsSteady) {
    mpLight->setBackground(makeSky());
    mpLight->setParameter("Steady", true);
    LitSquare above(Ref<Shader>(ObjectFactory().create("CompleteOpenGL")));
    const ShadingPoint point = {{0.25f, 0.5f, -1, 1}, mPoint.mNormal, mPoint.mNormal,
                                mPoint.mView,         mRay,           mHit,
                                above.prepare()};
    PhongBRDF brdf;
    brdf.mDiffuse = float4(0.0f);
    brdf.mSpecular = float4(1.0f);
    for (const bool isSharp : {false, true}) {
        brdf.mfShininess = isSharp ? 500 : 2;
        float4 light(0.0f);
        mpLight->addSampleContribution(0.5f, 0.5f, point, brdf, {}, &light);
        EXPECT_EQ(light.x > 0, !isSharp);
    }
}

TEST_F(EnvironmentLight, OneSampleServesBothLobes) {
    PhongBRDF brdf;
    brdf.mDiffuse = brdf.mSpecular = float4(0.0f);
    LightSample sample;
    EXPECT_FALSE(mpLight->sampleAndShade(0.25f, 0.25f, mPoint, brdf, true, &sample));
    mpLight->setBackground(makeSky());
    EXPECT_FALSE(mpLight->sampleAndShade(0.25f, 0.25f, mPoint, brdf, true, &sample));

    brdf.mSpecular = float4(1.0f); // reflects what lies above, and not what lies below
    brdf.mfShininess = 2;
    ASSERT_TRUE(mpLight->sampleAndShade(0.5f, 0.5f, mPoint, brdf, true, &sample));
    EXPECT_GT(sample.mDirection.z, 0);

    mpLight->setBackground(Ref<IBackgroundShader>(new ConstantColorBackground));
    EXPECT_FALSE(mpLight->sampleAndShade(0.25f, 0.25f, mPoint, brdf, true, &sample));
    mpLight->setParameter("Evaluate Highlights", false);
    brdf.mDiffuse = float4(1.0f);
    brdf.mSpecular = float4(0.0f);
    ASSERT_TRUE(mpLight->sampleAndShade(0.25f, 0.25f, mPoint, brdf, true, &sample));
    EXPECT_NEAR(sample.mColor.x, 0.7f * 0.5f, 1e-4f);
}

} // namespace
