// What the way from the host's records to the ray tracer costs: a first picture of a million
// triangles, against the same mesh handed to the ray tracer directly. The goal is at most 1.1
// times. A second picture must cost no more than its rays.
#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>
#include <stdexcept>

#include "../tests/raytrace/HostStage.h"
#include "Seconds.h"
#include "records/QelMesh.h"
#include "zyn/zyn.h"

namespace {

using namespace ZYN;

constexpr int kWidth = 960, kHeight = 640;

// A sun on a ball with dents that fills the picture.
HostStage& Stage() {
    static HostStage stage(kWidth, kHeight);
    static const bool isReady = [] {
        constexpr float kPi = std::numbers::pi_v<float>;
        stage.AddMaterial({0.8f, 0.8f, 0.8f});
        const auto ball = [](float u, float v) {
            const float around = 2 * kPi * u, up = kPi * (v - 0.5f);
            const float radius = 1 + 0.05f * std::sin(20 * around) * std::sin(20 * up);
            return QelVector3{radius * std::cos(up) * std::sin(around), radius * std::sin(up),
                              radius * std::cos(up) * std::cos(around)};
        };
        stage.AddSurface(ball, 1000, 500, 0);
        stage.AddLight(kQelLightInfinite, {3, 6, 4}, {0, 0, 0});
        stage.state->renderQuality = kRenderQualityHigh;
        return true;
    }();
    (void)isReady;
    return stage;
}

void Render(QelRayTracer* tracer) {
    if (Stage().Render(tracer).status != QelRaytraceResult::Done)
        throw std::runtime_error("The bridge can't render");
}

// The same picture without the bridge; its camera is in the scene that the renderer gets.
class Directly {
public:
    Directly() {
        fFramebuffer->setSizeAndFormat(kWidth, kHeight, LAYOUT_RGBA, FLOAT);
        fRenderer->setFilm(fContext->createFilm("FilmBoxFilter1x1"));
        fRenderer->setFramebuffer(fFramebuffer);
    }

    void Render() {
        const QelMesh& model = *Stage().scene->meshList;
        const Ref<IShader> shader(fContext->createShader("QuillmereUberShader"));
        shader->setParameter("Reflection", 0.0f, 0.0f, 0.0f, 0.0f);
        const Ref<ITriangleMesh> mesh(fContext->createGeometry("TriangleMesh"));
        mesh->setCounts(model.vertices, model.triangles);
        mesh->setVertexStream(VERTEX_POSITION, 3, FLOAT, model.vertex);
        mesh->setVertexStream(VERTEX_NORMAL, 3, FLOAT, model.normal);
        mesh->setVertexStream(VERTEX_TANGENT, 3, FLOAT, model.tangent);
        mesh->setVertexStream(VERTEX_BINORMAL, 3, FLOAT, model.binormal);
        mesh->setVertexStream(VERTEX_TEXCOORD0, 2, FLOAT, model.texture);
        mesh->setFaceStream(FACE_INDICES, 3, UINT, model.triangle);

        const Ref<IDirectionalLight> sun(fContext->createLight("DirectionalLight"));
        sun->setDirection(-3, -6, -4);
        sun->setColor(1, 1, 1);
        sun->setCastsShadows(true);
        sun->setTransparentShadows(true);
        sun->setSamples(36);
        const Ref<IScene> scene(fContext->createScene());
        const Ref<ILightCollection> lights(fContext->createLightCollection());
        lights->addLight(scene->getMeshLight());
        lights->addLight(sun);
        const Ref<IGeometryInst> instance(fContext->createGeometryInst());
        instance->setGeometry(mesh);
        instance->setShader(shader);
        instance->setLightCollection(lights);

        const Ref<IPerspectiveCamera> camera(fContext->createCamera("PerspectiveCamera"));
        camera->set(Stage().state->fieldOfView, -float(kWidth) / kHeight, 0.001f, 1000, 0, 0);
        const Ref<IConstTransformer> place(fContext->createTransformer("ConstTransformer"));
        place->setMatrix(Stage().cameraToWorld.m, false);
        camera->setTransformer(place);
        scene->setRoot(instance);
        scene->setCamera(camera);
        fRenderer->render(scene, 0, 0, kWidth, kHeight, 0, 0, kWidth, kHeight);
    }

private:
    struct HeapAllocator : IAllocator {
        void* allocate(uint64_t size) override { return std::malloc(size); }
        void deallocate(void* block) override { std::free(block); }
    };
    static IAllocator* Heap() {
        static HeapAllocator heap;
        return &heap;
    }

    const Ref<IContext> fContext = CreateContext(Heap());
    const Ref<IFramebuffer> fFramebuffer = fContext->createFramebuffer();
    const Ref<IRenderer> fRenderer = fContext->createRenderer("DefaultRayTracer");
};

void FirstPicture(benchmark::State& state) {
    QelRayTracer tracer;
    Directly directly;
    const auto renderBridged = [&] {
        tracer.ForceFullReload();
        return Seconds([&] { Render(&tracer); });
    };
    const auto renderDirectly = [&] { return Seconds([&] { directly.Render(); }); };
    double bridged = 0, direct = 0;
    for (auto _ : state) {
        // Each finds the memory as the one before left it, so both go first as often as second.
        direct += renderDirectly();
        const double time = renderBridged();
        state.SetIterationTime(time);
        bridged += time + renderBridged();
        direct += renderDirectly();
    }
    state.counters["times_direct"] = bridged / direct;
}
BENCHMARK(FirstPicture)->UseManualTime()->Iterations(4)->Unit(benchmark::kMillisecond);

void SecondPicture(benchmark::State& state) {
    QelRayTracer tracer;
    Render(&tracer);
    for (auto _ : state)
        Render(&tracer);
}
BENCHMARK(SecondPicture)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
