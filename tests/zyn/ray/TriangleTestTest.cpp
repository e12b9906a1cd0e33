/*
 * Tests the intersection with single triangles, without a tree around them. A Face carries its
 * corners together with the Triangle that points at them; Hit puts it into a block and sends one
 * ray, while packets go to intersectPacket directly. The cases cover sides, flags, edges and the
 * ends of the interval, where single rays and packets follow different rules. A hit shortens the
 * ray or sets bits in the packet, so the tests start from fresh ones or reset what they use again.
 */
#include <gtest/gtest.h>

#include <bit>

#include "tests/zyn/ray/Random.h"
#include "zyn/geometry/TriangleBlock.h"

using namespace ZYN;

namespace {

struct Face {
    float4 corners[3];
    Triangle triangle;

    // The triangle points at corners of the same object, so a copied Face would still point at the
    // corners of the first. The tests therefore build a Face in place and change its flags there.
    Face(float4 a, float4 b, float4 c) : corners{a, b, c} {
        triangle.mFlags = kDefaultFaceFlags;
        for (int i = 0; i < 3; ++i)
            triangle.mpVertices[i] = &corners[i];
    }
};

template <CULLING kCulling>
bool Hit(const Face& face, Ray* ray) {
    // The triangle sits in slot 2 and the other slots stay as the block was made, so those must
    // not answer for it.
    TriangleBlock block;
    block.set(2, face.triangle);
    return intersectClosest<kCulling>(block, RayLine(*ray), FaceVisibility::forRay(*ray), ray);
}

} // namespace

TEST(TriangleTest, HitsTheFrontAndPassesTheBack) {
    const Face face({0, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1});
    Ray front({0.25f, 0.25f, 1, 1}, {0, 0, -1, 0});
    ASSERT_TRUE(Hit<CULL_BACK>(face, &front));
    EXPECT_FLOAT_EQ(front.mfTMax, 1);
    // y and z are the weights of the second and third corner; the first has the rest, here 0.5.
    EXPECT_FLOAT_EQ(front.mBarycentric.y, 0.25f);
    EXPECT_FLOAT_EQ(front.mBarycentric.z, 0.25f);
    EXPECT_EQ(front.mpHit, &face.triangle);

    Ray back({0.25f, 0.25f, -1, 1}, {0, 0, 1, 0});
    EXPECT_FALSE(Hit<CULL_BACK>(face, &back));
    EXPECT_TRUE(Hit<CULL_FRONT>(face, &back));
    // The hit before has shortened the ray to 1.
    back.mfTMax = kBigValuef;
    EXPECT_TRUE(Hit<CULL_NONE>(face, &back));
    EXPECT_FLOAT_EQ(back.mBarycentric.y, 0.25f);
}

TEST(TriangleTest, PassesTheBackOfAOneSidedFace) {
    Face face({0, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1});
    for (const bool isOneSided : {false, true})
        for (const float from : {1.0f, -1.0f}) {
            face.triangle.mFlags = kDefaultFaceFlags | (isOneSided ? uint32_t(FACE_ONE_SIDED) : 0);
            // Of the four cases, the one-sided face seen from below is the one that is passed.
            const bool isMet = !isOneSided || from > 0;
            Ray ray({0.25f, 0.25f, from, 1}, {0, 0, -from, 0});
            EXPECT_EQ(Hit<CULL_ONE_SIDED>(face, &ray), isMet);
            RayPacket4 packet{};
            packet.mOrigin[0] = packet.mOrigin[1] = float4(0.25f);
            packet.mOrigin[2] = float4(from);
            packet.mDirection[2] = float4(-from);
            packet.mClosestDistance = float4(2.0f);
            EXPECT_EQ(intersectPacket<CULL_ONE_SIDED>(face.triangle, &packet), isMet);
        }
}

TEST(TriangleTest, AskedAloneATriangleShowsItsFrontToThoseWhoMaySeeIt) {
    Face face({0, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1});
    const struct {
        const char* name;
        float from;
        uint32_t flags, kind;
        bool hit;
    } kCases[] = {
        {"front", 1, kDefaultFaceFlags, RAY_SEES, true},
        {"back", -1, kDefaultFaceFlags, RAY_SEES, false},
        {"hidden", 1, FACE_HIDDEN | FACE_CASTS_SHADOWS, RAY_SEES, false},
        {"hidden, but casts shadows", 1, FACE_HIDDEN | FACE_CASTS_SHADOWS, RAY_SHADOW, true},
        {"casts no shadows", 1, FACE_RECEIVES_SHADOWS, RAY_SHADOW, false},
    };
    for (const auto& c : kCases) {
        face.triangle.mFlags = c.flags;
        Ray ray({0.25f, 0.25f, c.from, 1}, {0, 0, -c.from, 0});
        ray.setKind(c.kind);
        ray.mpSkip = &face.triangle; // only the searches of many triangles pass it over
        EXPECT_EQ(face.triangle.intersect(ray, false), c.hit) << c.name;
        // An intersect that clears mpSkip for its test has to put it back.
        EXPECT_EQ(ray.mpSkip, &face.triangle);
    }
}

TEST(TriangleTest, TheNearestOfAListIsHitButNotTheOneThatTheRayLeaves) {
    const Face far({0, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1});
    const Face near({0, 0, 2, 1}, {1, 0, 2, 1}, {0, 1, 2, 1});
    const Face left({0, 0, 3, 1}, {1, 0, 3, 1}, {0, 1, 3, 1});
    // The farthest comes first, so the hit at distance 3 has to give way to the one at distance 1.
    // The last lies where the ray starts, at distance 0, and would win if mpSkip were ignored.
    const Triangle* const triangles[] = {&far.triangle, &near.triangle, &left.triangle};
    Ray ray({0.25f, 0.25f, 3, 1}, {0, 0, -1, 0});
    ray.mpSkip = &left.triangle;
    intersectTriangleList<CULL_BACK>(triangles, 3, &ray);
    EXPECT_EQ(ray.mpHit, &near.triangle);
    EXPECT_FLOAT_EQ(ray.mfTMax, 1);
}

TEST(TriangleTest, CountsEdgesAndBothEndsOfTheInterval) {
    const Face face({0, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1});
    // The plane is 1 away. The first three rays meet two edges and a corner, which count; x + y =
    // 1.01 is just outside. An interval from 1 to 1 still holds the hit, while one that begins at
    // 1.01 or ends at 0.99 does not.
    const struct {
        float x, y, tMin, tMax;
        bool hit;
    } kCases[] = {
        {0, 0.5f, 0, 10, true},         {0.5f, 0.5f, 0, 10, true},     {0, 0, 0, 10, true},
        {-0.001f, 0.5f, 0, 10, false},  {0.51f, 0.5f, 0, 10, false},   {0.2f, 0.2f, 1, 1, true},
        {0.2f, 0.2f, 1.01f, 10, false}, {0.2f, 0.2f, 0, 0.99f, false},
    };
    for (const auto& c : kCases) {
        Ray ray({c.x, c.y, 1, 1}, {0, 0, -1, 0});
        ray.mfTMin = c.tMin;
        ray.mfTMax = c.tMax;
        EXPECT_EQ(Hit<CULL_BACK>(face, &ray), c.hit) << c.x << ", " << c.y << ", " << c.tMin;
    }
    // A ray within the plane has no single point of intersection and counts as a miss.
    Ray inPlane({-1, 0.2f, 0, 1}, {1, 0, 0, 0});
    EXPECT_FALSE(Hit<CULL_NONE>(face, &inPlane));
}

// The weights must not depend on the axis along which the triangle is projected.
TEST(TriangleTest, FindsTheSameWeightsInEveryDirection) {
    for (int axis = 0; axis < 3; ++axis) {
        for (const float side : {-1.0f, 1.0f}) {
            // Moves the coordinates round in a circle, which keeps the winding: for axis 1, a
            // becomes y, b becomes z and c becomes x.
            const auto turned = [axis](float a, float b, float c, float w) {
                float4 v(0, 0, 0, w);
                v[axis] = a;
                v[(axis + 1) % 3] = b;
                v[(axis + 2) % 3] = c;
                return v;
            };
            const Face face(turned(5, 1, 1, 1), turned(5.2f, 3, 1, 1), turned(4.9f, 1, 5, 1));
            const float4 inside =
                face.corners[0] * 0.5f + face.corners[1] * 0.3f + face.corners[2] * 0.2f;
            const float4 direction = turned(side, 0.1f, -0.2f, 0);
            // The direction is not normalized and mfTMax counts in multiples of it, so starting
            // four directions back gives 4 although the way is longer. The two values of side look
            // at the two faces, hence CULL_NONE.
            Ray ray(inside - direction * 4, direction);
            ASSERT_TRUE(Hit<CULL_NONE>(face, &ray)) << axis;
            EXPECT_NEAR(ray.mfTMax, 4, 1e-5f);
            EXPECT_NEAR(ray.mBarycentric.y, 0.3f, 1e-5f);
            EXPECT_NEAR(ray.mBarycentric.z, 0.2f, 1e-5f);
        }
    }
}

TEST(TriangleTest, ShadowRaysAskForCastersAndOthersForVisibleFaces) {
    Ray sees, shadow;
    shadow.setKind(RAY_SHADOW);
    const struct {
        uint32_t flags;
        bool seen, casts;
    } kCases[] = {
        {0, true, false},
        {FACE_CASTS_SHADOWS, true, true},
        {FACE_HIDDEN, false, false},
        {FACE_HIDDEN | FACE_CASTS_SHADOWS, false, true},
        {kDefaultFaceFlags, true, true},
    };
    for (const auto& c : kCases) {
        EXPECT_EQ(FaceVisibility::forRay(sees).sees(c.flags), c.seen) << c.flags;
        EXPECT_EQ(FaceVisibility::forRay(shadow).sees(c.flags), c.casts) << c.flags;
    }
}

TEST(TriangleTest, PacketsHitWhatLiesBetweenTheEndsOfTheInterval) {
    Face face({0, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1});
    RayPacket4 fresh{};
    fresh.mOrigin[0] = {-0.0001f, 0.5001f, 0.5f, 0.2f}; // the first two pass it closely
    fresh.mOrigin[1] = {0.5f, 0.5f, 0.5f, 0.2f};
    fresh.mOrigin[2] = float4(1.0f);
    fresh.mDirection[2] = float4(-1.0f);
    const struct {
        float mfNear, mfFar;
        // Lane 2 lies on the long edge and lane 3 inside, which makes 4 + 8 = 12. With the plane
        // at distance 1, an interval that begins or ends right there gives no hit, unlike for a
        // single ray.
        uint32_t mnFlags, mnHits;
    } kCases[] = {{0, 2, 0, 12}, {1, 2, 0, 0}, {0, 1, 0, 0}, {0, 2, FACE_HIDDEN, 0}};
    for (const auto& [tNear, tFar, flags, hits] : kCases) {
        RayPacket4 packet = fresh;
        packet.mEntryDistance = float4(tNear);
        packet.mClosestDistance = float4(tFar);
        face.triangle.mFlags = flags;
        EXPECT_EQ(intersectPacket<CULL_BACK>(face.triangle, &packet), hits != 0);
        EXPECT_EQ(packet.mnHitMask, hits) << tNear << ", " << tFar << ", " << flags;
        EXPECT_EQ(packet.mpHit[3], hits ? &face.triangle : nullptr);
    }
}

// Of the rays to an edge, one in six would slip through between triangles that end exactly there.
TEST(TriangleTest, PacketsFindNoGapBetweenNeighbours) {
    Random random;
    for (const float size : {0.001f, 1.0f, 100.0f}) {
        int gaps = 0;
        for (int i = 0; i < 1000; ++i) {
            const float4 point(0, 0, 0, 1), a = random.Point(1);
            // Subtracting a point with w = 1 leaves a vector, so that a + along is a point again.
            // The triangles share the edge from a to b and lie on opposite sides of it.
            const float4 along = random.Point(size) - point, across = random.Point(size) - point;
            const float4 b = a + along;
            const Face left(a, b, a + across), right(b, a, b - across);
            RayPacket4 packet{};
            packet.mClosestDistance = float4(kBigValuef);
            for (int ray = 0; ray < 4; ++ray) {
                // Aims at 0.2, 0.4, 0.6 and 0.8 of the shared edge, so no ray goes for a corner.
                const float4 from = random.Point(3), to = a + along * (0.2f * (ray + 1));
                for (int axis = 0; axis < 3; ++axis) {
                    packet.mOrigin[axis][ray] = from[axis];
                    packet.mDirection[axis][ray] = 0.01f * (to - from)[axis];
                }
            }
            // The second call adds its hits to the mask of the first. A lane still unset after
            // both went through the seam; a lane that meets both triangles is fine.
            intersectPacket<CULL_NONE>(left.triangle, &packet);
            intersectPacket<CULL_NONE>(right.triangle, &packet);
            gaps += 4 - std::popcount(packet.mnHitMask);
        }
        EXPECT_EQ(gaps, 0) << size;
    }
}
