// Whole renders through the renderer's interface: samples a second on a lit picture, and how much
// faster all threads are than one. The goal for 8 threads is at least 6 times.
#include <benchmark/benchmark.h>

#include <stdexcept>

#include "BumpyBall.h"
#include "Seconds.h"
#include "tests/zyn/renderers/RenderParts.h"
#include "zyn/lighting/LightCollection.h"
#include "zyn/lights/DirectionalLight.h"

namespace {

using namespace ZYN;

constexpr int kSide = 1024;

double RenderSeconds(RenderParts* parts, int threads) {
    parts->mpRenderer->setParameter("max number of threads", &threads, 1);
    return Seconds([&] {
        if (parts->renderPass(0) != ZYN::RenderResult::Done)
            throw std::runtime_error("render failed");
    });
}

// A ball that fills the picture, under a light that throws shadows.
Ref<GeometryInst> MakeLitBall() {
    const Ref<GeometryInst> ball =
        Place(MakeBall(200'000), Ref<IShader>(ObjectFactory().create("CompleteOpenGL")));
    const Ref<ConstTransformer> place = MoveBy(0.5f, 0.5f, 0.4f);
    place->scale(0.5f, 0.5f, 0.5f);
    ball->setTransformer(place);

    const Ref<DirectionalLight> sun(new DirectionalLight);
    sun->setDirection(0.5f, -0.5f, -0.70710678f);
    sun->setCastsShadows(true);
    const Ref<LightCollection> lights(new LightCollection);
    lights->addLight(sun);
    ball->setLightCollection(lights);
    return ball;
}

void LitPicture(benchmark::State& state) {
    RenderParts parts(kSide, kSide);
    parts.mpScene->setRoot(MakeLitBall());
    parts.render(); // builds the tree

    const int threads = static_cast<int>(state.range(0));
    double one = 0, all = 0;
    for (auto _ : state) {
        const double time = RenderSeconds(&parts, threads);
        state.SetIterationTime(time);
        all += time;
        one += RenderSeconds(&parts, 1);
    }
    state.counters["speedup"] = one / all;
    state.counters["Msamples_s"] =
        static_cast<double>(state.iterations()) * kSide * kSide / all / 1e6;
}

BENCHMARK(LitPicture)
    ->ArgName("threads")
    ->Arg(2)
    ->Arg(4)
    ->Arg(8)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
