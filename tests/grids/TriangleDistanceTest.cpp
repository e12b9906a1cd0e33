/*
 * Checks the nearest point on a triangle, and the distance to it, for points around a flat right
 * triangle where both are easy to work out by hand. Further tests cover triangles without area and
 * coordinates too large for floats.
 */
#include "grids/QelTriangleDistance.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Both legs are 4 long and start at the origin, so s is x / 4 and t is y / 4 of the nearest point.
// For (2, 2, 0) both are 0.5.
const QelVector3 kA = {0, 0, 0}, kB = {4, 0, 0}, kC = {0, 4, 0};

TEST(TriangleDistance, FindsTheNearestPoint) {
    const struct {
        const char* where;
        QelVector3 p, nearest;
    } cases[] = {
        {"above the face", {1, 1, 3}, {1, 1, 0}},
        {"beyond edge a-b", {3, -2, 1}, {3, 0, 0}},
        {"beyond edge a-c", {-2, 3, 1}, {0, 3, 0}},
        {"beyond edge b-c", {3, 3, 0}, {2, 2, 0}},
        {"beyond corner a", {-1, -1, 0}, {0, 0, 0}},
        {"beyond corner b", {9, -1, 0}, {4, 0, 0}},
        {"beyond corner c, nearer to edge a-c", {-5, 9.5f, 0}, {0, 4, 0}},
        {"beyond corner a, along edge a-c", {-1, -5, 0}, {0, 0, 0}},
    };
    for (const auto& test : cases) {
        const auto result = QelClosestPointOnTriangle(test.p, kA, kB, kC);
        const float distance = QelPointTriangleDistance(test.p, kA, kB, kC);
        EXPECT_NEAR(QelPointTriangleDistanceSquared(test.p, kA, kB, kC), distance * distance,
                    1e-4f);
        EXPECT_NEAR(result.point.x, test.nearest.x, 1e-5f) << test.where;
        EXPECT_NEAR(result.point.y, test.nearest.y, 1e-5f) << test.where;
        EXPECT_NEAR(4 * result.s, test.nearest.x, 1e-5f) << test.where;
        EXPECT_NEAR(4 * result.t, test.nearest.y, 1e-5f) << test.where;
        // The nearest points all have z = 0, so the height of p goes in as it is.
        EXPECT_NEAR(distance,
                    std::hypot(test.p.x - test.nearest.x, test.p.y - test.nearest.y, test.p.z),
                    1e-5f)
            << test.where;
    }
}

TEST(TriangleDistance, ATriangleWithoutAreaIsItsLongestEdge) {
    // The three orders make a-c, a-b and b-c the longest edge in turn. Measured to the edge from 0
    // to 2 alone, the distance would be the square root of 2 instead of 1.
    const QelVector3 p = {3, 1, 0}, middle = {2, 0, 0};
    EXPECT_EQ(QelPointTriangleDistance(p, kA, middle, kB), 1); // a-c is the longest
    EXPECT_EQ(QelPointTriangleDistance(p, kA, kB, middle), 1);
    EXPECT_EQ(QelPointTriangleDistance(p, middle, kA, kB), 1);
    // All corners in one point: the distance to it is the square root of 9 + 1.
    EXPECT_EQ(QelPointTriangleDistance(p, kA, kA, kA), std::sqrt(10.0f));
}

TEST(TriangleDistance, KeepsDoublePrecision) {
    // Floats near 1e9 are 64 apart and would lose the 0.25, while doubles hold it exactly. The
    // point lies above the inside of the triangle, as 0.25 + 0.5 < 1, so only z changes.
    const double far = 1e9;
    const QelDouble3 nearest =
        QelClosestPointOnTriangle<QelDouble3>({far + 0.25, far + 0.5, 7}, {far, far, 0},
                                              {far + 1, far, 0}, {far, far + 1, 0})
            .point;
    EXPECT_EQ(nearest.x, far + 0.25);
    EXPECT_EQ(nearest.y, far + 0.5);
    EXPECT_EQ(nearest.z, 0);
}

} // namespace
