// Renders a model by ray tracing, the way the editor does: the record is filled in once, and the
// engine is asked for pass after pass until the picture is finished.
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <stdexcept>
#include <string>

#include "host/Editor.h"
#include "host/ModelLayer.h"
#include "records/QelPluginSelector.h"

namespace {

constexpr int kWidth = 960, kHeight = 720;

void Ask(Editor& editor, int selector) {
    const auto result = editor.Send(selector);
    if (result != kResultNoError)
        throw std::runtime_error("The engine answers selector " + std::to_string(selector) +
                                 " with " + std::to_string(result.value_or(kResultFailure)));
}

bool HasActiveTiles(const QelTileStats& stats) {
    const uint8_t* tiles = stats.tilesActivePtr;
    return tiles && std::count(tiles, tiles + size_t(stats.tilesX) * stats.tilesY, 1);
}

volatile std::sig_atomic_t isInterrupted = 0;

// The engine asks between tiles, and stops when the answer is 0.
uint8_t ShowProgress(uint32_t tilesDone, uint32_t tilesTotal) {
    std::fprintf(stderr, "\r%3.0f %% ", 100.0 * tilesDone / tilesTotal);
    return !isInterrupted;
}

} // namespace

int main(int count, char** arguments) try {
    if (count != 3) {
        std::fputs("quillmere-render MODEL.obj PICTURE.png\n", stderr);
        return 2;
    }
    constexpr int kMostPasses = 32;

    const EngineLibrary library;
    ModelLayer layer(arguments[1]);
    Editor editor(library, kWidth, kHeight);
    RenderRecord& record = editor.Record();
    layer.FillRecord(&record);
    record.progressFunction = ShowProgress;

    Ask(editor, kSelectorStampVersion);
    Ask(editor, kSelectorPrepareRenderer);
    std::signal(SIGINT, [](int) { isInterrupted = 1; });
    int& pass = record.renderState.progressivePass;
    do {
        Ask(editor, kSelectorRender);
    } while (++pass < kMostPasses && !isInterrupted &&
             HasActiveTiles(record.renderState.zuzTileStats));
    std::fprintf(stderr, "\r%d passes%s\n", pass, isInterrupted ? ", interrupted" : "");

    if (!editor.SavePicture(arguments[2]))
        throw std::runtime_error(std::string("Could not write ") + arguments[2]);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
