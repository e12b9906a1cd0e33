// Loads the engine and sends it the selectors of the command line, one after the other, with a
// model to work on; or prepares a model and tells what it consists of.
#include <algorithm>
#include <cstdio>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "host/Arguments.h"
#include "host/editor/Editor.h"
#include "host/models/BentModel.h"
#include "host/models/ModelLayer.h"
#include "host/models/ModelReport.h"
#include "host/models/ObjModel.h"
#include "records/QelPluginSelector.h"

namespace {

constexpr char kUsage[] =
    "quillmere-host [--size WIDTHxHEIGHT] [--png FILE] [MODEL.obj] SELECTOR...\n"
    "  Without a model it is the sample. --png writes the image after the last selector.\n"
    "  123 comes first, 101 renders, 102 ends. 0 shows the about box.\n"
    "quillmere-host [--atlas FILE] [--bent FILE] MODEL.obj\n"
    "  Prepares the model and prints what it consists of.\n"
    "  --atlas lays it flat in texture space, --bent bends it with bones, each as a picture.\n";

struct Options {
    int width = 640;
    int height = 480;
    std::string picture;
    std::string atlas;
    std::string bent;
    std::string model;
    std::vector<int16_t> selectors;
};

// "640x480" splits at the first x into 640 and 480. Each side is checked on its own, so an empty
// or odd one is left to ReadPictureSide.
void ReadSize(const std::string& text, Options* options) {
    const size_t cross = text.find('x');
    if (cross == std::string::npos)
        throw std::runtime_error("'" + text + "' is no size: write it as 640x480");
    options->width = ReadPictureSide(text.substr(0, cross));
    options->height = ReadPictureSide(text.substr(cross + 1));
}

int16_t ReadSelector(const std::string& text) {
    // The limits are those of int16_t, so the cast loses nothing from a number within them.
    return int16_t(ReadNumber(text, "selector", INT16_MIN, INT16_MAX));
}

// Takes the words by value because it uses them up from the front: options first, then a model,
// then selectors. The order is fixed, so an option after the model is read as a selector.
Options ReadOptions(std::vector<std::string> words) {
    Options options;
    while (!words.empty() && words[0].starts_with("--")) {
        const std::string name = words[0];
        if (words.size() < 2) throw std::runtime_error(name + " needs a value");
        // The assignment inside each call stores the path and passes it on at once, so a picture
        // file is dealt with before any model is loaded.
        if (name == "--size")
            ReadSize(words[1], &options);
        else if (name == "--png")
            PreparePictureFile(options.picture = words[1]);
        else if (name == "--atlas")
            PreparePictureFile(options.atlas = words[1]);
        else if (name == "--bent")
            PreparePictureFile(options.bent = words[1]);
        else
            throw std::runtime_error("There is no option '" + name + "'");
        words.erase(words.begin(), words.begin() + 2);
    }
    // Only the first word after the options can be the model. A second .obj would go to
    // ReadSelector.
    if (!words.empty() && words[0].ends_with(".obj")) {
        options.model = words[0];
        words.erase(words.begin());
    }
    std::ranges::transform(words, std::back_inserter(options.selectors), ReadSelector);
    if (options.model.empty() && options.selectors.empty())
        throw std::runtime_error("There is neither a model nor a selector");
    return options;
}

void ReportModel(const Options& options) {
    const ScenePtr scene = LoadObjModel(options.model);
    // The flag tells the preparation whether a layout picture is wanted. The report and the
    // pictures come afterwards and show the prepared scene.
    PrepareModel(scene.get(), !options.atlas.empty());
    PrintModelReport(scene.get());
    if (!options.atlas.empty()) SaveTextureLayout(*scene, options.atlas);
    if (!options.bent.empty()) SaveBentModel(scene.get(), options.bent);
}

void SendSelectors(const Options& options) {
    std::optional<ModelLayer> layer; // outlives the engine, which looks at it
    // Locals are destroyed in reverse order: the editor goes first, then the library it was made
    // from, and the layer last.
    const EngineLibrary library;
    Editor editor(library, options.width, options.height);
    // The layer is loaded only when a render selector is among the words; other selectors get the
    // record without a model.
    if (std::ranges::count(options.selectors, kSelectorRender)) {
        layer.emplace(options.model.empty() ? QUILLMERE_SAMPLE_MODEL : options.model);
        layer->FillRecord(&editor.Record(), true);
    }
    for (const int16_t selector : options.selectors) {
        // Tests whether there is an answer at all, not its value, so a result of 0 is still
        // printed as a result.
        if (const auto result = editor.Send(selector))
            std::printf("selector %d: result %d\n", selector, *result);
        else
            std::printf("selector %d: no answer%s\n", selector,
                        selector ? "; 123 comes first" : "");
    }
    // Comes after the loop, so the picture shows what the whole sequence left.
    if (!options.picture.empty()) editor.SavePicture(options.picture);
}

} // namespace

int main(int count, char** arguments) try {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    // Both cases print the usage, but only --help counts as success; a call without words returns
    // 2.
    if (words.empty() || words[0] == "--help") {
        std::fputs(kUsage, stdout);
        return words.empty() ? 2 : 0;
    }
    const Options options = ReadOptions(words);
    // A single selector is enough to start the engine; without one the model is only prepared and
    // reported. ReadOptions has made sure that there is a model in that case.
    options.selectors.empty() ? ReportModel(options) : SendSelectors(options);
    return 0;
} catch (...) {
    // Errors thrown anywhere above, also while reading the options, end up here and give the exit
    // code.
    return ReportError();
}
