// Reading an adaptive field and laying a surface through it, on one thread. The goals: 20 million
// reads a second between cells of one size and 3 million between refined ones, stencil tables
// within 50 ms, and "of_by_code", the time by cell class divided by the time by code, at most 1.5.
// "of_vtk" is the time that a surface takes divided by that of VTK's marching cubes, medians of
// runs that take turns; the goal is at most 1.
#include <benchmark/benchmark.h>
#include <vtkImageData.h>
#include <vtkMarchingCubes.h>
#include <vtkNew.h>
#include <vtkPolyData.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <vector>

#include "Seconds.h"
#include "grids/QelGrid3DGeom.h"
#include "grids/surface/DualMarchingCubes.h"
#include "host/samples/ShapeDistance.h"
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

// ---- Next to VTK

using Form = std::function<float(const QelVector3&)>; // over a cube from -1 to 1

Form BallForm() {
    return [](const QelVector3& p) { return Length(p) - 0.7f; };
}

// Fills the whole cube with its folds.
Form GyroidForm() {
    return [](const QelVector3& p) {
        const QelVector3 q = 12 * p;
        return std::sin(q.x) * std::cos(q.y) + std::sin(q.y) * std::cos(q.z) +
               std::sin(q.z) * std::cos(q.x);
    };
}

Form ModelForm() {
    static const Shape shape = [] {
        Shape model = LoadShape(QUILLMERE_SAMPLE_MODEL, 1.8f);
        for (QelVector3& position : model.positions)
            position.y -= 0.5f;
        return model;
    }();
    static const ShapeDistance distance(shape);
    return [](const QelVector3& p) { return distance.At(p); };
}

double Median(std::vector<double> times) {
    const auto middle = times.begin() + ptrdiff_t(times.size() / 2);
    std::nth_element(times.begin(), middle, times.end());
    return *middle;
}

// The same samples go to both; each gives vertices and triangles, without normals.
void ExtractUniformSurface(benchmark::State& state, Form (*makeForm)()) {
    constexpr int kCells = 128;
    QelGrid3DGeom grid;
    GRZ::QelGridFrame3D frame;
    frame.SetFrame({2, 2, 2}, {0, 0, 0}, 0, {kCells, kCells, kCells});
    grid.SetFrame(frame);
    if (!grid.SetupFromFrame()) throw std::bad_alloc();

    vtkNew<vtkImageData> image;
    image->SetDimensions(kCells, kCells, kCells);
    image->AllocateScalars(VTK_FLOAT, 1);
    const Form form = makeForm();
    for (int z = 0; z < kCells; ++z)
        for (int y = 0; y < kCells; ++y)
            for (int x = 0; x < kCells; ++x) {
                const float value = form((QelVector3{x + 0.5f, y + 0.5f, z + 0.5f} * 2 / kCells) -
                                         QelVector3{1, 1, 1});
                grid.Value(grid.RootCellId(x, y, z)) = value;
                *static_cast<float*>(image->GetScalarPointer(x, y, z)) = value;
            }
    vtkNew<vtkMarchingCubes> cubes;
    cubes->SetInputData(image);
    cubes->SetValue(0, 0);
    cubes->ComputeNormalsOff();
    cubes->ComputeScalarsOff();

    std::vector<double> ours, theirs;
    GRZ::IndexedSurface surface;
    for (auto _ : state) {
        ours.push_back(Seconds([&] {
            surface = {};
            GRZ::DualMarchingCubes(&grid, grid.GetValues(), GRZ::SurfaceEdge::kOpen, {0, 0, 0},
                                   {1, 1, 1})
                .Extract(0, &surface);
        }));
        theirs.push_back(Seconds([&] {
            cubes->Modified();
            cubes->Update();
        }));
        state.SetIterationTime(ours.back());
    }
    state.counters["triangles"] = double(surface.triangles.size() / 3);
    state.counters["vtk_triangles"] = double(cubes->GetOutput()->GetNumberOfPolys());
    state.counters["of_vtk"] = Median(ours) / Median(theirs);
}
BENCHMARK_CAPTURE(ExtractUniformSurface, ball, BallForm)
    ->Iterations(25)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ExtractUniformSurface, model, ModelForm)
    ->Iterations(25)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ExtractUniformSurface, gyroid, GyroidForm)
    ->Iterations(25)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

void ExtractRefinedSurface(benchmark::State& state) {
    BallGrid grid(16, 3);
    for (auto _ : state) {
        GRZ::IndexedSurface surface;
        GRZ::DualMarchingCubes(&grid, grid.GetValues(), GRZ::SurfaceEdge::kOpen, {0, 0, 0},
                               {1, 1, 1})
            .Extract(0, &surface);
        benchmark::DoNotOptimize(surface.triangles.data());
    }
}
BENCHMARK(ExtractRefinedSurface)->Unit(benchmark::kMillisecond);

} // namespace
