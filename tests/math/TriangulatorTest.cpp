#include "math/shapes/QelTriangulator.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <random>

#include "math/shapes/QelConstrainedDelaunay.h"

namespace {

using Ring = std::vector<QelPoint2D>;
using Triangles = std::vector<int32_t>;

constexpr int kNoLimit = 1 << 30;

// Twice the area; negative for a triangle that runs clockwise.
double Area(const Ring& ring, const Triangles& triangles) {
    double area = 0;
    for (size_t i = 0; i < triangles.size(); i += 3) {
        const QelPoint2D a = ring[triangles[i]], b = ring[triangles[i + 1]];
        const QelPoint2D c = ring[triangles[i + 2]];
        const double twice = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        EXPECT_GT(twice, 0);
        area += twice / 2;
    }
    return area;
}

enum class Outcome { Triangles, Crossing, Failure };

template <typename Function>
Outcome Attempt(Function triangulate) {
    try {
        return triangulate() ? Outcome::Triangles : Outcome::Crossing;
    } catch (const TriangleFailure& failure) {
        EXPECT_FALSE(failure.message.empty());
        return Outcome::Failure;
    }
}

} // namespace

// Random corners on and off a coarse grid: convex and concave quads, rectangles, crossed and
// degenerate ones, in both directions.
TEST(Triangulator, AnswersTrianglesAndQuadsAsTheGeneralWayDoes) {
    std::mt19937 random;
    int outcomes[3] = {};
    for (int i = 0; i < 20000; ++i) {
        Ring ring(i % 8 ? 4 : 3);
        for (QelPoint2D& point : ring) {
            const double x = random() / 4294967296.0, y = random() / 4294967296.0;
            point = i % 3 ? QelPoint2D{x, y} : QelPoint2D{std::floor(4 * x), std::floor(4 * y)};
        }
        Triangles direct, general;
        const Outcome outcome = Attempt([&] { return QelTriangulatePolygon(ring, 2, &direct); });
        ASSERT_EQ(outcome, Attempt([&] {
                      return QelConstrainedDelaunay(ring, QelTriangulatedArea::InsideRing, 2,
                                                    &general);
                  }));
        ASSERT_EQ(direct, general);
        ++outcomes[static_cast<int>(outcome)];
    }
    for (const int count : outcomes)
        EXPECT_GT(count, 100);
}

TEST(Triangulator, FillsTheInsideOfAPolygon) {
    const struct {
        const char* what;
        Ring ring;
        size_t triangles;
        double area;
    } cases[] = {
        {"a U", {{0, 0}, {3, 0}, {3, 3}, {2, 3}, {2, 1}, {1, 1}, {1, 3}, {0, 3}}, 6, 7},
        {"clockwise", {{0, 3}, {1, 3}, {1, 1}, {2, 1}, {2, 3}, {3, 3}, {3, 0}, {0, 0}}, 6, 7},
        {"corners on an edge", {{0, 0}, {1, 0}, {2, 0}, {2, 2}, {1, 2}, {0, 2}}, 4, 4},
        {"a repeated corner", {{0, 0}, {2, 0}, {2, 0}, {2, 2}, {1, 3}, {0, 2}}, 3, 5},
        // The outline, a bridge to the hole, round it the other way, and back.
        {"a hole",
         {{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}, {1, 1}, {1, 3}, {3, 3}, {3, 1}, {1, 1}},
         8,
         12},
    };
    for (const auto& [what, ring, count, area] : cases) {
        Triangles triangles;
        ASSERT_TRUE(QelTriangulatePolygon(ring, kNoLimit, &triangles)) << what;
        EXPECT_EQ(triangles.size(), 3 * count) << what;
        EXPECT_NEAR(Area(ring, triangles), area, 1e-12) << what;
    }
}

// Straight sides, a tilted square's and a comb's, with so many corners that their order matters.
TEST(Triangulator, FillsLongOutlinesQuickly) {
    constexpr int kPerSide = 8000;
    const Ring shapes[] = {{{0, 0}, {3, 1}, {2, 4}, {-1, 3}},
                           {{0, 0}, {5, 0}, {5, 3}, {4, 3}, {4, 1}, {1, 1}, {1, 3}, {0, 3}}};
    const double areas[] = {10, 9};
    for (int shape = 0; shape < 2; ++shape) {
        const Ring& corners = shapes[shape];
        Ring ring;
        for (size_t side = 0; side < corners.size(); ++side) {
            const QelPoint2D &from = corners[side], &to = corners[(side + 1) % corners.size()];
            for (int i = 0; i < kPerSide; ++i) {
                const double t = double(i) / kPerSide; // as exact as the faces of a mesh
                ring.push_back(
                    {float(from.x + t * (to.x - from.x)), float(from.y + t * (to.y - from.y))});
            }
        }
        Triangles triangles;
        const std::clock_t start = std::clock();
        ASSERT_TRUE(QelTriangulatePolygon(ring, kNoLimit, &triangles));
        EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
        EXPECT_NEAR(Area(ring, triangles), areas[shape], 1e-4);
    }
}

// A profile with a single corner beside its long straight side.
TEST(Triangulator, FillsAnOutlineThatIsNearlyALineQuickly) {
    constexpr int kCorners = 200'000;
    for (const QelPoint2D& along : {QelPoint2D{1, 0}, QelPoint2D{0, 1}, QelPoint2D{1, 1}}) {
        Ring ring;
        for (int i = 0; i < kCorners; ++i)
            ring.push_back({i * along.x, i * along.y});
        ring.push_back({kCorners / 2 * along.x + 1, kCorners / 2 * along.y - 1});
        Triangles triangles;
        const std::clock_t start = std::clock();
        ASSERT_TRUE(QelTriangulatePolygon(ring, kNoLimit, &triangles));
        EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
        EXPECT_EQ(triangles.size() / 3, kCorners - 1);
    }
}

TEST(Triangulator, FindsCrossingEdges) {
    const Ring star = {{0, 3}, {2, -3}, {-3, 1}, {3, 1}, {-2, -3}};
    Triangles triangles = {1, 2, 3};
    EXPECT_FALSE(QelTriangulatePolygon(star, kNoLimit, &triangles));
    EXPECT_TRUE(triangles.empty());

    QelTriangulatePolygonHull(star, kNoLimit, &triangles);
    EXPECT_EQ(triangles.size(), 9u) << "the pentagon around it, without a new point";
    EXPECT_NEAR(Area(star, triangles), 26, 1e-12);
}

TEST(Triangulator, FillsTheHullWithAndWithoutTheEdges) {
    // A dart. Its inner corner lies close to one side of the hull.
    const Ring dart = {{0, 0}, {10, 0}, {5, 1}, {5, 9}};
    Triangles triangles;
    QelTriangulatePolygonHull(dart, kNoLimit, &triangles);
    EXPECT_NEAR(Area(dart, triangles), 45, 1e-12);
    QelTriangulatePoints(dart, kNoLimit, &triangles);
    EXPECT_NEAR(Area(dart, triangles), 45, 1e-12);

    // The edge from 1 to 3 isn't a Delaunay edge: only the ring keeps it.
    const Ring thin = {{0, 0}, {-10, 1}, {0, 2}, {10, 1}};
    const Ring bent = {{0, 0}, {-10, 1}, {10, 1}, {0, 2}};
    QelTriangulatePoints(thin, kNoLimit, &triangles);
    EXPECT_EQ(triangles, (Triangles{0, 2, 1, 0, 3, 2}));
    QelTriangulatePolygonHull(bent, kNoLimit, &triangles);
    EXPECT_EQ(triangles, (Triangles{0, 2, 1, 1, 2, 3}));
}

TEST(Triangulator, ThrowsForWhatHasNoTriangles) {
    Ring line;
    for (int i = 0; i < 2000; ++i)
        line.push_back({double(i), 3.0 * i});
    const struct {
        const char* what;
        Ring ring;
        int limit;
    } cases[] = {
        {"on one line", {{0, 0}, {1, 1}, {2, 2}, {3, 3}}, kNoLimit},
        {"a long line", line, kNoLimit},
        {"many in one place", Ring(2000, {1, 1}), kNoLimit},
        {"two different points", {{0, 0}, {1, 1}, {0, 0}, {1, 1}}, kNoLimit},
        {"not a number", {{0, 0}, {1, 0}, {NAN, 1}}, kNoLimit},
        {"infinite", {{0, 0}, {1, 0}, {1, 1}, {0, INFINITY}}, kNoLimit},
        {"two points", {{0, 0}, {1, 0}}, kNoLimit},
        {"nothing", {}, kNoLimit},
        {"too many triangles", {{0, 0}, {2, 0}, {3, 2}, {1, 3}, {0, 2}}, 2},
        {"too many for a quad", {{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 1},
    };
    for (const auto& [what, ring, limit] : cases) {
        Triangles triangles;
        EXPECT_THROW(QelTriangulatePolygon(ring, limit, &triangles), TriangleFailure) << what;
        EXPECT_THROW(QelTriangulatePoints(ring, limit, &triangles), TriangleFailure) << what;
    }
}

TEST(PlanarPolygon, IsTriangulatedInItsMainPlane) {
    // The same square in the planes x = 5, y = 5 and z = 5, its corners out of order.
    for (const int axis : {0, 1, 2}) {
        std::vector<float4> points(4, float4(5, 5, 5, 1));
        const float square[4][2] = {{0, 0}, {1, 1}, {1, 0}, {0, 1}};
        for (int i = 0; i < 4; ++i) {
            points[i][(axis + 1) % 3] = square[i][0];
            points[i][(axis + 2) % 3] = square[i][1];
        }
        const auto triangles = QelTriangulatePlanarPolygon(points, axis);
        ASSERT_TRUE(triangles);
        ASSERT_EQ(triangles->size(), 6u);
        float area = 0;
        for (int i = 0; i < 6; i += 3) {
            const float4* t = &(*triangles)[i];
            const float4 normal = Cross(t[1] - t[0], t[2] - t[0]);
            area += std::sqrt(Dot3(normal, normal)) / 2;
        }
        EXPECT_FLOAT_EQ(area, 1);
    }
}

TEST(PlanarPolygon, HasThreeTo32Points) {
    std::vector<float4> points;
    for (int i = 0; i < 32; ++i)
        points.push_back(float4(std::cos(i * 0.19f), std::sin(i * 0.19f), 0, 1));
    EXPECT_TRUE(QelTriangulatePlanarPolygon(points, 2));
    EXPECT_FALSE(QelTriangulatePlanarPolygon(points, 0)) << "edge on";
    points.push_back(points[0]);
    EXPECT_FALSE(QelTriangulatePlanarPolygon(points, 2));
}
