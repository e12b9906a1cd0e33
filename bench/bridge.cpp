// What the way from the host's records to the ray tracer costs: a first picture of a scene, against
// the same meshes handed to the ray tracer directly. The goal is at most 1.1 times. A second
// picture must cost no more than its rays, and one after a thing has moved hardly more than that.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <stdexcept>
#include <vector>

#include "Seconds.h"
#include "records/QelMesh.h"
#include "records/QelRenderSettings.h"
#include "tests/raytrace/HostStage.h"
#include "zyn/zyn.h"

namespace {

using namespace ZYN;

constexpr int kWidth = 960, kHeight = 640;

// One mesh of a million triangles: a ball with dents that fills the picture.
void BuildModel(HostStage* stage) {
    constexpr float kPi = std::numbers::pi_v<float>;
    const auto ball = [](float u, float v) {
        const float around = 2 * kPi * u, up = kPi * (v - 0.5f);
        const float radius = 1 + 0.05f * std::sin(20 * around) * std::sin(20 * up);
        return QelVector3{radius * std::cos(up) * std::sin(around), radius * std::sin(up),
                          radius * std::cos(up) * std::cos(around)};
    };
    stage->AddSurface(ball, 1000, 500, 0);
}

// Few faces, large ones: a floor, two walls and some furniture.
void BuildRoom(HostStage* stage) {
    stage->AddFloor(8, 0);
    stage->AddSurface([](float u, float v) { return QelVector3{8 * u - 4, 4 * v, -4}; }, 1, 1, 0);
    stage->AddSurface([](float u, float v) { return QelVector3{-4, 4 * v, 4 - 8 * u}; }, 1, 1, 0);
    for (int i = 0; i < 5; ++i)
        stage->AddBall({1.2f * float(i) - 2.4f, 0.5f, -1}, 0.5f, 0);
    stage->LookFrom({2, 3, 9}, {0, 1, 0}, 35);
}

// Many things, each a mesh of its own.
void BuildHeap(HostStage* stage) {
    constexpr int kRow = 8;
    for (int i = 0; i < kRow * kRow * kRow; ++i) {
        const auto place = [](int step) { return 0.4f * float(step % kRow) - 1.4f; };
        stage->AddBall({place(i), place(i / kRow), place(i / kRow / kRow)}, 0.16f, 0);
    }
    stage->LookFrom({2, 2.5f, 5}, {0, 0, 0}, 40);
}

// Lit by a sun.
std::unique_ptr<HostStage> BuildStage(void (*build)(HostStage*)) {
    auto stage = std::make_unique<HostStage>(kWidth, kHeight);
    stage->AddMaterial({0.8f, 0.8f, 0.8f});
    build(stage.get());
    stage->AddLight(kQelLightInfinite, {3, 6, 4}, {0, 0, 0});
    stage->state->renderQuality = kRenderQualityHigh;
    return stage;
}

void Render(HostStage* stage, QelRayTracer* tracer) {
    if (stage->Render(tracer).status != QelRaytraceResult::Done)
        throw std::runtime_error("The bridge can't render");
}

// The same picture without the bridge; its camera is in the scene that the renderer gets.
class Directly {
public:
    explicit Directly(const HostStage& stage) : fStage(stage) {
        fFramebuffer->setSizeAndFormat(kWidth, kHeight, LAYOUT_RGBA, FLOAT);
        fRenderer->setFilm(fContext->createFilm("FilmBoxFilter1x1"));
        fRenderer->setFramebuffer(fFramebuffer);
    }

    void Render() {
        const Ref<IShader> shader(fContext->createShader("QuillmereUberShader"));
        shader->setParameter("Reflection", 0.0f, 0.0f, 0.0f, 0.0f);
        const Ref<IDirectionalLight> sun(fContext->createLight("DirectionalLight"));
        sun->setDirection(-3, -6, -4);
        sun->setColor(1, 1, 1);
        sun->setCastsShadows(true);
        sun->setTransparentShadows(true);
        sun->setSamples(36);
        fScene = nullptr; // not before: the bridge keeps its last scene, too
        fScene = fContext->createScene();
        const Ref<ILightCollection> lights(fContext->createLightCollection());
        lights->addLight(fScene->getMeshLight());
        lights->addLight(sun);

        const Ref<IGeometryGroupInst> group(fContext->createGeometryGroupInst());
        for (const QelMesh* model = fStage.scene->meshList; model; model = model->next) {
            const Ref<IGeometryInst> instance(fContext->createGeometryInst());
            instance->setGeometry(MakeMesh(*model));
            instance->setShader(shader);
            instance->setLightCollection(lights);
            group->addChild(instance);
        }
        const Ref<IPerspectiveCamera> camera(fContext->createCamera("PerspectiveCamera"));
        camera->set(fStage.state->fieldOfView, -float(kWidth) / kHeight, 0.001f, 1000, 0, 0);
        const Ref<IConstTransformer> place(fContext->createTransformer("ConstTransformer"));
        place->setMatrix(fStage.cameraToWorld.m, false);
        camera->setTransformer(place);
        fScene->setRoot(group);
        fScene->setCamera(camera);
        fRenderer->render({.mpScene = fScene.get()});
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

    Ref<ITriangleMesh> MakeMesh(const QelMesh& model) const {
        const Ref<ITriangleMesh> mesh(fContext->createGeometry("TriangleMesh"));
        mesh->setCounts(model.vertices, model.triangles);
        mesh->setVertexStream(VERTEX_POSITION, 3, FLOAT, model.vertex);
        mesh->setVertexStream(VERTEX_NORMAL, 3, FLOAT, model.normal);
        mesh->setVertexStream(VERTEX_TANGENT, 3, FLOAT, model.tangent);
        mesh->setVertexStream(VERTEX_BINORMAL, 3, FLOAT, model.binormal);
        mesh->setVertexStream(VERTEX_TEXCOORD0, 2, FLOAT, model.texture);
        mesh->setFaceStream(FACE_INDICES, 3, UINT, model.triangle);
        return mesh;
    }

    const HostStage& fStage;
    const Ref<IContext> fContext = CreateContext(Heap());
    const Ref<IFramebuffer> fFramebuffer = fContext->createFramebuffer();
    const Ref<IRenderer> fRenderer = fContext->createRenderer("DefaultRayTracer");
    Ref<IScene> fScene;
};

void FirstPicture(benchmark::State& state, void (*build)(HostStage*)) {
    const std::unique_ptr<HostStage> stage = BuildStage(build);
    QelRayTracer tracer;
    Directly directly(*stage);
    const auto renderBridged = [&] {
        tracer.ForceFullReload();
        return Seconds([&] { Render(stage.get(), &tracer); });
    };
    const auto renderDirectly = [&] { return Seconds([&] { directly.Render(); }); };
    renderBridged(); // the first of all fetches memory for both
    std::vector<double> ratios;
    for (auto _ : state) {
        // Each finds the memory as the one before left it, so both go first as often as second.
        const double direct = renderDirectly();
        const double time = renderBridged();
        state.SetIterationTime(time);
        ratios.push_back((time + renderBridged()) / (direct + renderDirectly()));
    }
    std::ranges::nth_element(ratios, ratios.begin() + ratios.size() / 2);
    state.counters["times_direct"] = ratios[ratios.size() / 2];
}

void SecondPicture(benchmark::State& state, void (*build)(HostStage*)) {
    const std::unique_ptr<HostStage> stage = BuildStage(build);
    QelRayTracer tracer;
    Render(stage.get(), &tracer);
    for (auto _ : state)
        Render(stage.get(), &tracer);
}

// One of many things moves. The goal is at most 1.2 times the picture of a scene at rest.
void MovedPicture(benchmark::State& state) {
    const std::unique_ptr<HostStage> stage = BuildStage(BuildHeap);
    QelRayTracer tracer;
    Render(stage.get(), &tracer);
    QelDLNode* moved = stage->displayList.rootNode->firstChild;
    while (moved->nodetype != QelDLGeometryNode)
        moved = moved->nextSibling;
    double atRest = 0, afterMove = 0;
    for (auto _ : state) {
        atRest += Seconds([&] { Render(stage.get(), &tracer); });
        moved->matrix.m[12] += 0.01f;
        const double time = Seconds([&] { Render(stage.get(), &tracer); });
        state.SetIterationTime(time);
        afterMove += time;
    }
    state.counters["times_at_rest"] = afterMove / atRest;
}
BENCHMARK(MovedPicture)->UseManualTime()->Iterations(9)->Unit(benchmark::kMillisecond);

// Lines around a million triangles, as wide on the screen wherever the camera goes. The counters
// say what they cost at first and after each move of the camera, in milliseconds beside the rays.
void LinedPicture(benchmark::State& state) {
    const std::unique_ptr<HostStage> stage = BuildStage(BuildModel);
    QelRenderSettings& settings = stage->state->currentRenderSettings;
    settings.edge_style = k3DStyleConstant;
    settings.lineWidth = 1;
    settings.creaseAngle = 0;
    QelRayTracer tracer;
    Render(stage.get(), &tracer);
    settings.render_edges = 1;
    const double first = Seconds([&] { Render(stage.get(), &tracer); });
    double atRest = 0, afterMove = 0;
    for (auto _ : state) {
        atRest += Seconds([&] { Render(stage.get(), &tracer); });
        stage->cameraToWorld.m[12] += 0.01f;
        const double time = Seconds([&] { Render(stage.get(), &tracer); });
        state.SetIterationTime(time);
        afterMove += time;
    }
    const double rays = atRest / double(state.iterations());
    state.counters["first"] = 1000 * (first - rays);
    state.counters["after_move"] = 1000 * (afterMove / double(state.iterations()) - rays);
}
BENCHMARK(LinedPicture)->UseManualTime()->Iterations(9)->Unit(benchmark::kMillisecond);

#define MEASURE(scene)                            \
    BENCHMARK_CAPTURE(FirstPicture, scene, scene) \
        ->UseManualTime()                         \
        ->Iterations(5)                           \
        ->Unit(benchmark::kMillisecond);          \
    BENCHMARK_CAPTURE(SecondPicture, scene, scene)->UseRealTime()->Unit(benchmark::kMillisecond)

MEASURE(BuildModel);
MEASURE(BuildRoom);
MEASURE(BuildHeap);

} // namespace
