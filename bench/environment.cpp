// How long an environment map takes before the first render: the sampler alone (the goal is 0.3 s),
// with the diffuse light of a map of 4096 x 2048 texels (0.5 s), and once more for each further
// material that uses the same map. Then what a light sample costs, next to a lookup.
//
// The client delivers the texels from a finished image, so its part is a copy.
#include <benchmark/benchmark.h>

#include "tests/zyn/PaintedMap.h"
#include "tests/zyn/textures/TestImage.h"
#include "zyn/backgrounds/SphereMapBackground.h"

namespace {

using namespace ZYN;

struct Sky {
    Sky(int width, int height) {
        const Ref<TestImage<float4>> image(new TestImage<float4>(width, height, [=](int x, int y) {
            return PaintSky((x + 0.5f) / width, (y + 0.5f) / height);
        }));
        mpMap = CreateTexture(*mMaps.mpContext, "Texture2D4f", image);
    }

    // What the client does for each material.
    Ref<SphereMapBackground> bind(bool diffuseLight) const {
        const Ref<SphereMapBackground> background(new SphereMapBackground);
        const bool constant = false;
        background->setParameter(background->findParameter("Use Constant Color"), &constant, 1);
        background->setParameter(background->findParameter("Derive Spherical Harmonics From Image"),
                                 &diffuseLight, 1);
        background->setParameter(background->findParameter("Environment Map"), mpMap);
        return background;
    }

    const MapMaker mMaps;
    Ref<ITexture2D> mpMap;
};

void SetUp(benchmark::State& state, bool diffuseLight) {
    const Sky sky(static_cast<int>(state.range(0)), static_cast<int>(state.range(0) / 2));
    for (auto _ : state) {
        sky.bind(diffuseLight);
        state.PauseTiming();
        sky.mMaps.mpContext->flushTextureCache();
        state.ResumeTiming();
    }
}

void BindAgain(benchmark::State& state) {
    const Sky sky(4096, 2048);
    const Ref<SphereMapBackground> first = sky.bind(true);
    for (auto _ : state)
        benchmark::DoNotOptimize(sky.bind(true));
}

void Lookup(benchmark::State& state) {
    const Sky sky(2048, 1024);
    const Ref<SphereMapBackground> background = sky.bind(false);
    float angle = 0;
    for (auto _ : state) {
        angle += 0.1f;
        benchmark::DoNotOptimize(
            background->shadeReflection({std::sin(angle), std::cos(angle), 0.3f, 0}, false));
    }
}

template <class Draw>
void Sample(benchmark::State& state, Draw draw) {
    const Sky sky(2048, 1024);
    const Ref<SphereMapBackground> background = sky.bind(false);
    float u = 0, v = 0, angle = 0;
    for (auto _ : state) {
        u = std::fmod(u + 0.618034f, 1.0f);
        v = std::fmod(v + 0.754878f, 1.0f);
        angle += 0.1f;
        const float4 axis(std::sin(angle), std::cos(angle), 0, 0);
        benchmark::DoNotOptimize(draw(*background, u, v, axis).mfWeight);
    }
}

DrawnDirection DrawDiffuse(const SphereMapBackground& background, float u, float v,
                           const float4& normal) {
    return background.sampleDiffuse(u, v, normal);
}

DrawnDirection DrawHighlight(const SphereMapBackground& background, float u, float v,
                             const float4& axis) {
    return background.samplePhong(u, v, axis, 25);
}

BENCHMARK_CAPTURE(SetUp, sampler, false)->Arg(1024)->Arg(4096)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SetUp, sampler_and_diffuse_light, true)->Arg(4096)->Unit(benchmark::kMillisecond);
BENCHMARK(BindAgain)->Unit(benchmark::kMillisecond);
BENCHMARK(Lookup);
BENCHMARK_CAPTURE(Sample, diffuse, DrawDiffuse);
BENCHMARK_CAPTURE(Sample, highlight, DrawHighlight);

} // namespace
