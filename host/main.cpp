// Loads the engine and sends it the selectors of the command line, one after the other; or prepares
// a model and tells what it consists of.
#include <charconv>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "host/editor/Editor.h"
#include "host/models/BentModel.h"
#include "host/models/ModelReport.h"
#include "host/models/ObjModel.h"

namespace {

constexpr char kUsage[] =
    "quillmere-host [--size WIDTHxHEIGHT] [--png FILE] SELECTOR...\n"
    "  --png writes the image after the last selector.\n"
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
    std::vector<int16_t> selectors; // when there is no model
};

bool ReadSelector(std::string_view text, int16_t* selector) {
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, *selector);
    return error == std::errc() && stop == end;
}

bool ReadOptions(int count, char** arguments, Options* options) {
    int i = 1;
    for (; i + 1 < count && arguments[i][0] == '-'; i += 2) {
        const std::string name = arguments[i];
        const char* value = arguments[i + 1];
        if (name == "--png")
            options->picture = value;
        else if (name == "--atlas")
            options->atlas = value;
        else if (name == "--bent")
            options->bent = value;
        else if (name != "--size" ||
                 std::sscanf(value, "%5dx%5d", &options->width, &options->height) != 2)
            return false;
    }
    if (i == count || options->width <= 0 || options->height <= 0) return false;
    if (std::string_view(arguments[i]).ends_with(".obj")) {
        options->model = arguments[i];
        return i + 1 == count;
    }
    for (; i < count; i++)
        if (!ReadSelector(arguments[i], &options->selectors.emplace_back())) return false;
    return true;
}

void Check(bool isWritten, const std::string& path) {
    if (!isWritten) throw std::runtime_error("Could not write " + path);
}

void ReportModel(const Options& options) {
    const ScenePtr scene = LoadObjModel(options.model);
    PrepareModel(scene.get(), !options.atlas.empty());
    PrintModelReport(scene.get());
    if (!options.atlas.empty()) Check(SaveTextureLayout(*scene, options.atlas), options.atlas);
    if (!options.bent.empty()) Check(SaveBentModel(scene.get(), options.bent), options.bent);
}

} // namespace

int main(int count, char** arguments) try {
    Options options;
    if (!ReadOptions(count, arguments, &options)) {
        std::fputs(kUsage, stderr);
        return 2;
    }
    if (!options.model.empty()) {
        ReportModel(options);
        return 0;
    }
    const EngineLibrary library;
    Editor editor(library, options.width, options.height);
    for (int16_t selector : options.selectors) {
        if (const auto result = editor.Send(selector))
            std::printf("selector %d: result %d\n", selector, *result);
        else
            std::printf("selector %d: no answer\n", selector);
    }
    if (!options.picture.empty()) Check(editor.SavePicture(options.picture), options.picture);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
