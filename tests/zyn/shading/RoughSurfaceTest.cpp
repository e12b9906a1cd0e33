// Rough metal and frosted glass under a sky with a sun: the right amount of light, without dots.
#include <gtest/gtest.h>

#include "../PaintedMap.h"
#include "Panes.h"
#include "zyn/backgrounds/SphereMapBackground.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/shaders/uber/Jitter.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"
#include "zyn/shaders/uber/RoughSurface.h"

namespace {

using namespace ZYN;

// High enough to be seen from inside glass.
const float4 kHighSun = MapDirection(0.7f, 0.12f);
const float4 kLowSun = MapDirection(0.7f, 0.42f);

Paint PaintSun(const float4& sun) {
    return [sun](float u, float v) {
        const bool isSun = Dot3(MapDirection(u, v), sun) > 0.995f;
        return isSun ? float4(300, 300, 300, 1) : float4(0.3f, 0.5f, 0.9f, 1);
    };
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
    RoughSquare(bool isGlass, float roughness, const float4& sun = kHighSun)
        : mbGlass(isGlass), mfRoughness(roughness), mSun(sun) {
        mpSky->setParameter("Environment Map", mpImage);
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

    // The material mirrors the sky as an image of its own, in an empty scene.
    void takeOwnImage() {
        float transform[16];
        SphereMapBackground::kDefaultTransform.toArray(transform);
        mpMaterial->setParameter("EnvironmentTransform", transform, 16);
        mpMaterial->setParameter("EnvironmentTransformLinearArray", transform, 16);
        mpMaterial->setParameter("EnvironmentTexture", mpImage);
        std::fill_n(mSquare.mContext.mpBackground, 3, nullptr);
    }

    // Without a sun, but as bright.
    void takePlainSky() {
        mpSky->setParameter("Background Color", 300.0f, 300.0f, 300.0f, 1.0f);
        mpSky->setParameter("Use Constant Color", true);
    }

    // Puts a ceiling between the square and the sky.
    void cover(float brightness) {
        const float z = std::copysign(2.0f, (SphereMapBackground::kDefaultTransform * mSun).z);
        const Ref<OwnedMesh> ceiling(
            new OwnedMesh({-30, -30, z, 60, -30, z, -30, 60, z}, {0, 1, 2}));
        const Ref<GeometryGroupInst> both(new GeometryGroupInst);
        both->addChild(mSquare.mpInstance);
        both->addChild(Place(ceiling, new PaneShader(float4(brightness), 1)));
        mSquare.mpScene->setRoot(both);
        mSquare.prepare();
    }

    // Green light of a place that shows, without its roughness, what is so far above the sun, or
    // beyond the zenith. The path may come from other surfaces.
    Samples look(float aboveSun, RAY_COUNTER counter = COUNT_TRANSMISSION, int bounces = 0) {
        Samples samples;
        for (int pass = 0; pass < kPasses; ++pass) {
            const float4 view = viewOf(aboveSun);
            Ray ray(float4(0.5f, 0.4f, 0, 1) + view, -view);
            ray.mnPass = pass;
            ray.setCounter(counter, bounces);
            ray.mbBent = bounces > 0;
            mSquare.mContext.mIORList.resetTo(1);
            mSquare.mContext.traceAndShade(&ray);
            samples.add(ray.mShaded.mColor.y, kPasses);
        }
        return samples;
    }

    float lookAtSun(int transmissions) {
        const float4 sun = SphereMapBackground::kDefaultTransform * mSun;
        Ray ray(float4(0.5f, 0.4f, 0, 1) - sun, sun);
        ray.setCounter(COUNT_TRANSMISSION, transmissions);
        mSquare.mContext.mIORList.resetTo(1);
        mSquare.mContext.traceAndShade(&ray);
        return ray.mShaded.mColor.y;
    }

    // What `look` should find, by brute force.
    float expect(float aboveSun) {
        constexpr int kRays = 200'000;
        const float4 view = viewOf(aboveSun);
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

    // The sun's light on a face that it shines on, by its height over the horizon of the smooth
    // surface that the face is a part of.
    float lightFromSun(float height) {
        const float4 sun = SphereMapBackground::kDefaultTransform * mSun;
        const float4 face(0, 0, std::copysign(1.0f, sun.z), 0);
        const float4 across = normalize(face - sun * Dot4(face, sun));
        const float4 smooth = sun * std::sin(height) + across * std::cos(height);
        Samples samples;
        for (int pass = 0; pass < kPasses; ++pass) {
            Ray ray(smooth, -smooth);
            ray.mnPass = pass;
            const HitAttributes hit;
            ShadingFrame frame = {
                {float4(0, 0, 0, 1), smooth, face, smooth, ray, hit, mSquare.mContext, false},
                smooth};
            frame.mfRoughness = mfRoughness;
            samples.add(float4(gatherMirroredSun(frame, Sky(mpSky.get()), true)).y, kPasses);
        }
        return samples.mfMean;
    }

    const Ref<QuillmereUberShader> mpMaterial = new QuillmereUberShader;

private:
    static constexpr float kIOR = 1.5f;
    static constexpr int kPasses = 4096;

    float4 viewOf(float aboveSun) const {
        const float4 sun = SphereMapBackground::kDefaultTransform * mSun;
        const float4 zenith(0, 0, std::copysign(1.0f, sun.z), 0);
        const float4 up = normalize(zenith - sun * Dot4(zenith, sun));
        const float4 seen = sun * std::cos(aboveSun) + up * std::sin(aboveSun);
        if (!mbGlass) return reflect(seen, {0, 0, 1, 0});
        // Back through the surface, which bends the ray towards its normal.
        const float4 along = float4(seen.x, seen.y, 0, 0) * kIOR;
        return -(along + float4(0, 0, std::copysign(std::sqrt(1 - Dot3(along, along)), seen.z), 0));
    }

    const bool mbGlass;
    const float mfRoughness;
    const float4 mSun;
    const MapMaker mMaps;
    const Ref<ITexture2D> mpImage = mMaps.make(256, 128, PaintSun(mSun));
    const Ref<SphereMapBackground> mpSky = new SphereMapBackground;
    const ProgressiveIntegrator2D mIntegrator;
    LitSquare mSquare{mpMaterial};
};

TEST(RoughSurface, ShowsAllOfTheSunWithoutDots) {
    const struct {
        bool mbGlass;
        float mfRoughness, mfAboveSun;
        float4 mSun = kHighSun;
    } cases[] = {{false, 0.1f, 0.15f},      {false, 0.2f, 0.25f},         {false, 0.2f, 0},
                 {false, 0.2f, 0, kLowSun}, {false, 0.2f, 0.1f, kLowSun}, {false, 1, 0.5f},
                 {false, 1, 1.7f},          {false, 1, 0.5f, kLowSun},    {true, 0.6f, 0.2f}};
    for (const auto& [glass, roughness, aboveSun, sun] : cases)
        for (const bool ownImage : {false, true}) {
            if (glass && ownImage) continue;
            SCOPED_TRACE(testing::Message() << glass << ' ' << roughness << ' ' << aboveSun << ' '
                                            << sun.y << ' ' << ownImage);
            RoughSquare square(glass, roughness, sun);
            const float expected = square.expect(aboveSun);
            if (ownImage) square.takeOwnImage();
            const Samples seen = square.look(aboveSun);
            EXPECT_NEAR(seen.mfMean, expected, 0.15f * expected);
            EXPECT_LT(seen.mfBrightest, 10 * expected);
        }
}

// Mirrors that don't show the scene show the sky as if there were none.
TEST(RoughSurface, OnlyAMirroredSceneHidesTheSun) {
    for (const bool ownImage : {false, true})
        for (const bool traced : {false, true}) {
            RoughSquare square(false, 0.2f);
            square.mpMaterial->setParameter("TrueReflections", traced);
            square.cover(0);
            if (ownImage) square.takeOwnImage();
            const float expected = traced ? 0 : square.expect(0);
            EXPECT_NEAR(square.look(0).mfMean, expected, 0.15f * expected) << ownImage << traced;
        }
}

TEST(RoughSurface, ShowsBrightlyLitWallsInFull) {
    for (const bool glass : {false, true}) {
        RoughSquare square(glass, 0.1f);
        square.cover(9);
        EXPECT_GT(square.look(0).mfMean, 8) << glass;
    }
}

TEST(RoughSurface, ShowsAllOfAPlainSky) {
    for (const bool glass : {false, true})
        for (const RAY_COUNTER path : {COUNT_TRANSMISSION, COUNT_REFLECTION}) {
            RoughSquare square(glass, 0.1f);
            square.takePlainSky();
            EXPECT_NEAR(square.look(0, path, 1).mfMean, 300, 1) << glass << path;
        }
}

// Or it would end in steps, along the faces of a round body.
TEST(RoughSurface, TheSunFadesTowardsTheHorizonOfTheSmoothSurface) {
    RoughSquare square(false, 1);
    const float bright = square.lightFromSun(0.6f);
    EXPECT_GT(bright, 0.1f);
    EXPECT_LT(square.lightFromSun(0.15f), 0.5f * bright);
    EXPECT_EQ(square.lightFromSun(-0.15f), 0);
}

// Few of the rays that were bent before come out towards the sun, and each would be a dot.
TEST(RoughSurface, TheSunLeavesNoDotsInFrostedBodies) {
    RoughSquare square(true, 0.1f);
    EXPECT_GT(square.look(0).mfMean, 50);
    const Samples inside = square.look(0, COUNT_TRANSMISSION, 1);
    EXPECT_GT(inside.mfMean, 3);
    EXPECT_LT(inside.mfBrightest, 10);
}

// Few of the rays that look around from a surface meet the sun in a mirror near it.
TEST(RoughSurface, TheSunInAnImageLeavesNoDotsOnOtherSurfaces) {
    for (const float roughness : {0.0f, 0.2f}) {
        RoughSquare square(false, roughness);
        square.takeOwnImage();
        const Samples gathered = square.look(0, COUNT_DIFFUSE, 1);
        EXPECT_GT(gathered.mfMean, 0.5f) << roughness;
        EXPECT_LT(gathered.mfBrightest, 5) << roughness;
    }
}

TEST(RoughSurface, HidesNothingOfTheSunWithoutBendingItsLight) {
    for (const bool refracts : {false, true})
        for (const int transmissions : {0, 1, 8}) {
            RoughSquare square(true, 0.1f);
            square.mpMaterial->setParameter("TrueRefractions", refracts);
            if (refracts) square.mpMaterial->setParameter("IOR", 1.0f);
            EXPECT_GT(square.lookAtSun(transmissions), 250) << refracts << ' ' << transmissions;
        }
}

// Light that is gathered passes glass in a straight line.
TEST(RoughSurface, GatheredLightIsAsBrightBehindFrostedGlass) {
    RoughSquare frosted(true, 0.1f);
    Panes panes({{1, frosted.mpMaterial}, {2, new PaneShader({9, 9, 9, 0}, 1)}});
    const ProgressiveIntegrator2D integrator;
    SetIntegrator(&panes.mContext, integrator);
    Ray ray({0, 0, 0, 1}, {1, 0, 0, 0});
    ray.incrementCounter(COUNT_DIFFUSE);
    panes.mContext.traceAndShade(&ray, kNoSky);
    EXPECT_NEAR(ray.mShaded.mColor.y, 9, 1e-4f);
}

TEST(RoughSurface, IsAsBrightAsTheSunWhenPolished) {
    EXPECT_GT(RoughSquare(false, 0).look(0).mfMean, 250);
    EXPECT_GT(RoughSquare(true, 0).look(0).mfMean, 200);
}

} // namespace
