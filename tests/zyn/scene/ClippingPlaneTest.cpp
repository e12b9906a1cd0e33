/*
 * Clips rays against a plane and checks the stretch that is left, which runs from the near to the
 * far distance. The cases go through the single ray and the packet of four alike, and both have to
 * give the same stretch. The other tests ask which points and triangle corners lie on the kept
 * side, before and after the plane is changed.
 */
#include "zyn/rayquery/ClippingPlane.h"

#include <gtest/gtest.h>

#include "zyn/core/objects/Ref.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/RayPacket4.h"

namespace {

using namespace ZYN;

TEST(ClippingPlane, NarrowsRaysToTheKeptSide) {
    const Ref<ClippingPlane> plane(new ClippingPlane); // keeps x > 0
    // The crossing replaces the near end for rays that head for the kept side and the far end for
    // those that leave it: from x = -5, a direction of 0.5 crosses at 10. The result tells the
    // heading, not whether something is left. The third ray yields false although 0 to 5 remains.
    const struct {
        float4 mOrigin, mDirection;
        float mfNear, mfFar;
        bool mbEnters;
    } cases[] = {
        {{-5, 0, 0, 1}, {1, 0, 0, 0}, 5, 100, true},
        {{-5, 0, 0, 1}, {-1, 0, 0, 0}, 0, -5, false},
        {{5, 0, 0, 1}, {-1, 0, 0, 0}, 0, 5, false},
        {{5, 0, 0, 1}, {2, 0, 0, 0}, 0, 100, true},
        {{-5, 0, 0, 1}, {0, 1, 0, 0}, 0, 100, false},
        {{5, 0, 0, 1}, {0, 1, 0, 0}, 0, 100, false},
        {{-5, 0, 0, 1}, {0.5f, 1, 0, 0}, 10, 100, true},
    };
    for (const auto& c : cases) {
        Ray ray;
        ray.mOrigin = c.mOrigin;
        ray.mDirection = c.mDirection; // as it stands, with its zeros
        ray.mfTMax = 100;
        EXPECT_EQ(plane->clipRay(&ray), c.mbEnters);
        EXPECT_FLOAT_EQ(ray.mfTMin, c.mfNear);
        EXPECT_FLOAT_EQ(ray.mfTMax, c.mfFar);

        RayPacket4 packet;
        for (int axis = 0; axis < 3; ++axis) {
            packet.mOrigin[axis] = float4(c.mOrigin[axis]);
            packet.mDirection[axis] = float4(c.mDirection[axis]);
        }
        // Its stretch must stay 0 to 100 while the lanes beside it are cut.
        packet.mDirection[0].y = 0; // the second ray runs along the plane
        packet.mMinDistance = float4(0.0f);
        packet.mMaxDistance = float4(100);
        plane->clipRayPacket4(&packet);
        EXPECT_FLOAT_EQ(packet.mMinDistance.x, c.mfNear);
        EXPECT_FLOAT_EQ(packet.mMaxDistance.w, c.mfFar);
        EXPECT_EQ(packet.mMinDistance.y, 0);
        EXPECT_EQ(packet.mMaxDistance.y, 100);
    }
}

TEST(ClippingPlane, HidesTheCutSideFromRaysAlongThePlane) {
    const Ref<ClippingPlane> plane(new ClippingPlane);
    for (const float x : {-5.0f, 5.0f}) {
        // This ray is made by the constructor, and at x = -5 nothing of it is left. The assigned
        // direction with exact zeros above leaves the stretch untouched.
        Ray ray({x, 0, 0, 1}, {0, 1, 0, 0});
        plane->clipRay(&ray);
        EXPECT_EQ(ray.mfTMin<ray.mfTMax, x> 0);
    }
}

TEST(ClippingPlane, TellsWhichPointsItKeeps) {
    const Ref<ClippingPlane> plane(new ClippingPlane);
    const float4 in(1, 0, 0, 1), out(-1, 0, 0, 1), on(0, 0, 0, 1);
    EXPECT_TRUE(plane->isInside(in));
    EXPECT_FALSE(plane->isInside(on));
    // Corners 0 and 2 are kept, which sets bits 1 and 4.
    EXPECT_EQ(plane->classifyTriangle(in, out, in), 5u);
    const uint32_t stamp = plane->getChangeStamp();
    EXPECT_TRUE(plane->setParameter("Plane Equation", 0.0f, 1.0f, 0.0f, 2.0f));
    EXPECT_TRUE(IsLaterStamp(plane->getChangeStamp(), stamp));
    // The plane now keeps y > -2, so the origin and the point at y = 0 are in and the one at y =
    // -3 is out.
    EXPECT_EQ(plane->classifyTriangle(on, {0, -3, 0, 1}, out), 5u);
}

} // namespace
