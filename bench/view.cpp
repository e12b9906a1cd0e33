// How long a person waits for the interactive view, next to a plain OpenGL program that draws the
// same triangles with the same textures and lights, in turns. The column "of_bare" is our time
// divided by the plain program's. That one draws neither shadows nor what one sees through glass,
// and all faces for the one under a pointer. The goals:
//
//     as many as the bare program draws, textures, lights   1.1 to 1.3
//     a small picture                                       2
//     with ground and shadows                               1.3 times without
//     the face under the pointer                            0.1
//
// A small picture of a thousand simple objects that nobody changed: 10 ms.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "BareView.h"
#include "Desk.h"
#include "Seconds.h"

namespace {

struct Scene {
    const char* name;
    int width, height;
    void (*build)(Desk&);
    bool turns; // the camera moves from frame to frame
};

const Scene kScenes[] = {
    {"unchanged, with ground and shadows", 64, 64,
     [](Desk& desk) {
         desk.AddMaterials(1);
         desk.AddBalls(1000, 16, 1);
         desk.AddLights(1);
         desk.scene->lightList->isOn = 1;
         desk.AddGround();
     },
     false},
    {"unchanged, with ground and shadows, simple objects", 64, 64,
     [](Desk& desk) {
         desk.AddMaterials(1);
         desk.AddBalls(1000, 6, 1);
         desk.AddLights(1);
         desk.scene->lightList->isOn = 1;
         desk.AddGround();
     },
     false},
    {"two million triangles", 1600, 1000,
     [](Desk& desk) {
         desk.AddMaterials(1);
         desk.AddBalls(4, 1000, 1);
         desk.AddLights(1);
     },
     true},
    {"two million triangles, with ground and shadows", 1600, 1000,
     [](Desk& desk) {
         desk.AddMaterials(1);
         desk.AddBalls(4, 1000, 1);
         desk.AddLights(1);
         desk.scene->lightList->isOn = 1;
         desk.AddGround();
     },
     true},
    {"ten thousand objects", 1600, 1000,
     [](Desk& desk) {
         desk.AddMaterials(10);
         desk.AddBalls(10000, 6, 10);
         desk.AddLights(1);
     },
     true},
    {"sixty textures", 1600, 1000,
     [](Desk& desk) {
         desk.AddMaterials(60);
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
         desk.AddMaterials(1);
         desk.AddBalls(4, 200, 1);
         desk.AddLights(30);
     },
     true},
    {"a box", 64, 64,
     [](Desk& desk) {
         desk.AddMaterials(1);
         desk.AddBalls(1, 4, 1);
         desk.AddLights(1);
     },
     true},
    {"a hundred glass balls", 1600, 1000,
     [](Desk& desk) {
         desk.AddMaterials(1);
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
         desk.AddMaterials(1);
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
    state.counters["ours_ms"] = 1000 * ours;
}

const int registered = [] {
    for (const Scene& scene : kScenes)
        benchmark::RegisterBenchmark(scene.name, DrawView, scene)->Unit(benchmark::kMillisecond);
    return 0;
}();

} // namespace
