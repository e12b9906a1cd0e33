// Shaded samples a second on one thread: camera rays on a plane with the simple Phong shader and
// one light, next to a shader that does no lighting. The goal is 5 million with a light without
// shadows.
#include <benchmark/benchmark.h>

#include "../tests/zyn/shading/ShadingParts.h"
#include "zyn/context/ObjectFactory.h"

namespace {

using namespace ZYN;

class Sun : public Light {
    ZYN_ASSET_TYPE(Sun, Light)

public:
    LightSample illuminate(float, float, const ShadingPoint&, int) const override {
        return {{0, 0.6f, 0.8f, 0}, 1e6f, {1, 1, 1, 0}};
    }
};

void ShadePlane(benchmark::State& state, const char* shaderName, bool shadows) {
    LitSquare plane(Ref<Shader>(ObjectFactory().create(shaderName)));
    const Ref<Light> sun(new Sun);
    sun->setCastsShadows(shadows);
    plane.mpLights->clearLights();
    plane.mpLights->addLight(sun);
    RenderContext& context = plane.prepare();

    constexpr int kSide = 512;
    int hits = 0;
    for (auto _ : state) {
        hits = 0;
        for (int i = 0; i < kSide * kSide; ++i) {
            Ray ray({(i % kSide + 0.5f) / kSide, (i / kSide + 0.4f) / kSide, 1, 1}, {0, 0, -1, 0});
            hits += context.traceAndShade(&ray, nullptr);
            benchmark::DoNotOptimize(ray.mShaded);
        }
    }
    state.counters["hits"] = hits;
    state.SetItemsProcessed(state.iterations() * kSide * kSide);
}

BENCHMARK_CAPTURE(ShadePlane, unlit, "QuillmereUnshadedColorShader", false);
BENCHMARK_CAPTURE(ShadePlane, lit, "CompleteOpenGL", false);
BENCHMARK_CAPTURE(ShadePlane, lit_with_shadows, "CompleteOpenGL", true);

} // namespace
