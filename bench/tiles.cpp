// A picture of 1600 x 1000 pixels that the host asks for in tiles of 256 x 256, next to the whole
// one, in turns. The column "of_whole" is the time of all tiles divided by that of the picture. Up
// to 2 is usual for OpenGL in software: it shades one part of a picture while it prepares the next,
// but the host waits for each tile.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "Desk.h"
#include "Seconds.h"

namespace {

constexpr int kWidth = 1600, kHeight = 1000, kSide = 256;

// Every second ball is see-through.
void AddBallsOnGround(Desk& desk, int count, int across) {
    desk.AddMaterials(2);
    desk.displayList.materials.begin()[1]->transparency = 0.5f;
    desk.AddBalls(count, across, 2);
    desk.AddLights(1);
    desk.scene->lightList->isOn = 1;
    desk.AddGround();
}

struct Scene {
    const char* name;
    void (*build)(Desk&);
};
const Scene kScenes[] = {
    {"fifty balls", [](Desk& desk) { AddBallsOnGround(desk, 50, 48); }},
    {"two thousand balls", [](Desk& desk) { AddBallsOnGround(desk, 2000, 16); }},
    {"cartoon",
     [](Desk& desk) {
         AddBallsOnGround(desk, 50, 48);
         desk.state->currentRenderSettings.face_style = k3DStyleCartoon;
     }},
};

void DrawTiles(Desk& desk) {
    std::vector<uint8_t> pixels(size_t{4} * kSide * kSide);
    QelDrawBuffer& buffer = desk.record->drawBuffer;
    for (int top = 0; top < kHeight; top += kSide)
        for (int left = 0; left < kWidth; left += kSide) {
            buffer.tileRect = {top, left, std::min(top + kSide, kHeight),
                               std::min(left + kSide, kWidth)};
            buffer.rowBytes = 4 * (buffer.tileRect.right - left);
            buffer.pixels = pixels.data();
            desk.Draw();
        }
}

void DrawPicture(benchmark::State& state, const Scene& scene) {
    Desk desk(kWidth, kHeight);
    scene.build(desk);
    desk.Open();
    desk.record->drawBuffer.allTileRect = {0, 0, kHeight, kWidth};
    const QelDrawBuffer whole = desk.record->drawBuffer;
    // The fastest of each, since a busy machine slows some of them.
    double tiles = 100, picture = 100;
    for (auto _ : state) {
        tiles = std::min(tiles, Seconds([&] { DrawTiles(desk); }));
        desk.record->drawBuffer = whole;
        picture = std::min(picture, Seconds([&] { desk.Draw(); }));
    }
    state.counters["of_whole"] = tiles / picture;
}

const int registered = [] {
    for (const Scene& scene : kScenes)
        benchmark::RegisterBenchmark(scene.name, DrawPicture, scene)->Unit(benchmark::kMillisecond);
    return 0;
}();

} // namespace
