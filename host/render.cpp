// Renders a model the way the editor does: the record is filled in once, and the engine is asked
// for pass after pass until the picture is finished. With --gl it is the picture that a person
// works with, drawn by OpenGL in one pass; with --cartoon or --sketch it is a drawn one.
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <vector>

#include "host/Editor.h"
#include "host/ModelLayer.h"
#include "records/QelPluginSelector.h"

namespace {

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

void RenderPasses(Editor& editor) {
    constexpr int kMostPasses = 32;
    std::signal(SIGINT, [](int) { isInterrupted = 1; });
    QelRenderState& state = editor.Record().renderState;
    int& pass = state.progressivePass;
    do {
        Ask(editor, kSelectorRender);
    } while (++pass < kMostPasses && !isInterrupted && HasActiveTiles(state.zuzTileStats));
    std::fprintf(stderr, "\r%d passes%s\n", pass, isInterrupted ? ", interrupted" : "");
}

// What a person can ask for in place of the ray-traced picture.
struct InteractiveStyle {
    const char* option;
    QelRenderStyle faces;
    bool lines;
};
constexpr InteractiveStyle kStyles[] = {{"--gl", k3DStyleSmooth, false},
                                        {"--cartoon", k3DStyleCartoon, true},
                                        {"--sketch", k3DStyleSketched, true}};

const InteractiveStyle* FindStyle(const std::string& option) {
    const auto style = std::find_if(std::begin(kStyles), std::end(kStyles),
                                    [&](const auto& s) { return option == s.option; });
    return style == std::end(kStyles) ? nullptr : style;
}

} // namespace

int main(int count, char** arguments) try {
    const InteractiveStyle* const style = count > 1 ? FindStyle(arguments[1]) : nullptr;
    const std::vector<std::string> words(arguments + (style ? 2 : 1), arguments + count);
    if (words.size() != 2 && words.size() != 4) {
        std::fputs(
            "quillmere-render [--gl | --cartoon | --sketch] MODEL.obj PICTURE.png "
            "[WIDTH HEIGHT]\n",
            stderr);
        return 2;
    }
    const std::string &model = words[0], &picture = words[1];
    const int width = words.size() == 4 ? std::stoi(words[2]) : 960;
    const int height = words.size() == 4 ? std::stoi(words[3]) : 720;

    const EngineLibrary library;
    ModelLayer layer(model);
    Editor editor(library, width, height);
    layer.FillRecord(&editor.Record(), style != nullptr);
    if (style) {
        QelRenderSettings& settings = editor.Record().renderState.currentRenderSettings;
        settings.face_style = style->faces;
        settings.render_edges = style->lines;
        settings.lineWidth = 2;
    }
    editor.Record().progressFunction = ShowProgress;

    Ask(editor, kSelectorStampVersion);
    Ask(editor, kSelectorPrepareRenderer);
    if (style)
        Ask(editor, kSelectorRender);
    else
        RenderPasses(editor);

    if (!editor.SavePicture(picture)) throw std::runtime_error("Could not write " + picture);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
