/*
 * Holds the walks through a tree of triangles against simpler ways to the same answer: a loop over
 * the whole list, the walk without AVX2, and single rays beside packets of four. Random scenes go
 * from LooseTriangles into MedianTree, whose Build() gives the tree to trace. Two of the random
 * tests also count their hits, since searches that find nothing agree as well. The other tests
 * trace scenes whose right answer follows from the numbers.
 */
#include "zyn/rayquery/TreeWalk.h"

#include <gtest/gtest.h>

#include <limits>

#include "../TraceRecorder.h"
#include "MedianTree.h"
#include "Random.h"
#include "zyn/ray/Frustum.h"

using namespace ZYN;

namespace {

std::vector<float4> LooseTriangles(int count) {
    Random random;
    std::vector<float4> corners;
    for (int i = 0; i < count; ++i) {
        const float4 centre = random.Point(10);
        for (int k = 0; k < 3; ++k) {
            const float4 offset = random.Point(1);
            corners.push_back({centre.x + offset.x, centre.y + offset.y, centre.z + offset.z, 1});
        }
    }
    return corners;
}

// Turns the rays on their side: the packet keeps one vector per axis, with a lane for each ray.
// mEntryDistance, mClosestDistance and mnActiveMask stay zero here, so a test that calls
// traversePacket4 itself has to fill them first.
RayPacket4 MakePacket(const float4 origins[4], const float4 directions[4]) {
    RayPacket4 packet{};
    for (int axis = 0; axis < 3; ++axis) {
        for (int ray = 0; ray < 4; ++ray) {
            packet.mOrigin[axis][ray] = origins[ray][axis];
            packet.mDirection[axis][ray] = directions[ray][axis];
        }
        packet.mInverseDirection[axis] = reciprocal(packet.mDirection[axis]);
    }
    packet.mMinDistance = float4(0.0f);
    packet.mMaxDistance = float4(kBigValuef);
    return packet;
}

// Every triangle, one after the other.
template <CULLING kCulling>
void TraceAll(const std::vector<Triangle>& triangles, Ray* ray) {
    // A hit shortens the ray's mfTMax, so a later triangle replaces it only if it is no farther
    // away, and the closest one remains at the end.
    for (const Triangle& triangle : triangles) {
        TriangleBlock block;
        block.set(0, triangle);
        intersectClosest<kCulling>(block, RayLine(*ray), FaceVisibility::forRay(*ray), ray);
    }
}

} // namespace

TEST(TreeWalk, FindsWhatATestOfAllTrianglesFinds) {
    MedianTree built(LooseTriangles(3000));
    for (Triangle& triangle : built.Triangles())
        if (triangle.mIndex % 5 == 0) triangle.mFlags = FACE_HIDDEN | FACE_CASTS_SHADOWS;
    const RayQueryTree& tree = built.Build();

    Random random;
    int hits = 0;
    const Primitive* last = nullptr;
    // The variations return after 7, 3 and 4 rays, which share no divisor, so each combination
    // comes back every 84 rays, about 35 times in all. Ray 0 has the three at once: along z, for
    // shadows and cut short.
    for (int i = 0; i < 3000; ++i) {
        Ray ray(random.Point(15), random.Point(1));
        ray.mDirection.w = 0;
        if (i % 7 == 0) ray.setLine(ray.mOrigin, {0, 0, 1, 0});
        if (i % 3 == 0) ray.setKind(RAY_SHADOW);
        if (i % 4 == 0) ray.mfTMax = random(0, 10);
        ray.mpSkip = last;

        // Copied before the first trace, which writes its hit and its new end into the ray.
        Ray expected = ray, any = ray;
        TraceAll<CULL_BACK>(built.Triangles(), &expected);
        traceTreeClosest<CULL_BACK>(tree, &ray);
        ASSERT_EQ(ray.mpHit, expected.mpHit) << i;
        if (ray.mpHit) {
            ++hits;
            EXPECT_FLOAT_EQ(ray.mfTMax, expected.mfTMax);
            EXPECT_FLOAT_EQ(ray.mBarycentric.y, expected.mBarycentric.y);
            last = ray.mpHit;
        }
        // The search for any hit may stop at another triangle than the closest, so the two are
        // compared by success alone.
        EXPECT_EQ(traceTreeAny<CULL_BACK>(tree, any) != nullptr, expected.mpHit != nullptr) << i;
    }
    EXPECT_GT(hits, 300);
}

TEST(TreeWalk, EveryProcessorFindsTheSame) {
    // The switch is global and is put back at the end. The inner loop leaves it true, which is the
    // saved value here, so an assertion that fails after that loop also leaves it as it was found.
    const bool hasAvx2 = gWalkWithAvx2;
    if (!hasAvx2) GTEST_SKIP() << "has no AVX2";
    MedianTree built(LooseTriangles(3000));
    const RayQueryTree& tree = built.Build();
    Random random;
    for (int i = 0; i < 3000; ++i) {
        const Ray ray(random.Point(15), random.Point(1));
        Ray found[2] = {ray, ray};
        for (const bool avx2 : {false, true}) {
            gWalkWithAvx2 = avx2;
            traceTreeClosest<CULL_BACK>(tree, &found[avx2]);
            EXPECT_EQ(traceTreeAny<CULL_BACK>(tree, ray) != nullptr, found[avx2].mpHit != nullptr);
        }
        ASSERT_EQ(found[0].mpHit, found[1].mpHit);
        ASSERT_EQ(found[0].mfTMax, found[1].mfTMax);
        ASSERT_EQ(found[0].mBarycentric.y, found[1].mBarycentric.y);
    }
    gWalkWithAvx2 = hasAvx2;
}

// Mirrors and turned axes leave such traces of zeros in a direction.
TEST(TreeWalk, RaysAlongAnAxisMayBeSlightlyOff) {
    MedianTree built({{-1, -1, 0, 1}, {3, -1, 0, 1}, {-1, 3, 0, 1}});
    const RayQueryTree& tree = built.Build();
    // Zeros of both signs, numbers below FLT_MIN and small normal ones. The reciprocal of 1e-45 or
    // 1e-40 overflows to infinity while that of 1e-30 is finite, so a box test that divides by the
    // direction meets both kinds.
    for (const float off : {0.0f, -0.0f, 1e-45f, -1e-40f, FLT_MIN, -1e-30f, 1e-10f}) {
        Ray ray({0.25f, 0.5f, 2, 1}, {off, off, -1, 0});
        EXPECT_TRUE(traceTreeAny<CULL_NONE>(tree, ray)) << off;
        traceTreeClosest<CULL_NONE>(tree, &ray);
        EXPECT_EQ(ray.mfTMax, 2) << off;
    }
}

// They would otherwise reach every box of a large scene.
TEST(TreeWalk, RaysWithoutNumbersMeetNothing) {
    MedianTree built(LooseTriangles(100));
    const RayQueryTree& tree = built.Build();
    const float nan = std::numeric_limits<float>::quiet_NaN();
    // Rounds 0 to 2 spoil one coordinate of the origin, 3 to 5 one of the direction. Comparisons
    // such as < are false for NaN, so a box test that rejects by them would let the ray in.
    for (int i = 0; i < 6; ++i) {
        float4 origin(0, 0, -20, 1), direction(0, 0.01f, 1, 0);
        (i < 3 ? origin : direction)[i % 3] = nan;
        Ray ray(origin, direction);
        traceTreeClosest<CULL_NONE>(tree, &ray);
        EXPECT_FALSE(ray.mpHit);
        EXPECT_EQ(ray.mfTMax, kBigValuef);
        EXPECT_FALSE(traceTreeAny<CULL_NONE>(tree, ray));
    }
}

TEST(TreeWalk, FourRaysFindWhatEachFindsAlone) {
    MedianTree built(LooseTriangles(3000));
    const RayQueryTree& tree = built.Build();
    Random random;
    int hits = 0, differ = 0;
    for (int i = 0; i < 1000; ++i) {
        // Half of the packets run in all directions, the others like a camera's.
        const float4 origin = random.Point(15), direction = random.Point(1);
        const float4 origins[] = {origin, origin, origin, origin};
        float4 directions[4];
        for (float4& towards : directions) {
            towards = direction + random.Point(i % 2 ? 1.0f : 0.02f);
            towards.w = 0;
        }
        RayPacket4 packet = MakePacket(origins, directions);
        traceTreePacket4<CULL_NONE>(tree, &packet);
        for (int i = 0; i < 4; ++i) {
            Ray alone(origin, directions[i]);
            traceTreeClosest<CULL_NONE>(tree, &alone);
            EXPECT_EQ(packet.mpHit[i] != nullptr, (packet.mnHitMask >> i & 1) != 0);
            // A lane that found another triangle than the single ray is counted and then left out,
            // for its distance belongs to something else. Of the 4000 rays fewer than 10 may
            // differ.
            differ += packet.mpHit[i] != alone.mpHit;
            if (!alone.mpHit || packet.mpHit[i] != alone.mpHit) continue;
            ++hits;
            EXPECT_NEAR(packet.mClosestDistance[i], alone.mfTMax, 1e-3f);
            EXPECT_NEAR(packet.mBarycentricU[i], alone.mBarycentric.y, 1e-3f);
        }
    }
    EXPECT_GT(hits, 500);
    EXPECT_LT(differ, 10); // packets accept hits that lie just beside a triangle
}

TEST(TreeWalk, PacketsCanBeTracedWithGivenSignsOrIntervals) {
    MedianTree built({{0, 0, 0, 1}, {4, 0, 0, 1}, {0, 4, 0, 1}});
    const RayQueryTree& tree = built.Build();
    // The first three start above the triangle, with x + y of 2, 3 and 3 against its long edge at
    // 4. The last one misses, which leaves bits 0 to 2, a mask of 7.
    const float4 origins[] = {{1, 1, 5, 1}, {1, 2, 5, 1}, {2, 1, 5, 1}, {9, 9, 5, 1}};
    const float4 down(1e-16f, 1e-16f, -1, 0), directions[] = {down, down, down, down};
    const RayPacket4 fresh = MakePacket(origins, directions);

    // Signs that differ are a caller's mistake, and still no reason to miss the scene.
    for (const int32_t signs : {4, int32_t{Frustum::INCOHERENT}}) {
        TraceRecorder trace;
        RayPacket4 packet = fresh;
        traceTreePacket4WithSignMask<CULL_BACK>(tree, &packet, signs);
        EXPECT_EQ(packet.mnHitMask, 7u);
        EXPECT_EQ(trace.text().find("[ nRaySignMask != Frustum::INCOHERENT ]") != std::string::npos,
                  signs == Frustum::INCOHERENT);
    }

    // The plane is 5 away: an end at 6 lets three rays hit, an end at 4 none, and without active
    // lanes nothing is found either.
    const struct {
        uint32_t mnActive;
        float mfFar;
        uint32_t mnHits;
    } cases[] = {{15, 6, 7}, {15, 4, 0}, {0, 6, 0}};
    for (const auto& [active, end, hits] : cases) {
        RayPacket4 packet = fresh;
        packet.mEntryDistance = float4(0.0f);
        packet.mClosestDistance = float4(end);
        packet.mnActiveMask = active;
        traversePacket4<CULL_NONE>(tree, &packet);
        EXPECT_EQ(packet.mnHitMask, hits) << active;
    }
}

TEST(TreeWalk, StandsEmptyTreesAndPiles) {
    MedianTree empty({});
    Ray ray({0, 0, 5, 1}, {0, 0, -1, 0});
    traceTreeClosest<CULL_NONE>(empty.Build(), &ray);
    EXPECT_EQ(ray.mpHit, nullptr);

    // A thousand triangles in the same place, which no split can tell apart.
    std::vector<float4> corners;
    for (int i = 0; i < 1000; ++i)
        for (const float4& corner : {float4(0, 0, 0, 1), float4(1, 0, 0, 1), float4(0, 1, 0, 1)})
            corners.push_back(corner);
    MedianTree pile(corners);
    // Number 777 is the one face that can be seen. A build that drops triangles it cannot split,
    // or a walk that gives up among the hidden ones, would miss it.
    for (Triangle& triangle : pile.Triangles())
        triangle.mFlags = triangle.mIndex == 777 ? kDefaultFaceFlags : uint32_t(FACE_HIDDEN);
    Ray through({0.2f, 0.2f, 5, 1}, {0, 0, -1, 0});
    traceTreeClosest<CULL_BACK>(pile.Build(), &through);
    ASSERT_NE(through.mpHit, nullptr);
    EXPECT_EQ(through.mpHit->mIndex, 777u);
    EXPECT_FLOAT_EQ(through.mfTMax, 5);
}

// Lights may be endlessly far away, and a broken normal gives directions that are no numbers.
TEST(TreeWalk, StandsEndlessRaysAndRaysWithoutDirection) {
    MedianTree built(LooseTriangles(37)); // leaves gaps in the nodes
    const RayQueryTree& tree = built.Build();
    // The bits of octant choose the signs, so 5 gives (-1, 1, -1); the ninth round has NaN
    // throughout. Octant 7 runs through (0, 0, 0) and still has to miss, which depends on where
    // Random puts the triangles.
    for (int octant = 0; octant < 9; ++octant) {
        const float4 direction =
            octant < 8 ? float4(octant & 1 ? -1 : 1, octant & 2 ? -1 : 1, octant & 4 ? -1 : 1, 0)
                       : float4(NAN);
        Ray ray({50, 50, 50, 1}, direction);
        ray.mfTMax = INFINITY;
        EXPECT_EQ(traceTreeAny<CULL_NONE>(tree, ray), nullptr);
        traceTreeClosest<CULL_NONE>(tree, &ray);
        EXPECT_EQ(ray.mpHit, nullptr);
    }
}

// Rays along the seams of a closed surface find it everywhere.
TEST(TreeWalk, LetsNoPacketThroughTheSeamsOfAPlane) {
    std::vector<float4> corners;
    for (int y = 0; y < 20; ++y) {
        for (int x = 0; x < 20; ++x) {
            // The two triangles of a cell share the edge from b to c and both face up.
            // Neighbouring cells compute their common corners differently: 6 * 0.1f + 0.1f gives
            // 0.70000005, but 7 * 0.1f gives 0.69999999.
            const float4 a(x * 0.1f, y * 0.1f, 0, 1), b(x * 0.1f + 0.1f, y * 0.1f, 0, 1);
            const float4 c(x * 0.1f, y * 0.1f + 0.1f, 0, 1), d(b.x, c.y, 0, 1);
            for (const float4& corner : {a, b, c, b, d, c})
                corners.push_back(corner);
        }
    }
    MedianTree plane(corners);
    const RayQueryTree& tree = plane.Build();
    for (int i = 1; i < 200; ++i) {
        float4 origins[4], directions[4];
        // The rows y = 0.5 to 0.8 are seams between cells. Every tenth i puts x on a column seam
        // too, where corners meet.
        for (int ray = 0; ray < 4; ++ray) {
            origins[ray] = {i * 0.01f, 0.5f + 0.1f * ray, 3, 1};
            directions[ray] = {1e-16f, 1e-16f, -1, 0};
        }
        RayPacket4 packet = MakePacket(origins, directions);
        traceTreePacket4<CULL_BACK>(tree, &packet);
        EXPECT_EQ(packet.mnHitMask, 0xFu) << i;
    }
}

// A flat scene's box has hardly any thickness, and none where floats lie far apart.
TEST(TreeWalk, PacketsMeetFlatScenesWhereverTheyAre) {
    Random random;
    for (const float height : {0.0f, 300.0f, -12345.6f}) {
        MedianTree flat({{-9, -9, height, 1}, {9, -9, height, 1}, {0, 9, height, 1}});
        const RayQueryTree& tree = flat.Build();
        // Near -12345.6 floats lie about 0.001 apart, and an origin 1e5 above that moves in steps
        // of about 0.008, far more than a flat box is thick.
        for (const float distance : {2.0f, 40.0f, 1e3f, 1e5f}) {
            for (int i = 0; i < 50; ++i) {
                const float4 aim(random(-1, 1), random(-1, 1), height, 1);
                const float4 back = float4(random(-1, 1), random(-1, 1), 1, 0) * distance;
                const float4 origin = aim + back, towards = normalize(aim - origin);
                const float4 origins[] = {origin, origin, origin, origin};
                const float4 directions[] = {towards, towards, towards, towards};
                RayPacket4 packet = MakePacket(origins, directions);
                traceTreePacket4<CULL_BACK>(tree, &packet);
                ASSERT_EQ(packet.mnHitMask, 15u) << height << " from " << distance;
            }
        }
    }
}
