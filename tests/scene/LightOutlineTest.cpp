#include <gtest/gtest.h>

#include <cmath>

#include "scene/lights/QelLightOutlines.h"
#include "scene/lights/QelLights.h"

namespace {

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
    return Dot4(plane, point) / Length3(plane);
}

TEST(PointLightOutline, CircleLiesInThePlaneAndOnTheSphere) {
    // In front of the plane and behind it, with a normal that isn't a unit.
    const float4 planes[] = {{0, 0, 1, 0}, {0, 0, -3, 0}, {2, 1, -2, -3}, {0, 5, 0, 10}};
    const QelLight light = LightAt(kQelLightPoint, {1, 2, 3}, {});
    const float4 position(1, 2, 3, 1);
    for (const float4& plane : planes) {
        bool front;
        float4 centre, handles[4], circle[kQelOutlinePoints];
        ASSERT_TRUE(
            QelComputePointLightRadiusOutline(&front, &centre, handles, circle, light, 5, plane));
        EXPECT_EQ(front, Height(plane, position) > 0);
        EXPECT_NEAR(Height(plane, centre), 0, 1e-4f);
        for (const float4& point : {circle[0], circle[123], handles[3]}) {
            EXPECT_NEAR(Height(plane, point), 0, 1e-3f);
            EXPECT_NEAR(Length3(point - position), 5, 1e-3f);
            EXPECT_EQ(point.w, 1);
        }
    }
}

TEST(PointLightOutline, NeedsAPlaneThatCutsTheSphere) {
    const QelLight light = LightAt(kQelLightPoint, {0, 0, 3}, {});
    bool front;
    float4 centre, handles[4], circle[kQelOutlinePoints];
    const auto outline = [&](float radius, const float4& plane) {
        return QelComputePointLightRadiusOutline(&front, &centre, handles, circle, light, radius,
                                                 plane);
    };
    EXPECT_FALSE(outline(5, {0, 0, 1, -3})); // through the light
    EXPECT_FALSE(outline(2, {0, 0, 1, 0}));
    EXPECT_FALSE(outline(5, {0, 0, 0, 1}));
    EXPECT_TRUE(outline(-1, {0, 0, 1, 0}));
    EXPECT_NEAR(Length3(circle[90] - centre), 3, 1e-4f); // the height stands in for the radius
}

struct ConeOutline {
    bool closed = false;
    float4 centre, a[2], b[2];
    bool isCut;

    ConeOutline(const QelLight& light, const float4& plane, bool swapAxes = false,
                const float4* reference = nullptr)
        : isCut(QelComputeSpotLightConeOutline(&closed, &centre, a, b, nullptr, nullptr, swapAxes,
                                               reference, light, plane)) {}
};

TEST(SpotLightOutline, CircleOnAPlaneAcrossTheAxis) {
    const QelLight light = LightAt(kQelLightSpot, {0, 0, 10}, {0, 0, 0});
    const float radius = 10 * std::tan(22.5f * 0.0174533f);
    for (const float4& plane : {float4(0, 0, 1, 0), float4(0, 0, -2, 0)}) {
        const ConeOutline outline(light, plane);
        ASSERT_TRUE(outline.isCut && outline.closed);
        EXPECT_NEAR(Length3(outline.centre - float4(0, 0, 0, 1)), 0, 1e-3f);
        for (const float4& end : {outline.a[0], outline.a[1], outline.b[0], outline.b[1]})
            EXPECT_NEAR(Length3(end - outline.centre), radius, 0.02f);
        EXPECT_NEAR(Dot3(outline.a[0] - outline.centre, outline.b[0] - outline.centre), 0, 0.05f);

        const float4 reference(0, 100, 0, 1);
        const ConeOutline turned(light, plane, true, &reference);
        EXPECT_NEAR(turned.a[0].y, radius, 0.02f);
    }
}

TEST(SpotLightOutline, EllipseOnASlantedPlane) {
    const QelLight light = LightAt(kQelLightSpot, {0, 0, 10}, {0, 0, 0});
    const ConeOutline outline(light, {1, 0, 2, 0});
    ASSERT_TRUE(outline.isCut && outline.closed);
    EXPECT_NEAR(outline.a[0].y, 0, 0.1f); // the long axis lies where the plane slopes
    EXPECT_GT(Length3(outline.a[0] - outline.a[1]), Length3(outline.b[0] - outline.b[1]));
    EXPECT_NEAR(Dot3(outline.a[0] - outline.a[1], outline.b[0] - outline.b[1]), 0, 0.5f);
}

TEST(SpotLightOutline, OpenCurveAlongTheAxis) {
    const QelLight light = LightAt(kQelLightSpot, {0, 0, 10}, {0, 0, 0});
    const ConeOutline beside(light, {1, 0, 0, -2});
    EXPECT_TRUE(beside.isCut);
    EXPECT_FALSE(beside.closed);
    EXPECT_NEAR(beside.centre.x, 2, 1e-3f);
    EXPECT_NEAR(beside.centre.y, 0, 1e-2f);
    EXPECT_FALSE(ConeOutline(light, {1, 0, 0, 0}).isCut);   // through the light
    EXPECT_FALSE(ConeOutline(light, {0, 0, 1, -20}).isCut); // behind it
}

TEST(CoplanarLines, MeetInAnyPlane) {
    // Unit steps along two directions of planes at several angles, 45 degrees among them.
    const float4 directions[][2] = {{{1, 0, 0, 0}, {0, 1, 0, 0}},
                                    {{1, 0, 0, 0}, {0, 1, 1, 0}},
                                    {{0, 0, 1, 0}, {0, 1, 0, 0}},
                                    {{1, 2, 0, 0}, {0, 1, -3, 0}}};
    const float4 corner(1, 2, 3, 1);
    for (const auto& [a, b] : directions) {
        float4 point;
        float t, u;
        ASSERT_TRUE(QelIntersectCoplanarLines(corner, corner + a, corner + a * 2 - b * 3,
                                              corner + a * 2 - b, &point, &t, &u));
        EXPECT_NEAR(t, 2, 1e-3f);
        EXPECT_NEAR(u, 1.5f, 1e-3f);
        EXPECT_LT(Length3(point - (corner + a * 2)), 1e-3f);
        EXPECT_FALSE(QelIntersectCoplanarLines(corner, corner + a, corner + b, corner + b + a,
                                               &point, &t, &u)); // parallel
    }
}

} // namespace
