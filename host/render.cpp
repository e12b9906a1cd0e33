// Renders a model the way the editor does: the record is filled in once, and the engine is asked
// for the picture. Ray traced it comes in passes, each finer than the last; by OpenGL, as a person
// sees it while they work, at once.
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <csignal>
#include <cstdio>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "host/Arguments.h"
#include "host/Looks.h"
#include "host/editor/Editor.h"
#include "host/editor/SmoothPicture.h"
#include "host/models/ModelLayer.h"
#include "host/models/PrintedModel.h"
#include "host/models/ScannedModel.h"
#include "records/QelPluginSelector.h"

namespace {

volatile std::sig_atomic_t isInterrupted = 0;
const bool isTerminal = isatty(STDERR_FILENO); // a log has no use for progress

// The engine asks between tiles, and stops when the answer is 0.
uint8_t IsWanted(uint32_t, uint32_t) { return !isInterrupted; }

// On one line, for all passes of a picture.
void ShowProgress(double percent) {
    if (isTerminal) std::fprintf(stderr, "\r%3.0f %% ", percent);
}

bool HasActiveTiles(const QelTileStats& stats) {
    const uint8_t* tiles = stats.tilesActivePtr;
    return tiles && std::count(tiles, tiles + size_t(stats.tilesX) * stats.tilesY, 1);
}

// Until all tiles are done: before that there is grain in the picture.
void RenderPasses(Editor& editor, int most) {
    QelRenderState& state = editor.Record().renderState;
    int& pass = state.progressivePass;
    ShowProgress(0);
    do {
        editor.Ask(kSelectorRender);
        ShowProgress(std::max<double>(state.zuzTileStats.progress[0], 100.0 * (pass + 1) / most));
    } while (++pass < most && !isInterrupted && HasActiveTiles(state.zuzTileStats));
    if (isInterrupted)
        std::fprintf(stderr, "\rInterrupted after %d passes\n", pass);
    else if (isTerminal)
        std::fputs("\r100 %\r      \r", stderr);
}

// A model in the editor, and what the editor has made of it.
class ModelView {
public:
    ModelView(const EngineLibrary& library, const std::string& model, int width, int height)
        : fLayer(model), fEditor(library, width, height) {
        fLayer.FillRecord(&fEditor.Record());
        fEditor.Ask(kSelectorStampVersion);
        fEditor.Ask(kSelectorPrepareRenderer);
    }

    void Save(const Look& look, bool traced, const std::string& path, int mostPasses = INT_MAX) {
        RenderRecord& record = fEditor.Record();
        fLayer.FillRecord(&record, !traced);
        record.progressFunction = IsWanted;
        if (look.scene == LookScene::kScan) {
            if (!fScan) fScan.emplace(fLayer.Scene(), fLayer.Colors());
            fScan->ShowIn(&record);
        } else if (look.scene == LookScene::kPrint) {
            if (!fPrint) fPrint.emplace(fLayer.Scene(), fLayer.Colors());
            fPrint->ShowIn(&record);
        }
        look.switchOn(record);

        fEditor.Ask(kSelectorPrepareScene);
        traced ? RenderPasses(fEditor, mostPasses) : DrawSmoothPicture(fEditor);
        fEditor.SavePicture(path);
    }

private:
    std::optional<PrintedModel> fPrint;
    std::optional<ScannedModel> fScan;
    ModelLayer fLayer;
    Editor fEditor; // with the engine, which looks at the others
};

// One picture for each look, and the ray tracer's beside it where both draw it. Somebody waits for
// all of them, and the last passes change little.
void SaveGallery(ModelView& view, const std::string& name) {
    constexpr int kMostPasses = 48;
    for (const Look& look : Looks())
        for (const bool traced : {false, true}) {
            if (look.maker == (traced ? LookMaker::kOpenGL : LookMaker::kRayTracer)) continue;
            if (isInterrupted) return;
            const bool isSecond = traced && look.maker == LookMaker::kBoth;
            const std::string path = name + "-" + look.name + (isSecond ? "-traced.png" : ".png");
            view.Save(look, traced, path, kMostPasses);
            std::printf("%-40s %s\n", path.c_str(), isSecond ? look.traced : look.shows);
            std::fflush(stdout);
        }
}

constexpr char kUsage[] =
    "quillmere-render [--LOOK [--traced]] MODEL.obj PICTURE.png [WIDTH HEIGHT]\n"
    "  Ray traced, or with a look as a person sees it while they work.\n"
    "quillmere-render --gallery MODEL.obj NAME [WIDTH HEIGHT]\n"
    "  All looks: NAME-shaded.png and so on.\n"
    "Looks:\n";

int ShowUsage() {
    std::fputs(kUsage, stdout);
    for (const Look& look : Looks())
        std::printf("  --%-16s %s\n", look.name, look.shows);
    return 2;
}

} // namespace

int main(int count, char** arguments) try {
    std::vector<std::string> words(arguments + 1, arguments + count);
    const auto takeOption = [&] {
        if (words.empty() || !words[0].starts_with("--")) return std::string();
        const std::string option = words[0].substr(2);
        words.erase(words.begin());
        return option;
    };
    const std::string what = takeOption(), how = takeOption();
    if (what == "help") return ShowUsage(), 0;
    const bool isGallery = what == "gallery";
    const Look* const look = FindLook(what.empty() || isGallery ? "shaded" : what);
    if (!look) throw std::runtime_error("There is no look '" + what + "'; --help lists them");
    if (how != "traced" && !how.empty())
        throw std::runtime_error("There is no option '--" + how + "'");
    if (words.size() != 2 && words.size() != 4) return ShowUsage();
    const bool isTraced = what.empty() || how == "traced" || look->maker == LookMaker::kRayTracer;
    const int width = words.size() == 4 ? ReadPictureSide(words[2]) : 960;
    const int height = words.size() == 4 ? ReadPictureSide(words[3]) : 720;
    PreparePictureFile(isGallery ? words[1] + ".png" : words[1]);

    std::signal(SIGINT, [](int) { isInterrupted = 1; });
    const EngineLibrary library;
    ModelView view(library, words[0], width, height);
    if (isGallery)
        SaveGallery(view, words[1]);
    else
        view.Save(*look, isTraced, words[1]);
    return 0;
} catch (...) {
    return ReportError();
}
