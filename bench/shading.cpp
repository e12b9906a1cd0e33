// Shaded samples a second on one thread: camera rays on a plane with the simple Phong shader under
// each kind of light, next to a shader that does no lighting. The goal is 5 million with a light
// without shadows. Nothing stands in the light's way.
#include <benchmark/benchmark.h>

#include "../tests/zyn/shading/ShadingParts.h"
#include "zyn/context/ObjectFactory.h"

namespace {

using namespace ZYN;

void ShadePlane(benchmark::State& state, const char* shaderName, const char* lightName,
                float radius, bool shadows) {
    const ObjectFactory factory;
    LitSquare plane(Ref<Shader>(factory.create(shaderName)));
    const Ref<Light> light(factory.create(lightName));
    const float above[] = {0.5f, 0.5f, 3};
    const float up[] = {0, 0, 1, 0};
    light->setParameter("Position", above, 3);
    light->setParameter("Direction", up, light->getLightKind() == LIGHT_SPOT ? 3 : 4);
    light->setRadius(radius);
    light->setCastsShadows(shadows);
    plane.mpLights->clearLights();
    plane.mpLights->addLight(light);
    RenderContext& context = plane.prepare();

    _MM_SET_FLUSH_ZERO_MODE(_MM_FLUSH_ZERO_ON); // as in the render threads
    constexpr int kSide = 512;
    float brightness = 0;
    for (auto _ : state) {
        brightness = 0;
        for (int i = 0; i < kSide * kSide; ++i) {
            Ray ray({(i % kSide + 0.5f) / kSide, (i / kSide + 0.4f) / kSide, 1, 1}, {0, 0, -1, 0});
            context.traceAndShade(&ray, nullptr);
            brightness += ray.mShaded.mColor.x;
        }
    }
    state.counters["brightness"] = brightness / (kSide * kSide);
    state.SetItemsProcessed(state.iterations() * kSide * kSide);
}

BENCHMARK_CAPTURE(ShadePlane, unlit, "QuillmereUnshadedColorShader", "PointLight", 0, false);
BENCHMARK_CAPTURE(ShadePlane, point, "CompleteOpenGL", "PointLight", 0, false);
BENCHMARK_CAPTURE(ShadePlane, spot, "CompleteOpenGL", "SpotLight", 0, false);
BENCHMARK_CAPTURE(ShadePlane, sun, "CompleteOpenGL", "DirectionalLight", 0, false);
BENCHMARK_CAPTURE(ShadePlane, soft_point, "CompleteOpenGL", "PointLight", 0.5f, true);
BENCHMARK_CAPTURE(ShadePlane, soft_sun, "CompleteOpenGL", "DirectionalLight", 0.2f, true);

} // namespace
