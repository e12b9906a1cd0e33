// Welding a million vertices, next to a radius search of nanoflann for the same answer. Both take
// turns on the same mesh within one measurement. The column "of_nanoflann" is our time divided by
// that of the search, its tree included; the goal is at most 1.2.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <nanoflann.hpp>
#include <numbers>
#include <numeric>
#include <vector>

#include "editing/mesh/QelMeshVertexWelder.h"
#include "scene/lists/QelRecordList.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

constexpr int kVertices = 1000000;

// A torus in rings. Each position comes `copies` times, as where every face has its own vertices.
QelMesh* MakeTorus(int copies) {
    QelMesh* mesh = QelCreateMesh("torus", kVertices, 0, 0, 0, 0, 0);
    const int rings = int(std::sqrt(kVertices / copies));
    const float step = 2 * std::numbers::pi_v<float> / rings;
    for (int i = 0; i < kVertices; ++i) {
        const float around = step * (i / copies / rings), across = step * (i / copies % rings);
        const float radius = 2 + std::cos(across);
        mesh->vertex[i] = {radius * std::cos(around), std::sin(across), radius * std::sin(around)};
    }
    return mesh;
}

struct Points {
    const QelMesh& mesh;
    size_t kdtree_get_point_count() const { return mesh.vertices; }
    float kdtree_get_pt(size_t i, size_t axis) const { return mesh.vertex[i][int(axis)]; }
    template <class Box>
    bool kdtree_get_bbox(Box&) const {
        return false;
    }
};

std::vector<uint32_t> SearchWithNanoflann(const QelMesh& mesh) {
    using Tree = nanoflann::KDTreeSingleIndexAdaptor<nanoflann::L2_Simple_Adaptor<float, Points>,
                                                     Points, 3, uint32_t>;
    constexpr float kRadius = 1e-7f;
    const Points points{mesh};
    const Tree tree(3, points);
    nanoflann::SearchParams unsorted;
    unsorted.sorted = false;
    std::vector<uint32_t> ids(mesh.vertices);
    std::iota(ids.begin(), ids.end(), 0);
    std::vector<std::pair<uint32_t, float>> found;
    for (uint32_t i = 0; i < ids.size(); ++i) {
        if (ids[i] != i) continue;
        tree.radiusSearch(&mesh.vertex[i].x, kRadius * kRadius, found, unsorted);
        for (const auto& [j, distance] : found) {
            if (j > i && ids[j] == j) ids[j] = i;
        }
    }
    return ids;
}

void WeldMillionVertices(benchmark::State& state) {
    QelMesh* mesh = MakeTorus(int(state.range(0)));
    const auto seconds = [](auto work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    double ours = 0, theirs = 0;
    for (auto _ : state) {
        const double time = seconds([&] { QelMeshVertexWelder().Weld(mesh); });
        std::vector<uint32_t> ids;
        theirs += seconds([&] { ids = SearchWithNanoflann(*mesh); });
        ours += time;
        state.SetIterationTime(time);
        if (mesh->positionIDs && !std::equal(ids.begin(), ids.end(), mesh->positionIDs))
            state.SkipWithError("the answers differ");
    }
    state.counters["of_nanoflann"] = ours / theirs;
    QelReleaseRecord(mesh);
}

BENCHMARK(WeldMillionVertices)
    ->ArgName("copies")
    ->Arg(1)
    ->Arg(6)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
