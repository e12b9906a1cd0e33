#pragma once

#include <benchmark/benchmark.h>

#include "tests/zyn/shading/ShadingParts.h"

// Shades an image of the square from above, on one thread, and counts the samples.
inline void ShadeSquare(benchmark::State& state, LitSquare* square) {
    constexpr int kSide = 512;
    ZYN::RenderContext& context = square->prepare();
    float brightness = 0;
    for (auto _ : state) {
        brightness = 0;
        for (int i = 0; i < kSide * kSide; ++i) {
            ZYN::Ray ray({(i % kSide + 0.5f) / kSide, (i / kSide + 0.4f) / kSide, 1, 1},
                         {0, 0, -1, 0});
            ray.mnPixelX = i % kSide;
            ray.mnPixelY = i / kSide;
            context.traceAndShade(&ray, ZYN::kNoSky);
            brightness += ray.mShaded.mColor.x;
        }
    }
    state.counters["brightness"] = brightness / (kSide * kSide);
    state.SetItemsProcessed(state.iterations() * kSide * kSide);
}
