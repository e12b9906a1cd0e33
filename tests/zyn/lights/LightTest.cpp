// What all lights have in common: strata, shadows, and how they reach a surface.
#include <gtest/gtest.h>

#include "../ExpectNear.h"
#include "../shading/ShadingParts.h"
#include "zyn/core/Random.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/lights/PointLight.h"
#include "zyn/math/OrthonormalFrame.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/samplers/UtilsSampling.h"
#include "zyn/scene/PrimitiveCollection.h"

namespace {

using namespace ZYN;

const float4 kUp(0, 0, 1, 0);

TEST(OrthonormalFrame, TurnsDirectionsIntoTheWorld) {
    const struct {
        float4 mNormal, mX, mY, mZ;
    } cases[] = {
        {{0, 0, 1, 0}, {0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}},
        {{3, 0, 0, 0}, {0, 0, -1, 0}, {0, 1, 0, 0}, {1, 0, 0, 0}},
        {{0, 1, 0, 0}, {0, 0, -1, 0}, {-1, 0, 0, 0}, {0, 1, 0, 0}},
        {{0, 0, 1, 1}, {0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, std::sqrt(0.5f), 0}},
    };
    for (const auto& test : cases) {
        OrthonormalFrame frame;
        frame.setFromNormal(test.mNormal);
        const Matrix4 matrix = frame.toMatrix();
        ExpectNear(matrix[0], test.mX);
        ExpectNear(matrix[1], test.mY);
        ExpectNear(matrix[2], test.mZ);
    }
}

TEST(HemisphereSampling, FollowsItsDensity) {
    const float4 normal = normalize(float4(1, -2, 0.5f, 0));
    const int n = 64;
    float even = 0, cosine = 0, lobe = 0;
    for (int i = 0; i < n * n; ++i) {
        const float u = (i % n + 0.5f) / n, v = (i / n + 0.5f) / n;
        even += Dot4(normal, PointOnHemisphere(u, v, normal));
        cosine += Dot4(normal, PointOnHemisphereCosineWeighted(u, v, normal));
        lobe += Dot4(normal, PointOnHemispherePhongWeighted(u, v, normal, 8, normal));
    }
    EXPECT_NEAR(even / (n * n), 1 / 2.0f, 1e-3f);
    EXPECT_NEAR(cosine / (n * n), 2 / 3.0f, 1e-3f);
    EXPECT_NEAR(lobe / (n * n), 9 / 10.0f, 1e-3f);

    // A highlight that leans into the surface stays above it.
    const float4 low = normalize(float4(1, 0, 0.1f, 0));
    for (int i = 0; i <= 16; ++i)
        EXPECT_GE(float4(PointOnHemispherePhongWeighted(i / 16.0f, 0, low, 2, kUp)).z, 0);
    EXPECT_TRUE(isFinite4(PointOnHemispherePhongWeighted(0.5f, 0.5f, kUp, -1, kUp)));
}

// The estimate of the whole surface stays the same, whichever of its lobes is drawn.
TEST(LightSamples, MakeUpForTheChoiceOfALobe) {
    class EvenSky : public Light {
    public:
        LightSample illuminate(float, float, const ShadingPoint&, int) const override {
            return {kUp, 1, float4(1.0f)};
        }
        LightSample radianceFromDirection(const float4&, const float4& direction) const override {
            return {direction, 1, float4(1.0f)};
        }
    };
    const EvenSky light{};
    const Ray ray;
    const HitAttributes hit;
    RenderContext context;
    const ShadingPoint point = {{0, 0, 0, 1}, kUp, kUp, kUp, ray, hit, context};
    PhongBRDF brdf;
    brdf.mDiffuse = {0.75f, 0.75f, 0.75f, 1};
    brdf.mSpecular = {0.25f, 0.25f, 0.25f, 1};

    SeedRandom15(1);
    constexpr int kSamples = 4096;
    int highlights = 0;
    for (int i = 0; i < kSamples; ++i) {
        LightSample sample;
        ASSERT_TRUE(light.getBRDFSample(0.5f, 0.5f, point, brdf, false, &sample));
        const bool isHighlight = sample.mDirection.z < 1; // the lobe's middle isn't its axis
        highlights += isHighlight;
        EXPECT_FLOAT_EQ(sample.mColor.x, isHighlight ? 4 : 4 / 3.0f);
    }
    EXPECT_NEAR(highlights, kSamples / 4, 100);
    brdf.mDiffuse = brdf.mSpecular = float4(0.0f);
    LightSample none;
    EXPECT_FALSE(light.getBRDFSample(0.5f, 0.5f, point, brdf, false, &none));
}

// A light straight above the unit square; the shaded point lies below it.
class LightShadows : public testing::Test {
protected:
    float4 shadowAt(float x, float distance) {
        const Ray ray;
        const HitAttributes hit;
        const ShadingPoint point = {{x, 0.5f, -1, 1}, kUp, kUp, kUp, ray, hit, mSquare.prepare()};
        return mSquare.mpLight->traceShadowRay(point, kUp, distance);
    }

    LitSquare mSquare{Ref<IShader>(new PlainShader)};
};

TEST_F(LightShadows, FallBehindWhatStandsInTheWay) {
    const float4 visible(1, 1, 1, 0);
    ExpectNear(shadowAt(0.25f, 2), visible); // lights cast none at first
    mSquare.mpLight->setCastsShadows(true);
    ExpectNear(shadowAt(0.25f, 2), float4(0.0f));
    ExpectNear(shadowAt(0.25f, 0.5f), visible); // the light is nearer than the square
    ExpectNear(shadowAt(1.5f, 2), visible);
}

TEST_F(LightShadows, FallBehindAnalyticPrimitivesToo) {
    mSquare.mpLight->setCastsShadows(true);
    const Ref<PrimitiveCollection> primitives = new PrimitiveCollection;
    primitives->beginPrimitives();
    primitives->addSphere({.mPosition = {1.5f, 0.5f, 10}, .mfRadius = 0.5f});
    primitives->endPrimitives();
    mSquare.mContext.mpPrimitives = primitives.get();
    ExpectNear(shadowAt(1.5f, 20), float4(0.0f));
    ExpectNear(shadowAt(1.5f, 2), {1, 1, 1, 0}); // the ball lies behind the light
    ExpectNear(shadowAt(3, 20), {1, 1, 1, 0});
}

// The square lies a ten-thousandth above the point, as things do in a scene of that size.
TEST_F(LightShadows, FallInTinyScenesToo) {
    RenderContext& context = mSquare.prepare();
    context.mfEpsilon = 1e-9f;
    const Ray ray;
    const HitAttributes hit;
    const ShadingPoint point = {{0.5f, 0.5f, -1e-4f, 1}, kUp, kUp, kUp, ray, hit, context};
    PointLight lamp;
    lamp.setPosition(0.5f, 0.5f, 1);
    lamp.setCastsShadows(true);
    ShadowOrigin origin;
    float4 light(0.0f);
    lamp.addContribution(point, &origin, PhongBRDF(), {}, &light);
    EXPECT_EQ(light.x, 0);
}

// Two low lights on a face that stands in for a round surface.
TEST(LowLights, ShareTheStartOfTheirShadowRays) {
    class LowLight : public Light {
    public:
        bool needsTerminatorOffset(const ShadingPoint&) const override { return true; }
        LightSample illuminate(float, float, const ShadingPoint& point, int) const override {
            mfHeight = point.mPosition.z;
            return {};
        }
        mutable float mfHeight = 0;
    };
    class RoundSurface : public TransformedGeometry {
    public:
        float getSmoothSurfaceOffset(uint32_t, const float4&, const float4&, bool) const override {
            ++mnCalls;
            return 0.25f;
        }
        mutable int mnCalls = 0;
    };
    const RoundSurface surface;
    const Ray ray;
    HitAttributes hit;
    hit.mpGeometry = &surface;
    RenderContext context;
    const ShadingPoint point = {{0, 0, 1, 1}, kUp, kUp, kUp, ray, hit, context};

    LowLight lights[2];
    ShadowOrigin origin;
    float4 sum(0.0f);
    lights[0].addContribution(point, &origin, PhongBRDF(), {}, &sum);
    EXPECT_EQ(lights[0].mfHeight, 1); // it casts no shadows
    for (LowLight& light : lights) {
        light.setCastsShadows(true);
        light.addContribution(point, &origin, PhongBRDF(), {}, &sum);
        EXPECT_FLOAT_EQ(light.mfHeight, 1.251f);
    }
    EXPECT_EQ(surface.mnCalls, 1);
}

} // namespace
