/*
 * Shoots single rays at spheres, rounded cylinders and rounded cones, and compares the distance,
 * the bounds and the hit record with values worked out by hand. A shape is made from path points
 * and a placement; intersect shortens the ray's mfTMax on a hit, and fillHitRecord then describes
 * the surface at a world position. Rays are made afresh for each try, because a ray that was
 * shortened would miss what lies behind its last hit.
 */
#include <gtest/gtest.h>

#include "../ExpectNear.h"
#include "../TraceRecorder.h"
#include "zyn/primitives/RoundedCone.h"
#include "zyn/primitives/RoundedCylinder.h"
#include "zyn/primitives/Sphere.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/TransformedGeometry.h"

namespace {

using namespace ZYN;

// The placement of the shapes that are tested in their own space, where world and object positions
// agree.
const struct Unmoved : TransformedGeometry {
} kUnmoved;

PathPoint At(float x, float y, float z, float radius, bool cap = false) {
    PathPoint point;
    point.mPosition[0] = x;
    point.mPosition[1] = y;
    point.mPosition[2] = z;
    point.mfRadius = radius;
    point.mbCap = cap;
    return point;
}

// Unlike Ray::setLine this leaves zeros in the direction.
Ray MakeRay(const float4& origin, const float4& direction) {
    Ray ray;
    ray.mOrigin = origin;
    ray.mDirection = direction;
    return ray;
}

// No ray here starts at a negative distance, so -1 can't be mistaken for a hit.
constexpr float kMiss = -1;

TEST(AnalyticShapes, AreHitWhereTheirSurfaceIs) {
    const Sphere ball(At(0, 0, 0, 1), kUnmoved);
    // The end's radius of 9 must have no effect: a cylinder has the radius of its start all along,
    // so its wall is met at z = 1.
    const RoundedCylinder open(At(0, 0, 0, 1), At(4, 0, 0, 9), kUnmoved);
    const RoundedCylinder closed(At(0, 0, 0, 1, true), At(4, 0, 0, 1, true), kUnmoved);
    const RoundedCylinder dot(At(0, 0, 0, 1, true), At(0, 0, 0, 1), kUnmoved);
    // The whole tube is 8e-4 long, so a fixed limit of a thousandth for "no length" would wrongly
    // turn it into a ball or nothing.
    const RoundedCylinder tiny(At(0, 0, 0, 1e-4f), At(8e-4f, 0, 0, 1e-4f), kUnmoved);
    const RoundedCone cone(At(4, 0, 0, 3), At(0, 0, 0, 1), kUnmoved);
    const RoundedCone closedCone(At(4, 0, 0, 3, true), At(0, 0, 0, 1, true), kUnmoved);
    const RoundedCone even(At(0, 0, 0, 1), At(4, 0, 0, 1), kUnmoved);
    // The radii differ by only about 2e-7, which puts the cone's tip some 17 million units away.
    // Formulas that go by the tip lose all their digits there, so this has to come out like a
    // tube.
    const RoundedCone nearlyEven(At(0, 0, 100, 1), At(4, 0, 100, 1.0000002f), kUnmoved);

    // Distances count in lengths of the direction: doubling the direction turns 4 into 2. A cap is
    // a half ball around the end, so at x = -0.6 the closed tube is still 0.8 high and is met at 5
    // - 0.8 = 4.2, while the open one isn't there at all. The cone's radius grows evenly from 1 to
    // 3, which makes it 2 in the middle and gives 7 - 2 = 5.
    const struct {
        const char* mpWhat;
        const Primitive& mShape;
        float4 mOrigin, mDirection;
        float mfExpected;
    } cases[] = {
        {"ball", ball, {-5, 0, 0, 1}, {1, 0, 0, 0}, 4},
        {"ball, long direction", ball, {-5, 0, 0, 1}, {2, 0, 0, 0}, 2},
        {"ball from inside", ball, {0, 0, 0, 1}, {0, 1, 0, 0}, 1},
        {"ball behind", ball, {5, 0, 0, 1}, {1, 0, 0, 0}, kMiss},
        {"wall", open, {2, 0, 5, 1}, {0, 0, -1, 0}, 4},
        {"wall from inside", open, {2, 0, 0, 1}, {0, 0.6f, 0.8f, 0}, 1},
        {"wall through the open end", open, {-1, 0, 0, 1}, {1, 0.5f, 0, 0}, 2},
        {"beside the open end", open, {-0.5f, 0, 5, 1}, {0, 0, -1, 0}, kMiss},
        {"along the axis of an open tube", open, {-5, 0, 0.5f, 1}, {1, 0, 0, 0}, kMiss},
        {"start cap", closed, {-5, 0, 0, 1}, {1, 0, 0, 0}, 4},
        {"end cap", closed, {9, 0, 0, 1}, {-1, 0, 0, 0}, 4},
        {"beside the start", closed, {-0.6f, 0, 5, 1}, {0, 0, -1, 0}, 4.2f},
        {"no length", dot, {0, 0, 5, 1}, {0, 0, -1, 0}, 4},
        {"shorter than a thousandth", tiny, {6e-4f, 0, 1, 1}, {0, 0, -1, 0}, 0.9999f},
        {"cone in the middle", cone, {2, 0, 7, 1}, {0, 0, -1, 0}, 5},
        {"beside the cone", cone, {4.5f, 0, 7, 1}, {0, 0, -1, 0}, kMiss},
        {"cone's thin end", closedCone, {-5, 0, 0, 1}, {1, 0, 0, 0}, 4},
        {"cone's thick end", closedCone, {9, 0, 0, 1}, {-1, 0, 0, 0}, 2},
        {"cone of one radius", even, {2, 0, 5, 1}, {0, 0, -1, 0}, 4},
        {"cone that is nearly a tube", nearlyEven, {3, 0, 105, 1}, {0, 0, -1, 0}, 4},
    };
    for (const auto& test : cases) {
        Ray ray = MakeRay(test.mOrigin, test.mDirection);
        EXPECT_EQ(test.mShape.intersect(ray, false), test.mfExpected != kMiss) << test.mpWhat;
        // A miss has to leave the ray's far end where it began, or shapes tried later would be cut
        // off.
        EXPECT_NEAR(ray.mfTMax, test.mfExpected == kMiss ? kBigValuef : test.mfExpected, 1e-5f)
            << test.mpWhat;
    }
}

TEST(AnalyticShapes, KeepToTheRaysLimits) {
    const Sphere ball(At(0, 0, 0, 1), kUnmoved); // crossed at 4 and 6
    // The ray's span includes its near end but not its far end. Starting at 4.5 the ray is past
    // the first crossing and finds the one at 6, which shows the ball's back and is dropped when
    // culling is asked for.
    const struct {
        float mfTMin, mfTMax;
        bool mbCull;
        float mfExpected;
    } cases[] = {
        {0, 4, false, kMiss}, // the far end itself is outside
        {4, 9, false, 4},     // the near end is inside
        {4.5f, 9, false, 6},  //
        {4.5f, 9, true, kMiss}, {4.5f, 6, false, kMiss},
    };
    for (const auto& test : cases) {
        Ray ray = MakeRay({-5, 0, 0, 1}, {1, 0, 0, 0});
        ray.mfTMin = test.mfTMin;
        ray.mfTMax = test.mfTMax;
        EXPECT_EQ(ball.intersect(ray, test.mbCull), test.mfExpected != kMiss);
        EXPECT_EQ(ray.mfTMax, test.mfExpected == kMiss ? test.mfTMax : test.mfExpected);
    }
}

// Whatever rounding did to the place where the ray begins.
TEST(AnalyticShapes, ARayThatEntersAShapeMeetsItsOtherSide) {
    const Sphere ball(At(2, 0, 0, 1), kUnmoved);
    const RoundedCylinder tube(At(0, 0, 0, 1, true), At(4, 0, 0, 1), kUnmoved);
    const RoundedCone cone(At(0, 0, 0, 1, true), At(4, 0, 0, 1.5f), kUnmoved);
    for (const Primitive* shape :
         {(const Primitive*)&ball, (const Primitive*)&tube, (const Primitive*)&cone}) {
        // The new ray starts a little below, on and a little above the surface, as it might after
        // rounding.
        for (const float error : {-1e-6f, 0.0f, 1e-6f}) {
            Ray towards = MakeRay({2, 0.3f, 5, 1}, {0, 0, -1, 0});
            ASSERT_TRUE(shape->intersect(towards, false));
            const float surface = 5 - towards.mfTMax;
            for (const float side : {-1.0f, 1.0f}) {
                Ray leaving = MakeRay({2, 0.3f, surface + error, 1}, {0, 0, side, 0});
                // Skipping a shape doesn't hide it altogether. Only the surface that the ray
                // starts on is passed over, so a ray going inwards still finds the opposite side,
                // about twice the surface's height away, and one going outwards finds nothing.
                leaving.mpSkip = shape;
                EXPECT_EQ(shape->intersect(leaving, false), side < 0);
                if (side > 0) continue;
                EXPECT_NEAR(leaving.mfTMax, 2 * surface, 1e-4f);
            }
        }
    }
}

TEST(AnalyticShapes, FlagsSayWhichRaysSeeThem) {
    // The line runs along the axis and always meets the round start at x = -1, so only the flags
    // and the kind of ray decide the answer.
    const auto isHit = [](uint32_t flags, uint32_t kind) {
        RoundedCone cone(At(0, 0, 0, 1, true), At(4, 0, 0, 2), kUnmoved);
        cone.mFlags = flags;
        Ray ray = MakeRay({-5, 0, 0, 1}, {1, 0, 0, 0});
        ray.setKind(kind);
        return cone.intersect(ray, false);
    };
    // Without flags a shape is met by rays that see and by emission rays, but throws no shadow:
    // that has to be asked for with FACE_CASTS_SHADOWS.
    EXPECT_TRUE(isHit(0, RAY_SEES));
    EXPECT_TRUE(isHit(0, RAY_EMISSION));
    EXPECT_FALSE(isHit(0, 1));
    EXPECT_FALSE(isHit(0, RAY_SHADOW));
    EXPECT_TRUE(isHit(FACE_CASTS_SHADOWS, RAY_SHADOW));
    EXPECT_FALSE(isHit(FACE_HIDDEN, RAY_SEES));
}

TEST(AnalyticShapes, ARayAlongTheWallOfAConeStillMeetsItsEnds) {
    // The recorder has to exist before the ray is traced, or the message would go unnoticed.
    const TraceRecorder trace;
    const RoundedCone cone(At(0, 0, 0, 1, true), At(4, 0, 0, 5), kUnmoved);
    Ray ray = MakeRay({-3, -3, 0, 1}, {1, 1, 0, 0}); // the wall rises by 1 for each unit of length
    EXPECT_TRUE(cone.intersect(ray, false));
    // The ray is parallel to one side of the cone, so the equation for the wall loses its square
    // term. The round start is still met, at x = y = -sqrt(0.5), which is 3 - sqrt(0.5) steps from
    // -3.
    EXPECT_NEAR(ray.mfTMax, 3 - std::sqrt(0.5f), 1e-5f);
    EXPECT_NE(trace.text().find("The ray runs along the cone's wall"), std::string::npos);
}

TEST(AnalyticShapes, BoundsEncloseTheEndBalls) {
    // The cylinder's bounds use only the start's radius of 0.1; the 7 at the end would make them
    // far too large.
    const RoundedCylinder tube(At(0, 0, 0, 0.1f), At(1, 0, 0, 7), kUnmoved);
    ExpectNear(tube.getCentre(), {0.5f, 0, 0, 1});
    ExpectNear(tube.getBoundsMin(), {-0.1f, -0.1f, -0.1f, 1});
    ExpectNear(tube.getBoundsMax(), {1.1f, 0.1f, 0.1f, 1});
    const RoundedCone cone(At(0, 0, 0, 2), At(1, 0, 0, 1), kUnmoved);
    ExpectNear(cone.getBoundsMin(), {-2, -2, -2, 1});

    // Each lane holds the extent along one direction. Along the first, the ends project to 0 and
    // 0.6, and the radius widens this to -0.1 and 0.7.
    const float4 directions[4] = {{0.6f, 0.8f, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}, {-1, 0, 0, 0}};
    float4 low, high;
    // Four floats are written from this address on, so it has to be the start of a whole float4.
    tube.getSlabMin(&low.x, directions);
    tube.getSlabMax(&high.x, directions);
    ExpectNear(low, {-0.1f, -0.1f, -0.1f, -1.1f});
    ExpectNear(high, {0.7f, 1.1f, 0.1f, 0.1f});
}

// Twice as far from the x axis as along it.
struct Stretched : TransformedGeometry {
    // The last row holds the translation, so x = 1 of the shape lies at x = 11 in the world.
    Stretched() { setMatrix({{{1, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, 1, 0}, {10, 0, 0, 1}}}); }
};

TEST(AnalyticShapes, DescribeTheSurfaceThatWasHit) {
    PathPoint start = At(0, 0, 0, 1), end = At(4, 0, 0, 1);
    end.mTexCoord[0] = 1;
    end.mTexCoord[1] = 2;
    const Stretched stretched;
    const RoundedCylinder tube(start, end, stretched);
    HitAttributes hit;
    // A point above the surface comes down to it.
    tube.fillHitRecord({11, 2 * 0.8f, 0.8f, 1}, &hit);
    const float half = std::sqrt(0.5f);
    // In the tube's space the point is (1, 0.8, 0.8), too far from the axis. It is drawn back to
    // radius 1, where y = z = sqrt(0.5), and the placement then doubles y.
    ExpectNear(hit.mPosition, {11, 2 * half, half, 1});
    // Normals go through the inverse of the stretch, so y is halved where positions have it
    // doubled.
    ExpectNear(hit.mNormal, normalize(float4(0, 0.5f, 1, 0)));
    ExpectNear(hit.mGeometricNormal, hit.mNormal);
    // The tangent is the tube's whole axis, not a unit vector, while the binormal has length 1.
    ExpectNear(hit.mTangent, {4, 0, 0, 0});
    ExpectNear(hit.mBinormal, normalize(float4(0, -1, 0.5f, 0)));
    // The point is a quarter of the way along the tube, and so are its texture coordinates between
    // (0, 0) and (1, 2).
    ExpectNear(hit.mTexCoords[0], {0.25f, 0.5f, 0, 1});

    tube.fillHitRecord({15, 0, 0, 1}, &hit); // beyond the end
    // Beyond the end the normal points away from the end's centre, and the share along the tube
    // stops at 1 instead of running on.
    ExpectNear(hit.mNormal, {1, 0, 0, 0});
    ExpectNear(hit.mTexCoords[0], {1, 2, 0, 1});

    // Tubes of a small model are round as well.
    const RoundedCylinder thin(At(0, 0, 0, 1e-4f), At(1e-3f, 0, 0, 1), kUnmoved);
    thin.fillHitRecord({5e-4f, 1e-4f, 0, 1}, &hit);
    ExpectNear(hit.mNormal, {0, 1, 0, 0}, 1e-5f);
    ExpectNear(hit.mBinormal, {0, 0, 1, 0});

    // On the axis any direction will do.
    tube.fillHitRecord({11, 0, 0, 1}, &hit);
    // A point on the axis has no direction away from it to normalise, yet the normal must still
    // have length 1.
    EXPECT_NEAR(Dot3(hit.mNormal, hit.mNormal), 1, 1e-5f);
}

TEST(AnalyticShapes, TakeTheNormalsThatTheClientGives) {
    const Stretched stretched;
    PathPoint start = At(0, 0, 0, 1), end = At(4, 0, 0, 1);
    // Only the start says that directions are given, and that is enough for both ends to be used.
    start.mbHasDirection = true;
    start.mDirection[1] = end.mDirection[2] = 3;
    HitAttributes hit;
    RoundedCylinder(start, end, stretched).fillHitRecord({12, 0, -1, 1}, &hit);
    // Halfway the directions mix to (0, 1.5, 1.5). Only the length is corrected: the stretch
    // doesn't bend a normal that the client gives.
    ExpectNear(hit.mNormal, normalize(float4(0, 1, 1, 0)));
    ExpectNear(hit.mPosition, {12, 0, -1, 1}); // what is seen through it lies behind this place

    start.mColor[0] = 0.5f;
    start.mTexCoord[1] = 0.25f;
    // A value left over from an earlier hit must not survive, as a sphere has no tangent of its
    // own.
    hit.mTangent = float4(7.0f);
    Sphere(start, stretched).fillHitRecord({11, 0, 0, 1}, &hit);
    ExpectNear(hit.mNormal, {0, 1, 0, 0}, 1e-5f);
    ExpectNear(hit.mPosition, {11, 0, 0, 1});
    ExpectNear(hit.mColor0, {0.5f, 0, 0, 0});
    ExpectNear(hit.mTexCoords[0], {0, 0.25f, 0, 1});
    ExpectNear(hit.mTangent, float4(0.0f));
}

} // namespace
