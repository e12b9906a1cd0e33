// How long a person waits for the interactive view, next to a plain OpenGL program that draws the
// same triangles with the same textures and lights, in turns. The column "of_bare" is our time
// divided by the plain program's. That one draws neither shadows nor what one sees through glass,
// and all faces for the one under a pointer. The goals:
//
//     as many as the bare program draws, textures, lights   1.1 to 1.3
//     a small picture                                       2
//     with ground and shadows                               1.3 times without
//     the face under the pointer                            0.1
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "BareView.h"
#include "Seconds.h"
#include "editing/operations/QelGroundPlaneMesh.h"
#include "engine/QelEngine.h"
#include "host/editor/ShaderFiles.h"
#include "math/matrix/QelMatrix.h"
#include "records/RenderRecord.h"
#include "scene/contents/QelSceneBounds.h"
#include "scene/lists/QelRecordList.h"
#include "scene/settings/QelSettingsBlocks.h"
#include "tests/raytrace/HostStage.h"

namespace {

// What the editor has, and the engine behind it.
class Desk : public HostStage {
public:
    Desk(int width, int height) : HostStage(width, height) {}

    void AddBalls(int count, int across, int materials) {
        const int side = int(std::ceil(std::sqrt(float(count))));
        const float room = 2.0f / float(side);
        for (int i = 0; i < count; ++i) {
            const QelVector3 centre = {(float(i % side) + 0.5f) * room - 1,
                                       (float(i / side) + 0.5f) * room - 1,
                                       0.3f * std::sin(float(i))};
            AddSurface(
                [=](float u, float v) {
                    const float around = (2 * u + 1) * float(M_PI), up = (v - 0.5f) * float(M_PI);
                    const float radius = 0.45f * room;
                    return QelVector3{centre.x + radius * std::cos(up) * std::sin(around),
                                      centre.y + radius * std::sin(up),
                                      centre.z + radius * std::cos(up) * std::cos(around)};
                },
                across, across / 2, i % materials);
        }
    }

    void AddLights(int count) {
        for (int i = 0; i < count; ++i) {
            const float turn = 0.7f * float(i);
            QelLight& light =
                AddLight(kQelLightInfinite, {4 * std::cos(turn), 3, 4 + 2 * std::sin(turn)}, {});
            light.intensity = 1 / float(count);
            light.isOn = 0; // throws no shadow
        }
    }

    void AddGround() {
        QelSceneComputeBoundingBox(scene);
        AddMaterial({0, 0, 0}).isGroundPlaneMaterial = 1;
        const int material = int(displayList.materials.end() - displayList.materials.begin()) - 1;
        QelMesh* plane =
            QelCreateGroundPlaneMesh(scene->globalBoundingBox, scene->upAxis, 16, material, true);
        QelAppendRecord(&scene->meshList, plane);
        AddNode(QelDLGeometryNode).mesh = plane;
    }

    // To be called when all is there.
    void Open() {
        QelSceneComputeBoundingBox(scene);
        record->data = &scene;
        record->displayList = &displayList;
        record->drawBuffer = target;
        QelRenderState& shown = record->renderState;
        shown = *state;
        shown.objectPlacement.scales = {1, 1, 1};
        shown.initialBoundingBox = scene->globalBoundingBox;
        shown.renderQuality = kRenderQualityHigh;
        shown.shaderProviderFunction = ServeShaderFile;
        shown.shadowQuality = 3;
        shown.usableGPUMemoryForTextures_Kilobytes = 4 << 20;
        if (shown.currentRenderSettings.face_style == k3DStyleRayTraced)
            shown.currentRenderSettings.face_style = k3DStyleSmooth;
        QelInitRenderSettingsNoFaces(&shown.contextRenderSettings);
        for (QelDLNode* node = displayList.rootNode->firstChild; node; node = node->nextSibling)
            if (node->nodetype == QelDLLightNode) node->matrix = node->light->transform;
        Turn(0);
        QelErrorCode error;
        engine.SetRenderRecord(record.get());
        engine.Init(&error);
        Draw();
    }

    void Turn(float angle) {
        cameraToWorld = CameraToWorld({6 * std::sin(angle), 1, 6 * std::cos(angle)}, {}, {0, 1, 0});
        record->renderState.fieldOfView = 30;
        record->renderState.currentCameraPosition.position = ToPosition(cameraToWorld);
    }

    void Draw() {
        QelErrorCode error;
        engine.SetRenderRecord(record.get());
        engine.Render(&error);
        if (error) throw std::runtime_error("The engine draws nothing");
    }

    const std::unique_ptr<RenderRecord> record = std::make_unique<RenderRecord>();
    QelEngine engine;
};

struct Scene {
    const char* name;
    int width, height;
    void (*build)(Desk&);
    bool turns; // the camera moves from frame to frame
};

void AddMaterials(Desk& desk, int count) {
    for (int i = 0; i < count; ++i)
        desk.AddMaterial(
            {0.5f + 0.4f * std::sin(float(i)), 0.6f, 0.5f + 0.4f * std::cos(float(i))});
}

const Scene kScenes[] = {
    {"unchanged, with ground and shadows", 64, 64,
     [](Desk& desk) {
         AddMaterials(desk, 1);
         desk.AddBalls(1000, 16, 1);
         desk.AddLights(1);
         desk.scene->lightList->isOn = 1;
         desk.AddGround();
     },
     false},
    {"two million triangles", 1600, 1000,
     [](Desk& desk) {
         AddMaterials(desk, 1);
         desk.AddBalls(4, 1000, 1);
         desk.AddLights(1);
     },
     true},
    {"two million triangles, with ground and shadows", 1600, 1000,
     [](Desk& desk) {
         AddMaterials(desk, 1);
         desk.AddBalls(4, 1000, 1);
         desk.AddLights(1);
         desk.scene->lightList->isOn = 1;
         desk.AddGround();
     },
     true},
    {"ten thousand objects", 1600, 1000,
     [](Desk& desk) {
         AddMaterials(desk, 10);
         desk.AddBalls(10000, 6, 10);
         desk.AddLights(1);
     },
     true},
    {"sixty textures", 1600, 1000,
     [](Desk& desk) {
         AddMaterials(desk, 60);
         for (int i = 0; i < 60; ++i)
             desk.AddMap(desk.displayList.materials.begin()[i], QelDiffuseMap, 512, 512,
                         [=](float u, float v) {
                             return QelVector4{u, v, float(i) / 60, 1};
                         });
         desk.AddBalls(60, 48, 60);
         desk.AddLights(1);
     },
     true},
    {"thirty lights", 1600, 1000,
     [](Desk& desk) {
         AddMaterials(desk, 1);
         desk.AddBalls(4, 200, 1);
         desk.AddLights(30);
     },
     true},
    {"a box", 64, 64,
     [](Desk& desk) {
         AddMaterials(desk, 1);
         desk.AddBalls(1, 4, 1);
         desk.AddLights(1);
     },
     true},
    {"a hundred glass balls", 1600, 1000,
     [](Desk& desk) {
         AddMaterials(desk, 1);
         QelMaterial& glass = **desk.displayList.materials.begin();
         glass.transparency = 0.9f;
         glass.ior = 1.5f;
         desk.state->currentRenderSettings.trueRefractions = 1;
         desk.AddBalls(100, 48, 1);
         desk.AddLights(1);
     },
     true},
    {"the face under the pointer, of two million triangles", 1600, 1000,
     [](Desk& desk) {
         desk.target.tileRect = {400, 700, 401, 701};
         AddMaterials(desk, 1);
         desk.AddBalls(4, 1000, 1);
         desk.AddLights(1);
         desk.state->currentRenderSettings.face_style = k3DStyleFaceIDs;
     },
     false},
};

void DrawView(benchmark::State& state, const Scene& scene) {
    Desk desk(scene.width, scene.height);
    scene.build(desk);
    desk.Open();
    const QelRect& tile = desk.target.tileRect;
    BareView bare(desk.displayList, tile.right - tile.left, tile.bottom - tile.top);
    // The fastest of each, since a busy machine slows some of them.
    double ours = 100, bares = 100;
    float angle = 0;
    for (auto _ : state) {
        if (scene.turns) desk.Turn(angle += 0.01f);
        ours = std::min(ours, Seconds([&] { desk.Draw(); }));
        bares = std::min(bares, Seconds([&] { bare.Draw(desk.cameraToWorld); }));
    }
    state.counters["of_bare"] = ours / bares;
}

const int registered = [] {
    for (const Scene& scene : kScenes)
        benchmark::RegisterBenchmark(scene.name, DrawView, scene)->Unit(benchmark::kMillisecond);
    return 0;
}();

} // namespace
