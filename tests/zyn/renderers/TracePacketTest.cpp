/*
 * Aims packets of four parallel rays at a small scene and checks the hit mask, distances,
 * triangles and colours that come back. The fixture owns the scene, the render context and the
 * packet. prepare() copies what the tracer needs from the scene into the context, so it has to
 * follow an edit of the scene and precede trace(), which fills the packet and shades it. The
 * shader returns the hit point as a colour, so a result tells where its ray ended.
 */
#include "zyn/renderers/tiles/TracePacket.h"

#include <gtest/gtest.h>

#include "RenderParts.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/scene/PrimitiveCollection.h"
#include "zyn/tracing/RenderContext.h"

namespace {

using namespace ZYN;

// Shows where the ray hit, and what the render context says.
class PlaceShader : public PlainShader {
public:
    ShadedColor shade(const Ray& ray, const HitAttributes&, RenderContext& context) const override {
        // Both expectations hold for a list in its starting state. The shader then spoils the list
        // on purpose, so a state carried over to the next ray fails here.
        EXPECT_EQ(context.mIORList.size(), 1);
        EXPECT_EQ(context.mIORList.currentIOR(), 1);
        context.mIORList.SetCurrentObject(this);
        context.mIORList.push(1.5f); // the next ray must not find it
        return {ray.hitPoint(), {1, 1, 1, 0}};
    }
};

// Cuts everything above a height.
class LowPass : public Clipper {
    ZYN_ASSET_TYPE(LowPass, Clipper)

public:
    bool clipRay(Ray*) const override { return true; }
    // Raises the start of all four rays to 0.8. From z = 1 with a direction of length 1, this
    // drops whatever lies above z = 0.2.
    void clipRayPacket4(RayPacket4* packet) const override { packet->mMinDistance = float4(0.8f); }
    bool isInside(const float4&) const override { return true; }
    uint32_t classifyTriangle(const float4&, const float4&, const float4&) const override {
        // One bit for each corner: 7 says that all three are kept, in agreement with isInside().
        return 7;
    }
};

// The unit square at z = 0 under rays that start at z = 1; the fourth ray passes by.
class TracePacket : public testing::Test {
protected:
    TracePacket() {
        mpScene->setRoot(Place(MakeSquare(), new PlaceShader));
        // A miss reads red 1 and green 0. A false hit of the fourth ray would read its place
        // instead, 2 and 0.4.
        mpScene->getBackground0()->setParameter("Background Color", 1.0f, 0.0f, 0.0f, 1.0f);
        prepare();
    }

    // Leaves mpClipper alone, so a clipper that a test has set stays in force. A ground that is
    // empty is handed over as a null pointer.
    void prepare() {
        mContext.mpRayQuery = mpScene->prepareRayQuery();
        mContext.mpGround = mpScene->getGround().isEmpty() ? nullptr : &mpScene->getGround();
        mContext.mpPrimitives = mpScene->getPrimitiveCollection();
        mContext.mpBackground[0] = mpScene->getBackground(0);
        mContext.mbBackfaceCulling = mpScene->isCulling();
    }

    // The rays start at z = -down and cross z = 0 at distance 1 for any down but 0. With -1 they
    // look at the square from above, with 1 from below.
    void trace(float down = -1) {
        mPacket.mFilmX = mPacket.mOrigin[0] = {0.25f, 0.5f, 0.75f, 2};
        mPacket.mFilmY = mPacket.mOrigin[1] = float4(0.4f);
        mPacket.mOrigin[2] = float4(-down);
        // The two zeros differ in sign, so their reciprocals would be minus and plus infinity.
        mPacket.mDirection[0] = float4(-0.0f); // along two axes
        mPacket.mDirection[1] = float4(0.0f);
        mPacket.mDirection[2] = float4(down);
        mPacket.mSampleValues = float4(0.0f);
        mPacket.mFootprintBase = mPacket.mFootprintSpread = float4(0.0f);
        mPacket.mnPass = mPacket.mnBlockX = mPacket.mnBlockY = 0;
        mPacket.mnViewCount = 0;
        std::ranges::fill(mPacket.mnViews, 0);
        traceAndShadePacket(mContext, &mPacket);
    }

    const Ref<Scene> mpScene = new Scene;
    RenderContext mContext;
    RayPacket4 mPacket;
};

TEST_F(TracePacket, EachRayShowsItsHitOrTheBackground) {
    trace();
    // Bit i stands for ray i: 1 + 2 + 4 = 7 are the rays at x = 0.25, 0.5 and 0.75, while the one
    // at x = 2 misses.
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
    // The culling flag gets into the context here; enableCulling() alone changes the scene.
    prepare();
    trace(1);
    EXPECT_EQ(mPacket.mnHitMask, 0u);
    trace();
    EXPECT_EQ(mPacket.mnHitMask, 7u);
}

TEST_F(TracePacket, AMirroredSurfaceKeepsItsFront) {
    const Ref<ConstTransformer> mirror(new ConstTransformer);
    mirror->scale(-1, 1, 1);
    // Together the two calls take x to 1 - x, so the mirrored square covers the same unit square
    // and the same three rays meet it. Mirroring reverses the winding of its triangles, yet the
    // side towards positive z has to remain the front.
    mirror->translate(-1, 0, 0);
    const Ref<GeometryInst> square = Place(MakeSquare(), new PlaceShader);
    square->setTransformer(mirror);
    mpScene->setRoot(square);
    mpScene->enableCulling(1);
    prepare();
    trace();
    EXPECT_EQ(mPacket.mnHitMask, 7u);
    trace(1);
    EXPECT_EQ(mPacket.mnHitMask, 0u);
}

// The ground reaches farther than the square, which lies in its plane.
TEST_F(TracePacket, TheGroundIsSeenWhereNothingElseLies) {
    const Ref<OwnedMesh> ground(
        new OwnedMesh({-9, -9, 0, 9, -9, 0, 9, 9, 0, -9, 9, 0}, {0, 1, 2, 0, 2, 3}));
    const std::vector<uint32_t> flags(2, FACE_GROUND | FACE_HIDDEN);
    ground->setFaceStream(FACE_FLAGS, 1, UINT, flags.data());
    // The first three heights count as lying in the plane of the square, which then wins from both
    // sides. At 0.01 the ground is a surface of its own: from above it covers the square, from
    // below the square comes first.
    for (const float height : {0.0f, 1e-7f, -1e-7f, 0.01f}) {
        const Ref<GeometryInst> plane = Place(ground, new PlaceShader);
        plane->setTransformer(MoveBy(0, 0, height));
        const Ref<GeometryGroupInst> group(new GeometryGroupInst);
        group->addChild(plane);
        group->addChild(Place(MakeSquare(), new PlaceShader));
        mpScene->setRoot(group);
        prepare();
        for (const float down : {-1.0f, 1.0f}) {
            trace(down);
            const bool covered = height == 0.01f && down < 0;
            for (int i = 0; i < 4; ++i) {
                const auto* hit = dynamic_cast<const Triangle*>(mPacket.mpHit[i]);
                ASSERT_TRUE(hit);
                EXPECT_EQ((hit->mFlags & FACE_GROUND) != 0, i == 3 || covered) << height << down;
                // A single ray has to settle the tie in favour of the very triangle that the
                // packet found.
                Ray ray(mPacket.origin(i), {0, 0, down, 0});
                mContext.traceClosest(&ray);
                EXPECT_EQ(ray.mpHit, hit);
            }
        }
    }

    // It isn't cut either.
    const Ref<LowPass> clipper(new LowPass);
    mContext.mpClipper = clipper.get();
    trace(-0.5f); // at a distance of 1, the square lies behind what is cut away
    EXPECT_EQ(mPacket.mnHitMask, 15u);
}

TEST_F(TracePacket, TheNearerOfTriangleAndPrimitiveIsSeen) {
    const Ref<PrimitiveCollection> balls(new PrimitiveCollection);
    balls->beginPrimitives();
    const auto addBall = [&](float x, float z) {
        balls->addSphere({.mPosition = {x, 0.4f, z}, .mfRadius = 0.1f});
    };
    // The first ball has its top at z = 0.6 and is met at 0.4, before the square. The second hides
    // below the square, which is met at 1. The third has its top at z = -0.4 and is met at 1.4.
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

        // Clearing the mask makes sure that the bits come from the call that follows, not from
        // trace().
        mPacket.mnHitMask = 0;
        traceClosestPacket4WithSignMask(mContext, &mPacket, 4);
        EXPECT_EQ(mPacket.mnHitMask, 15u);
        std::ranges::fill(mPacket.mpHit, nullptr);
        mPacket.mnHitMask = 0;
        tracePrimitivesPacket4(mContext, &mPacket);
        // Without triangles, the ball below the square counts too: 1 + 2 + 8 = 11. The third ray
        // has no ball in its way.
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
    const Ref<PrimitiveCollection> balls(new PrimitiveCollection);
    balls->beginPrimitives();
    // The ball is met at 0.35 and the upper square at 0.5, both before 0.8, so the first ray gets
    // through to the lower square at 1.
    balls->addSphere({.mPosition = {0.25f, 0.4f, 0.6f}, .mfRadius = 0.05f});
    balls->endPrimitives();
    mpScene->setPrimitiveCollection(balls);
    prepare();
    trace();
    EXPECT_NEAR(mPacket.mClosestDistance[0], 1, 1e-6f);
    // The ball has to go as well, or it would be met before the upper square once nothing is
    // clipped.
    mpScene->setPrimitiveCollection(new PrimitiveCollection);
    prepare();
    mContext.mpClipper = nullptr;
    trace();
    EXPECT_NEAR(mPacket.mClosestDistance[0], 0.5f, 1e-6f);
}

TEST_F(TracePacket, NothingAtAllIsTransparent) {
    // Takes the pointers out of the context after the constructor has prepared it, so there is
    // neither something to hit nor a background to show.
    mContext.mpRayQuery = nullptr;
    mContext.mpBackground[0] = nullptr;
    trace();
    EXPECT_EQ(mPacket.mnHitMask, 0u);
    EXPECT_TRUE(mPacket.mResults[0].isTransparent());
}

} // namespace
