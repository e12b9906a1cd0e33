#include "zyn/renderers/tiles/TracePacket.h"

#include <gtest/gtest.h>

#include "RenderParts.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/scene/PrimitiveCollection.h"
#include "zyn/tracing/RenderContext.h"

namespace {

using namespace ZYN;

// Shows where the ray hit, and what the render context says.
class PlaceShader : public PlainShader {
public:
    ShadedColor shade(const Ray& ray, const HitAttributes&, RenderContext& context) const override {
        EXPECT_EQ(context.mIORList.size(), 1);
        EXPECT_EQ(context.mIORList.currentIOR(), 1);
        context.mIORList.SetCurrentObject(reinterpret_cast<const Geometry*>(this));
        context.mIORList.push(1.5f); // the next ray must not find it
        return {ray.hitPoint(), {1, 1, 1, 0}};
    }
};

// Cuts everything above a height.
class LowPass : public Clipper {
    ZYN_ASSET_TYPE(LowPass, Clipper)

public:
    bool clipRay(Ray*) const override { return true; }
    void clipRayPacket4(RayPacket4* packet) const override { packet->mMinDistance = float4(0.8f); }
    bool isInside(const float4&) const override { return true; }
    uint32_t classifyTriangle(const float4&, const float4&, const float4&) const override {
        return 7;
    }
};

// The unit square at z = 0 under rays that start at z = 1; the fourth ray passes by.
class TracePacket : public testing::Test {
protected:
    TracePacket() {
        mpScene->setRoot(Place(MakeSquare(), new PlaceShader));
        mpScene->getBackground0()->setParameter("Background Color", 1.0f, 0.0f, 0.0f, 1.0f);
        prepare();
    }

    void prepare() {
        mContext.mpRayQuery = mpScene->prepareRayQuery();
        mContext.mpPrimitives = mpScene->getPrimitiveCollection();
        mContext.mpBackground[0] = mpScene->getBackground(0);
        mContext.mbBackfaceCulling = mpScene->isCulling();
    }

    void trace(float down = -1) {
        mPacket.mFilmX = mPacket.mOrigin[0] = {0.25f, 0.5f, 0.75f, 2};
        mPacket.mFilmY = mPacket.mOrigin[1] = float4(0.4f);
        mPacket.mOrigin[2] = float4(-down);
        mPacket.mDirection[0] = float4(-0.0f); // along two axes
        mPacket.mDirection[1] = float4(0.0f);
        mPacket.mDirection[2] = float4(down);
        mPacket.mSampleValues = float4(0.0f);
        mPacket.mFootprintBase = mPacket.mFootprintSpread = float4(0.0f);
        mPacket.mnPass = mPacket.mnBlockX = mPacket.mnBlockY = 0;
        mPacket.mnViewCount = 0;
        std::ranges::fill(mPacket.mnViews, 0);
        traceAndShadePacket(mContext, &mPacket, 1);
    }

    const Ref<Scene> mpScene = new Scene;
    RenderContext mContext;
    RayPacket4 mPacket;
};

TEST_F(TracePacket, EachRayShowsItsHitOrTheBackground) {
    trace();
    EXPECT_EQ(mPacket.mnHitMask, 7u);
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(mPacket.mResults[i].mColor.x, mPacket.mOrigin[0][i], 1e-6f);
        EXPECT_NEAR(mPacket.mResults[i].mColor.z, 0, 1e-6f);
    }
    EXPECT_EQ(mPacket.mResults[3].mColor.x, 1);
    EXPECT_EQ(mPacket.mResults[3].mColor.y, 0);
}

TEST_F(TracePacket, CullingLooksThroughBacksides) {
    trace(1);
    EXPECT_EQ(mPacket.mnHitMask, 7u);
    mpScene->enableCulling(1);
    prepare();
    trace(1);
    EXPECT_EQ(mPacket.mnHitMask, 0u);
    trace();
    EXPECT_EQ(mPacket.mnHitMask, 7u);
}

TEST_F(TracePacket, TheNearerOfTriangleAndPrimitiveIsSeen) {
    const Ref<PrimitiveCollection> balls(new PrimitiveCollection);
    balls->beginPrimitives();
    const auto addBall = [&](float x, float z) {
        balls->addSphere({.mPosition = {x, 0.4f, z}, .mfRadius = 0.1f});
    };
    addBall(0.25f, 0.5f);
    addBall(0.5f, -0.5f);
    addBall(2, -0.5f); // beside the square
    balls->endPrimitives();
    mpScene->setPrimitiveCollection(balls);
    prepare();
    for (const bool useStack : {false, true}) {
        mContext.mSettings.mbUseStack = useStack;
        trace();
        EXPECT_EQ(mPacket.mnHitMask, 15u);
        EXPECT_NEAR(mPacket.mClosestDistance[0], 0.4f, 1e-5f);
        EXPECT_NEAR(mPacket.mClosestDistance[1], 1, 1e-5f);
        EXPECT_NEAR(mPacket.mClosestDistance[3], 1.4f, 1e-5f);

        mPacket.mnHitMask = 0;
        traceClosestPacket4WithSignMask(mContext, &mPacket, 4);
        EXPECT_EQ(mPacket.mnHitMask, 15u);
        std::ranges::fill(mPacket.mpHit, nullptr);
        mPacket.mnHitMask = 0;
        tracePrimitivesPacket4(mContext, &mPacket);
        EXPECT_EQ(mPacket.mnHitMask, 11u);
    }
}

TEST_F(TracePacket, AClipperNarrowsTheRays) {
    const Ref<LowPass> clipper(new LowPass);
    mContext.mpClipper = clipper.get();
    const Ref<GeometryInst> above = Place(MakeSquare(), new PlaceShader);
    above->setTransformer(MoveBy(0, 0, 0.5f));
    const Ref<GeometryGroupInst> group(new GeometryGroupInst);
    group->addChild(above);
    group->addChild(Place(MakeSquare(), new PlaceShader));
    mpScene->setRoot(group);
    prepare();
    trace();
    EXPECT_NEAR(mPacket.mClosestDistance[0], 1, 1e-6f);
    mContext.mpClipper = nullptr;
    trace();
    EXPECT_NEAR(mPacket.mClosestDistance[0], 0.5f, 1e-6f);
}

TEST_F(TracePacket, NothingAtAllIsTransparent) {
    mContext.mpRayQuery = nullptr;
    mContext.mpBackground[0] = nullptr;
    trace();
    EXPECT_EQ(mPacket.mnHitMask, 0u);
    EXPECT_TRUE(mPacket.mResults[0].isTransparent());
}

} // namespace
