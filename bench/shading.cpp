// Shaded samples a second on one thread: camera rays on a plane with the simple Phong shader under
// each kind of light, next to a shader that does no lighting. The goal is 5 million with a light
// without shadows. Nothing stands in the light's way.
#include "ShadeSquare.h"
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
    _MM_SET_FLUSH_ZERO_MODE(_MM_FLUSH_ZERO_ON); // as in the render threads
    ShadeSquare(state, &plane);
}

BENCHMARK_CAPTURE(ShadePlane, unlit, "QuillmereUnshadedColorShader", "PointLight", 0, false);
BENCHMARK_CAPTURE(ShadePlane, point, "CompleteOpenGL", "PointLight", 0, false);
BENCHMARK_CAPTURE(ShadePlane, spot, "CompleteOpenGL", "SpotLight", 0, false);
BENCHMARK_CAPTURE(ShadePlane, sun, "CompleteOpenGL", "DirectionalLight", 0, false);
BENCHMARK_CAPTURE(ShadePlane, soft_point, "CompleteOpenGL", "PointLight", 0.5f, true);
BENCHMARK_CAPTURE(ShadePlane, soft_sun, "CompleteOpenGL", "DirectionalLight", 0.2f, true);

} // namespace
