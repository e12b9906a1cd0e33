// Rough metal and frosted glass under a sky with a sun: the right amount of light, without dots.
#include <gtest/gtest.h>

#include "../PaintedMap.h"
#include "ShadingParts.h"
#include "zyn/backgrounds/SphereMapBackground.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/shaders/uber/Jitter.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace {

using namespace ZYN;

// High enough to be seen from inside glass.
const float4 kHighSun = MapDirection(0.7f, 0.12f);
float4 PaintHighSun(float u, float v) {
    const bool isSun = Dot3(MapDirection(u, v), kHighSun) > 0.995f;
    return isSun ? float4(300, 300, 300, 1) : float4(0.3f, 0.5f, 0.9f, 1);
}

struct Samples {
    float mfMean = 0, mfBrightest = 0;

    void add(float sample, int count) {
        mfMean += sample / static_cast<float>(count);
        mfBrightest = std::max(mfBrightest, sample);
    }
};

class RoughSquare {
public:
    RoughSquare(bool isGlass, float roughness) : mbGlass(isGlass), mfRoughness(roughness) {
        mpSky->setParameter("Environment Map", mMaps.make(256, 128, PaintHighSun));
        mpSky->setParameter("Use Constant Color", false);
        for (const char* name : {"Diffuse", "Specular"})
            mpMaterial->setParameter(name, 0.0f, 0.0f, 0.0f, 0.0f);
        mpMaterial->setParameter("TrueReflections", true);
        mpMaterial->setParameter("TrueRefractions", true);
        mpMaterial->setParameter("Reflection", 1.0f, 1.0f, 1.0f, 0.0f);
        mpMaterial->setParameter("Roughness Strength", roughness);
        mpMaterial->setParameter("IOR", kIOR);
        if (isGlass) mpMaterial->setParameter("Transparency", 1.0f, 1.0f, 1.0f, 0.0f);
        mSquare.mpLights->clearLights();
        std::fill_n(mSquare.mContext.mpBackground, 3, mpSky.get());
        SetIntegrator(&mSquare.mContext, mIntegrator);
        mSquare.prepare();
    }

    // Green light of a place that shows, without its roughness, what is so far beside the sun.
    Samples look(float besideSun) {
        Samples samples;
        for (int pass = 0; pass < kPasses; ++pass) {
            const float4 view = viewOf(besideSun);
            Ray ray(float4(0.5f, 0.4f, 0, 1) + view, -view);
            ray.mnPass = pass;
            mSquare.mContext.mIORList.resetTo(1);
            mSquare.mContext.traceAndShadeFirstBackground(&ray);
            samples.add(ray.mShaded.mColor.y, kPasses);
        }
        return samples;
    }

    // The same by brute force.
    float expect(float besideSun) {
        constexpr int kRays = 200'000;
        const float4 view = viewOf(besideSun);
        const float4 normal(0, 0, view.z > 0 ? 1 : -1, 0);
        Samples samples;
        for (int i = 0; i < kRays; ++i) {
            const float4 bent =
                jitterDirection(mSquare.mContext, normal, {1, 0, 0, 0}, mfRoughness);
            float4 direction = -view;
            if (!mbGlass) direction = reflect(view, bent);
            if (mbGlass) refract(&direction, bent, 1, kIOR);
            samples.add(mpSky->shadeDirection({float4(0.0f), direction}).mColor.y, kRays);
        }
        return samples.mfMean;
    }

private:
    static constexpr float kIOR = 1.5f;
    static constexpr int kPasses = 4096;

    float4 viewOf(float besideSun) const {
        const float4 sun = SphereMapBackground::kDefaultTransform * kHighSun;
        const float4 side = normalize(Cross(sun, {0, 0, 1, 0}));
        const float4 seen = sun * std::cos(besideSun) + side * std::sin(besideSun);
        if (!mbGlass) return reflect(seen, {0, 0, 1, 0});
        // Back through the surface, which bends the ray towards its normal.
        const float4 along = float4(seen.x, seen.y, 0, 0) * kIOR;
        return -(along + float4(0, 0, std::copysign(std::sqrt(1 - Dot3(along, along)), seen.z), 0));
    }

    const bool mbGlass;
    const float mfRoughness;
    const MapMaker mMaps;
    const Ref<SphereMapBackground> mpSky = new SphereMapBackground;
    const Ref<QuillmereUberShader> mpMaterial = new QuillmereUberShader;
    const ProgressiveIntegrator2D mIntegrator;
    LitSquare mSquare{mpMaterial};
};

TEST(RoughSurface, ShowsAllOfTheSunWithoutDots) {
    const struct {
        bool mbGlass;
        float mfRoughness, mfBesideSun;
    } cases[] = {{false, 0.1f, 0.15f}, {false, 0.2f, 0.25f}, {false, 0.2f, 0}, {true, 0.6f, 0.2f}};
    for (const auto& [glass, roughness, besideSun] : cases) {
        SCOPED_TRACE(testing::Message() << glass << ' ' << roughness << ' ' << besideSun);
        RoughSquare square(glass, roughness);
        const float expected = square.expect(besideSun);
        const Samples seen = square.look(besideSun);
        EXPECT_NEAR(seen.mfMean, expected, 0.15f * expected);
        EXPECT_LT(seen.mfBrightest, 10 * expected);
    }
}

TEST(RoughSurface, IsAsBrightAsTheSunWhenPolished) {
    EXPECT_GT(RoughSquare(false, 0).look(0).mfMean, 250);
    EXPECT_GT(RoughSquare(true, 0).look(0).mfMean, 200);
}

} // namespace
