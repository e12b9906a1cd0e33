// How soon a ray-traced picture of several views shows something, next to one of a single view, and
// how long each further pass takes. The goal is about 1 time; only the further passes of eight
// views take 3 times, since each pixel shows three of them.
#include <benchmark/benchmark.h>

#include "../tests/engine/EngineStage.h"
#include "Seconds.h"

namespace {

struct Picture {
    explicit Picture(uint32_t stereoType) {
        mStage.AddMaterial({0.7f, 0.7f, 0.7f});
        mStage.AddFloor(8, 1);
        mStage.LookFrom({0, 2, 6}, {0, 0, 0});
        mStage.Settings().stereoEnabled = stereoType != 0;
        mStage.Settings().stereoType = stereoType;
        mStage.RenderState().resolution = 480; // eight views at 60 lines per inch
        mStage.Settings().linesPerInch = 60;
        mStage.Render(); // the scene is there from now on
    }
    double Pass(int pass) {
        mStage.RenderState().progressivePass = pass;
        return Seconds([&] { mStage.Render(); });
    }

    EngineStage mStage{1200, 800};
};

void SeveralViews(benchmark::State& state, uint32_t stereoType) {
    Picture one(0), several(stereoType);
    double times[2] = {}, ofOne[2] = {};
    for (auto _ : state) {
        const double before = times[0];
        for (const int pass : {0, 1}) {
            ofOne[pass] += one.Pass(pass);
            times[pass] += several.Pass(pass);
        }
        state.SetIterationTime(times[0] - before);
    }
    state.counters["first_pass"] = times[0] / ofOne[0];
    state.counters["next_pass"] = times[1] / ofOne[1];
}

#define MEASURE(name, type)                     \
    BENCHMARK_CAPTURE(SeveralViews, name, type) \
        ->UseManualTime()                       \
        ->Iterations(5)                         \
        ->Unit(benchmark::kMillisecond)

MEASURE(rows, k3DStereoHorizontalInterlaced);
MEASURE(lens_sheet, k3DStereoVerticalInterlaced);
MEASURE(eight, k3DStereoAlioscopy);

} // namespace
