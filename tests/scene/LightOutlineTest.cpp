/*
 * Checks the curves in which a light's sphere or cone cuts a plane, and the line crossing helper,
 * against geometry that can be worked out by hand. LightAt builds a light, a compute function
 * returns an optional outline, and Height and Length3 measure its points. The cases without an
 * outline count as much as the others: planes through the light, out of reach, or without a normal
 * must give an empty result.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "scene/lights/QelLightOutlines.h"
#include "scene/lights/QelLights.h"

namespace {

// The light starts zeroed, so whatever isn't set here is 0. The 45 is the full angle of the cone
// in degrees, and the expected radii below use half of it.
QelLight LightAt(QelLightType type, const QelVector3& position, const QelVector3& target) {
    QelLight light = {};
    light.type = type;
    light.falloff = 45;
    QelLightSetPositionAndTarget(&light, &position, &target);
    return light;
}

float Length3(const float4& v) { return std::sqrt(Dot3(v, v)); }

// Distance from the plane, whose normal may have any length.
float Height(const float4& plane, const float4& point) {
    // Dividing by the normal's length makes scaled planes comparable: for {0, 0, -3, 0} and the
    // point (1, 2, 3) it is -9 / 3 = -3. The sign tells the side of the plane.
    return Dot4(plane, point) / Length3(plane);
}

TEST(PointLightOutline, CircleLiesInThePlaneAndOnTheSphere) {
    // In front of the plane and behind it, with a normal that isn't a unit.
    const float4 planes[] = {{0, 0, 1, 0}, {0, 0, -3, 0}, {2, 1, -2, -3}, {0, 5, 0, 10}};
    const QelLight light = LightAt(kQelLightPoint, {1, 2, 3}, {});
    const float4 position(1, 2, 3, 1);
    // The light's heights over the four planes are 3, -3, -5/3 and 4, all within the radius of 5,
    // so each plane cuts the sphere. The second and third put the light behind the plane.
    for (const float4& plane : planes) {
        const auto outline = QelComputePointLightRadiusOutline(light, 5, plane);
        ASSERT_TRUE(outline);
        EXPECT_EQ(outline->front, Height(plane, position) > 0);
        EXPECT_NEAR(Height(plane, outline->centre), 0, 1e-4f);
        for (const float4& point :
             {outline->circle[0], outline->circle[123], outline->handles[3]}) {
            EXPECT_NEAR(Height(plane, point), 0, 1e-3f);
            EXPECT_NEAR(Length3(point - position), 5, 1e-3f);
            EXPECT_EQ(point.w, 1);
        }
    }
}

TEST(PointLightOutline, NeedsAPlaneThatCutsTheSphere) {
    const QelLight light = LightAt(kQelLightPoint, {0, 0, 3}, {});
    EXPECT_FALSE(QelComputePointLightRadiusOutline(light, 5, {0, 0, 1, -3})); // through the light
    // The light is 3 above the plane, so a sphere of radius 2 doesn't reach it.
    EXPECT_FALSE(QelComputePointLightRadiusOutline(light, 2, {0, 0, 1, 0}));
    EXPECT_FALSE(QelComputePointLightRadiusOutline(light, 5, {0, 0, 0, 1}));
    const auto outline = QelComputePointLightRadiusOutline(light, -1, {0, 0, 1, 0});
    ASSERT_TRUE(outline);
    // The height stands in for the radius.
    EXPECT_NEAR(Length3(outline->circle[90] - outline->centre), 3, 1e-4f);
}

TEST(SpotLightOutline, CircleOnAPlaneAcrossTheAxis) {
    const QelLight light = LightAt(kQelLightSpot, {0, 0, 10}, {0, 0, 0});
    // Half the cone angle is 22.5 degrees, so 10 units below the light the radius is 10 * 0.414 =
    // 4.14.
    const float radius = 10 * std::tan(22.5f * 0.0174533f);
    for (const float4& plane : {float4(0, 0, 1, 0), float4(0, 0, -2, 0)}) {
        const auto outline = QelComputeSpotLightConeOutline(light, plane);
        ASSERT_TRUE(outline && outline->closed);
        EXPECT_NEAR(Length3(outline->centre - float4(0, 0, 0, 1)), 0, 1e-3f);
        for (const float4& end :
             {outline->axisA[0], outline->axisA[1], outline->axisB[0], outline->axisB[1]})
            EXPECT_NEAR(Length3(end - outline->centre), radius, 0.02f);
        // Two perpendicular half axes have a dot product of 0. With lengths of about 4.14, the
        // tolerance of 0.05 allows about 0.17 degrees.
        EXPECT_NEAR(Dot3(outline->axisA[0] - outline->centre, outline->axisB[0] - outline->centre),
                    0, 0.05f);

        // The reference point lies far out along y, so the first end of axis A has to turn towards
        // it and land at y = 4.14.
        const float4 reference(0, 100, 0, 1);
        const auto turned = QelComputeSpotLightConeOutline(light, plane, true, &reference);
        EXPECT_NEAR(turned->axisA[0].y, radius, 0.02f);
    }
}

TEST(SpotLightOutline, EllipseOnASlantedPlane) {
    const QelLight light = LightAt(kQelLightSpot, {0, 0, 10}, {0, 0, 0});
    // The plane is z = -x / 2. The cone's edges meet it at x = -3.43 and x = 5.22, so the ellipse
    // is stretched along x and its long axis has y = 0.
    const auto outline = QelComputeSpotLightConeOutline(light, {1, 0, 2, 0});
    ASSERT_TRUE(outline && outline->closed);
    EXPECT_NEAR(outline->axisA[0].y, 0, 0.1f); // the long axis lies where the plane slopes
    EXPECT_GT(Length3(outline->axisA[0] - outline->axisA[1]),
              Length3(outline->axisB[0] - outline->axisB[1]));
    EXPECT_NEAR(Dot3(outline->axisA[0] - outline->axisA[1], outline->axisB[0] - outline->axisB[1]),
                0, 0.5f);
}

// A light that a person moves past the middle of the picture shines straight down for a moment.
TEST(SpotLightOutline, KeepsItsCentreInTheMiddleWhileTheLightTurns) {
    for (const float target : {0.0f, 0.1f, 0.2f, 0.4f, 0.5f}) {
        const QelLight light = LightAt(kQelLightSpot, {0, 0, 10}, {target, 0, 0});
        const auto outline = QelComputeSpotLightConeOutline(light, {0, 0, 1, 0});
        ASSERT_TRUE(outline && outline->closed);
        const auto x = [](const float4& point) { return point.x; };
        const auto [left, right] = std::ranges::minmax(outline->points, {}, x);
        // The middle of the curve isn't where the light aims. For a target of 0.5 the edges lie at
        // about -3.57 and 4.74, which puts the middle at 0.586.
        EXPECT_NEAR(outline->centre.x, (left.x + right.x) / 2, 0.01f) << target;
    }
}

TEST(SpotLightOutline, OpenCurveAlongTheAxis) {
    const QelLight light = LightAt(kQelLightSpot, {0, 0, 10}, {0, 0, 0});
    // The plane x = 2 runs parallel to the axis, so it cuts the cone in a curve that never closes.
    const auto beside = QelComputeSpotLightConeOutline(light, {1, 0, 0, -2});
    ASSERT_TRUE(beside);
    EXPECT_FALSE(beside->closed);
    EXPECT_NEAR(beside->centre.x, 2, 1e-3f);
    EXPECT_NEAR(beside->centre.y, 0, 1e-2f);
    EXPECT_FALSE(QelComputeSpotLightConeOutline(light, {1, 0, 0, 0}));   // through the light
    EXPECT_FALSE(QelComputeSpotLightConeOutline(light, {0, 0, 1, -20})); // behind it
}

TEST(CoplanarLines, MeetInAnyPlane) {
    // Unit steps along two directions of planes at several angles, 45 degrees among them.
    const float4 directions[][2] = {{{1, 0, 0, 0}, {0, 1, 0, 0}},
                                    {{1, 0, 0, 0}, {0, 1, 1, 0}},
                                    {{0, 0, 1, 0}, {0, 1, 0, 0}},
                                    {{1, 2, 0, 0}, {0, 1, -3, 0}}};
    const float4 corner(1, 2, 3, 1);
    for (const auto& [a, b] : directions) {
        // The second line starts at 2a - 3b from the corner and steps by 2b, so it reaches 2a
        // after 1.5 steps, while the first gets there after 2 steps of a. Both values exceed 1:
        // the points define whole lines, not segments that end at them.
        const auto crossing = QelIntersectCoplanarLines(corner, corner + a, corner + a * 2 - b * 3,
                                                        corner + a * 2 - b);
        ASSERT_TRUE(crossing);
        EXPECT_NEAR(crossing->t, 2, 1e-3f);
        EXPECT_NEAR(crossing->u, 1.5f, 1e-3f);
        EXPECT_LT(Length3(crossing->point - (corner + a * 2)), 1e-3f);
        // Parallel lines.
        EXPECT_FALSE(QelIntersectCoplanarLines(corner, corner + a, corner + b, corner + b + a));
    }
}

} // namespace
