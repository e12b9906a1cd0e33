// Reading an adaptive field and laying a surface through it, on one thread. The goals: 20 million
// reads a second between cells of one size and 3 million between refined ones, stencil tables
// within 50 ms, and "of_by_code", the time by cell class divided by the time by code, at most 1.5.
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>
#include <vector>

#include "Seconds.h"
#include "grids/QelGrid3DGeom.h"
#include "grids/surface/DualMarchingCubes.h"
#include "math/QelVector.h"

namespace {

// A ball in a cube of so many root cells. Those near its surface are divided `levels` times.
class BallGrid : public QelGrid3DGeom {
public:
    BallGrid(uint32_t cells, uint32_t levels) : fMiddle(float(cells) / 2), fLevels(levels) {
        GRZ::QelGridFrame3D frame;
        frame.SetFrame({1, 1, 1}, {0, 0, 0}, levels, {cells, cells, cells});
        SetFrame(frame);
        if (!SetupFromFrame()) throw std::bad_alloc();
        const int end = int(cells) + 1;
        for (int z = -1; z < end; ++z)
            for (int y = -1; y < end; ++y)
                for (int x = -1; x < end; ++x)
                    Fill(RootCellId(x, y, z), {x + 0.5f, y + 0.5f, z + 0.5f}, 1);
    }

    float Ball(const QelVector3& p) const {
        return Length(p - QelVector3{fMiddle, fMiddle, fMiddle}) - 0.7f * fMiddle;
    }

    // Near the surface, where the small cells are.
    std::vector<QelVector3> RandomPlaces(size_t count) const {
        std::mt19937 random(1);
        std::uniform_real_distribution<float> place(0, 2 * fMiddle);
        std::vector<QelVector3> places;
        while (places.size() < count) {
            const QelVector3 p = {place(random), place(random), place(random)};
            if (fLevels == 0 || std::fabs(Ball(p)) < 1) places.push_back(p);
        }
        return places;
    }

private:
    void Fill(GRZ::TreeNodeId node, const QelVector3& centre, float size) {
        Value(node) = Ball(centre);
        if (LevelOf(node) == fLevels || std::fabs(Value(node)) > 2.7f * size) return;
        Subdivide(node);
        for (uint32_t k = 0; k < 8; ++k) {
            const auto side = [&](uint32_t axis) { return (k >> axis & 1 ? size : -size) / 4; };
            Fill(ChildOf(node, k), centre + QelVector3{side(0), side(1), side(2)}, size / 2);
        }
    }

    const float fMiddle;
    const uint32_t fLevels;
};

void MakeStencils(benchmark::State& state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(&GRZ::CellStencils::Get());
}
// The tables are made once, so this one has to come first.
BENCHMARK(MakeStencils)->Iterations(1)->Unit(benchmark::kMillisecond);

void ReadField(benchmark::State& state) {
    const BallGrid grid(16, uint32_t(state.range(0)));
    const std::vector<QelVector3> places = grid.RandomPlaces(100000);
    double byClass = 0, byCode = 0;
    for (auto _ : state) {
        float sum = 0;
        const double time = Seconds([&] {
            for (const QelVector3& p : places)
                sum += grid.ValueAt(p);
        });
        byCode += Seconds([&] {
            for (const QelVector3& p : places)
                sum -= grid.ValueAtByCode(p);
        });
        benchmark::DoNotOptimize(sum);
        byClass += time;
        state.SetIterationTime(time);
    }
    state.SetItemsProcessed(int64_t(places.size()) * state.iterations());
    state.counters["of_by_code"] = byClass / byCode;
}
BENCHMARK(ReadField)->ArgName("levels")->Arg(0)->Arg(1)->Arg(3)->UseManualTime()->Unit(
    benchmark::kMillisecond);

void ExtractSurface(benchmark::State& state) {
    BallGrid grid(uint32_t(state.range(0)), uint32_t(state.range(1)));
    size_t triangles = 0;
    for (auto _ : state) {
        GRZ::IndexedSurface surface;
        GRZ::DualMarchingCubes(&grid, grid.GetValues(), GRZ::SurfaceEdge::kOpen, {0, 0, 0},
                               {1, 1, 1})
            .Extract(0, &surface);
        triangles = surface.triangles.size() / 3;
    }
    state.counters["triangles"] = double(triangles);
}
BENCHMARK(ExtractSurface)
    ->ArgNames({"cells", "levels"})
    ->Args({128, 0})
    ->Args({16, 3})
    ->Unit(benchmark::kMillisecond);

} // namespace
