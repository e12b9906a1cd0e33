// Many small polygons, as the faces of a mesh are: our triangulator next to a constrained Delaunay
// triangulation of each. Both take turns on the same polygons within one measurement. The column
// "x_faster" is the general way's time divided by ours; the goal is at least 5.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "math/shapes/QelConstrainedDelaunay.h"

namespace {

constexpr int kPolygons = 100000;
constexpr int kNoLimit = 1000;

using Polygon = std::vector<QelPoint2D>;

// Corners at random distances around a centre: simple polygons, some of them concave.
Polygon MakeRing(std::mt19937* engine, int corners) {
    std::uniform_real_distribution<float> radius(0.6f, 1.4f);
    Polygon ring;
    for (int i = 0; i < corners; ++i) {
        const float r = radius(*engine);
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / corners;
        ring.push_back({r * std::cos(angle), r * std::sin(angle)});
    }
    return ring;
}

// Of a hundred faces: 50 irregular quads, 40 rectangles, 5 triangles, 5 with five to eight corners.
std::vector<Polygon> MakePolygons() {
    std::mt19937 engine;
    std::uniform_real_distribution<float> side(0.1f, 3);
    std::vector<Polygon> polygons;
    for (int i = 0; i < kPolygons; ++i) {
        const int kind = i % 100;
        if (kind < 40) {
            const float width = side(engine), height = side(engine);
            polygons.push_back({{0, 0}, {width, 0}, {width, height}, {0, height}});
        } else {
            polygons.push_back(MakeRing(&engine, kind < 90 ? 4 : kind < 95 ? 3 : 5 + i / 100 % 4));
        }
    }
    return polygons;
}

void SmallPolygons(benchmark::State& state) {
    const std::vector<Polygon> polygons = MakePolygons();
    std::vector<int32_t> triangles;
    const auto seconds = [&](auto triangulate) {
        const auto start = std::chrono::steady_clock::now();
        for (const Polygon& polygon : polygons) {
            triangulate(polygon);
            benchmark::DoNotOptimize(triangles.data());
        }
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };

    double ours = 0, general = 0;
    for (auto _ : state) {
        const double time = seconds(
            [&](const Polygon& polygon) { QelTriangulatePolygon(polygon, kNoLimit, &triangles); });
        general += seconds([&](const Polygon& polygon) {
            QelConstrainedDelaunay(polygon, QelTriangulatedArea::InsideRing, kNoLimit, &triangles);
        });
        ours += time;
        state.SetIterationTime(time);
    }
    state.counters["x_faster"] = general / ours;
}

BENCHMARK(SmallPolygons)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
