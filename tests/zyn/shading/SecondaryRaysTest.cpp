// What rays see behind a transparent surface, what light gets through, and what a point gathers
// from around it.
#include <gtest/gtest.h>

#include "Panes.h"

namespace {

using namespace ZYN;

Ray gathered() {
    Ray ray;
    ray.incrementCounter(COUNT_DIFFUSE);
    return ray;
}

TEST(TransmittedRays, SurfacesLieOverEachOtherAndTheBackground) {
    const ShadedColor empty = Panes({}).look();
    EXPECT_EQ(empty.mColor.x, 1);
    // Gathered light doesn't count the surroundings again, which are lights.
    EXPECT_EQ(Panes({}).look(gathered()).mColor.z, 0);

    const Ref<PaneShader> green(new PaneShader({0, 1, 0, 0}, 0.5f));
    Panes panes({{1, green}, {2, glass(0.5f)}});
    const ShadedColor seen = panes.look();
    EXPECT_TRUE(seen.isOpaque());
    EXPECT_NEAR(seen.mColor.x, 0.5f, 1e-5f); // a quarter each of the second pane and the background
    EXPECT_NEAR(seen.mColor.y, 0.75f, 1e-5f);
    EXPECT_EQ(green->mRays.size(), 1);
    EXPECT_EQ(green->mRays[0].getKind(), RAY_SEES); // it is lit

    // Nothing is traced behind an opaque surface, or one that covers nearly everything. Nor does an
    // empty layer shine through.
    for (const float opacity : {0.991f, 1.0f}) {
        const Ref<PaneShader> hidden = glass(1);
        EXPECT_EQ(Panes({{1, glass(opacity)}, {2, hidden}}).look().meanOpacity(), 1);
        EXPECT_TRUE(hidden->mRays.empty());
    }
}

TEST(TransmittedRays, FacesAndGeometriesMayHideFromThem) {
    // Gathered light doesn't ask a shadow catcher. A surface that isn't rendered hides the rest.
    const Ref<PaneShader> white = glass(1), other = glass(1);
    EXPECT_EQ(Panes({{1, other, FACE_SHADOW_CATCHER}, {2, white}}).look(gathered()).mColor.z, 1);
    EXPECT_EQ(Panes({{1, other, FACE_NOT_RENDERED}, {2, white}}).look().mColor.z, 0);
    EXPECT_TRUE(other->mRays.empty());

    // Gathered light sees a client's opacity in place of an opaque surface's own.
    Panes half({{1, white, kDefaultFaceFlags, 0.25f}});
    EXPECT_EQ(half.look().mColor.x, 1);
    EXPECT_NEAR(half.look(gathered()).mColor.x, 0.25f, 1e-6f);
}

TEST(TransmittedRays, FarFromTheOriginEachSurfaceCountsOnce) {
    for (const float x : {100.3f, 12345.6f}) {
        const Ref<PaneShader> first = glass(0.1f), second = glass(0.1f);
        Panes panes({{x, first}, {x * 1.5f, second}});
        for (int i = 0; i < 50; ++i)
            panes.mContext.traceTransmittedRay(Ray(), {0, 0, 0, 1}, {1, i * 1e-5f, i * 1e-5f, 0});
        EXPECT_EQ(first->mRays.size(), 50);
        EXPECT_EQ(second->mRays.size(), 50);
    }
}

TEST(TransparentShadows, LightIsFilteredByWhatItPasses) {
    Panes panes({{1, glass(0.5f)}, {2, glass(0.25f), FACE_CASTS_SHADOWS, 0.5f}, {3, glass(1)}});
    EXPECT_EQ(panes.lightFrom(1e-12f), 1);
    EXPECT_EQ(panes.lightFrom(0.9f), 1);
    EXPECT_FLOAT_EQ(panes.lightFrom(1.5f), 0.5f);
    EXPECT_FLOAT_EQ(panes.lightFrom(2.5f), 0.5f * (1 - 0.25f * 0.5f));
    EXPECT_EQ(panes.lightFrom(3.5f), 0);
    EXPECT_EQ(Panes({{1, glass(1), FACE_RECEIVES_SHADOWS}}).lightFrom(5), 1);
    EXPECT_FLOAT_EQ(Panes({{1, glass(1), kDefaultFaceFlags, 0.25f}}).lightFrom(5), 0.75f);
}

// As when drawn: a table top lit from above has a shadow on the floor, which sees its culled back.
TEST(TransparentShadows, FallToEitherSideOfASurface) {
    Panes panes({{1, glass(0.5f)}});
    panes.mContext.mbBackfaceCulling = true;
    EXPECT_FLOAT_EQ(panes.lightFrom(5), 0.5f);
}

TEST(TransparentShadows, CoincidentSurfacesFarAwayLetTheRayPass) {
    Panes panes({{1e4f, glass(0.5f)}, {1e4f, glass(0.5f)}});
    const float light = panes.lightFrom(1e16f);
    EXPECT_TRUE(light == 0.5f || light == 0.25f) << light;
}

TEST(OpaqueShadows, AnySurfaceBlocks) {
    Panes panes({{1, glass(0.5f)}});
    Ray towards({0, 0, 0, 1}, {1, 0, 0, 0}), away({0, 0, 0, 1}, {-1, 0, 0, 0});
    EXPECT_TRUE(panes.mContext.traceShadowRay(&towards));
    EXPECT_FALSE(panes.mContext.traceShadowRay(&away));
}

TEST(BackgroundVisibility, ABlackBackgroundGivesNoLight) {
    Panes panes({{1, glass(0.5f)}});
    RenderContext& context = panes.mContext;
    const Ray ray({0, 0, 0, 1}, {1, 0, 0, 0});
    float4 visible;
    EXPECT_TRUE(context.traceBackgroundVisibility(ray, &visible));
    EXPECT_EQ(visible.x, 0.5f);
    panes.mBackgrounds[2]->setParameter("Background Color", 0.0f, 0.0f, 0.0f, 0.0f);
    EXPECT_FALSE(context.traceBackgroundVisibility(ray, &visible));
    EXPECT_EQ(visible.x, 0);
    context.mpBackground[2] = nullptr;
    EXPECT_TRUE(context.traceBackgroundVisibility(ray, &visible));
    EXPECT_EQ(visible.x, 0);
}

class Gathers : public testing::Test {
protected:
    Gathers() { SetIntegrator(&mContext, mSamples); }

    static constexpr float4 kPoint = {0, 0, 0, 1}, kTowards = {1, 0, 0, 0}, kAway = {-1, 0, 0, 0};
    const Ref<PaneShader> mpWall = new PaneShader({0.5f, 0.5f, 0.5f, 0}, 1);
    ProgressiveIntegrator2D mSamples;
    Panes mPanes{{{0.01f, mpWall}}};
    RenderContext& mContext = mPanes.mContext;
};

TEST_F(Gathers, ARayThatEscapesBringsTheBackgroundOnlyWithoutTheOcclusionTest) {
    for (const bool skipTest : {false, true}) {
        const auto diffuse = [&](const float4& normal) -> float4 {
            return mContext.gatherDiffuseInterreflection(Ray(), kPoint, normal, false, skipTest);
        };
        const auto phong = [&](const float4& mirror) -> float4 {
            return mContext.gatherPhongReflection(Ray(), kPoint, mirror, mirror * 3, 50, skipTest);
        };
        EXPECT_EQ(diffuse(kTowards).x, 0.5f);
        EXPECT_EQ(diffuse(kAway).z, skipTest ? 1 : 0);
        EXPECT_EQ(phong(kTowards).x, 0.5f);
        EXPECT_EQ(phong(kAway).z, skipTest ? 1 : 0);
    }
    for (const Ray& ray : mpWall->mRays) {
        EXPECT_EQ(ray.getCounter(COUNT_DIFFUSE), 1);
        EXPECT_EQ(ray.mnDepth, 1);
    }
}

// Where back faces are culled, only the front of a wall throws light back. Behind it lies no sky.
TEST_F(Gathers, CulledWallsShowTheirFront) {
    mContext.mbBackfaceCulling = true;
    const float4 before = {0.02f, 0, 0, 1};
    const auto gather = [&](const float4& from, const float4& normal) -> float4 {
        return mContext.gatherDiffuseInterreflection(Ray(), from, normal, false, false);
    };
    EXPECT_EQ(gather(before, kAway).x, 0.5f);
    const float4 behind = gather(kPoint, kTowards);
    EXPECT_EQ(behind.x, 0);
    EXPECT_EQ(behind.z, 0);
}

TEST_F(Gathers, TheFastFormAsksTheBackgroundAlone) {
    const auto fast = [&]() -> float4 {
        return mContext.gatherDiffuseInterreflection(Ray(), kPoint, kTowards, true, false);
    };
    EXPECT_EQ(fast().z, 1);
    mContext.mpBackground[2] = nullptr;
    EXPECT_EQ(fast().z, 0);
    EXPECT_TRUE(mpWall->mRays.empty());
}

TEST_F(Gathers, IrradianceIsTheMeanOverItsStrata) {
    for (const uint32_t strata : {1, 2}) {
        mpWall->mRays.clear();
        mContext.mStats[STAT_FURTHER_RAYS] = 0;
        EXPECT_NEAR(mContext.gatherIrradiance(Ray(), strata, kPoint, kTowards).x, 0.5f, 1e-6f);
        EXPECT_EQ(mpWall->mRays.size(), strata == 1 ? 3 : 12);
        EXPECT_EQ(mContext.mStats[STAT_FURTHER_RAYS], mpWall->mRays.size());
    }
    EXPECT_EQ(mContext.gatherIrradiance(Ray(), 1, kPoint, kAway).z, 0);
    EXPECT_EQ(mContext.gatherIrradiance(Ray(), 0, kPoint, kTowards).x, 0);
}

} // namespace
