// The host's material in its default state: shaded samples a second on one thread under an image
// of the sky, next to one that shows its colour without any light. The goal is 1 million. Lights
// with shadows sample the highlight too.
// Then how long a thousand materials take to set up; the goal is a second.
#include <benchmark/benchmark.h>

#include "ShadeSquare.h"
#include "tests/zyn/PaintedMap.h"
#include "zyn/backgrounds/SphereMapBackground.h"
#include "zyn/lights/SphericalEnvIBLLight.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace {

using namespace ZYN;

void ShadeUnderSky(benchmark::State& state, bool lit, bool shadows) {
    const MapMaker maps;
    const Ref<SphereMapBackground> sky(new SphereMapBackground);
    sky->setParameter("Environment Map", maps.make(1024, 512, PaintSky));
    sky->setParameter("Use Constant Color", false);
    const Ref<SphericalEnvIBLLight> light(new SphericalEnvIBLLight);
    light->setBackground(sky);
    light->setCastsShadows(shadows);

    const Ref<QuillmereUberShader> material(new QuillmereUberShader);
    if (!lit) material->setParameter("UnlitDiffuseTexture", maps.fill(float4(1.0f)));
    LitSquare plane(material);
    plane.mpLights->clearLights();
    plane.mpLights->addLight(light);
    std::fill_n(plane.mContext.mpBackground, 3, sky.get());
    const ProgressiveIntegrator2D samples;
    SetIntegrator(&plane.mContext, samples);
    ShadeSquare(state, &plane);
}

void SetUpMaterials(benchmark::State& state) {
    for (auto _ : state) {
        std::vector<Ref<QuillmereUberShader>> materials;
        for (int i = 0; i < 1000; ++i) {
            materials.emplace_back(new QuillmereUberShader);
            for (const char* name : {"Diffuse", "Specular", "Reflection", "Emissive"})
                materials.back()->setParameter(name, 0.5f, 0.5f, 0.5f, 1.0f);
        }
    }
}

BENCHMARK_CAPTURE(ShadeUnderSky, unlit, false, false);
BENCHMARK_CAPTURE(ShadeUnderSky, without_shadows, true, false);
BENCHMARK_CAPTURE(ShadeUnderSky, with_shadows, true, true);
BENCHMARK(SetUpMaterials)->Unit(benchmark::kMillisecond);

} // namespace
