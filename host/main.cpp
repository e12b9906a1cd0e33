// Loads the engine and sends it the selectors of the command line, one after the other.
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string>

#include "host/Editor.h"

namespace {

constexpr char kUsage[] =
    "quillmere-host [--size WIDTHxHEIGHT] [--png FILE] SELECTOR...\n"
    "  --png writes the image after the last selector.\n"
    "  123 comes first, 101 renders, 102 ends. 0 shows the about box.\n";

struct Options {
    int width = 640;
    int height = 480;
    std::string picture;
    int firstSelector = 1; // among the arguments
};

bool ReadOptions(int count, char** arguments, Options* options) {
    int& i = options->firstSelector;
    for (; i + 1 < count && arguments[i][0] == '-'; i += 2) {
        const std::string name = arguments[i];
        const char* value = arguments[i + 1];
        if (name == "--png")
            options->picture = value;
        else if (name != "--size" ||
                 std::sscanf(value, "%5dx%5d", &options->width, &options->height) != 2)
            return false;
    }
    return i < count && options->width > 0 && options->height > 0;
}

} // namespace

int main(int count, char** arguments) try {
    Options options;
    if (!ReadOptions(count, arguments, &options)) {
        std::fputs(kUsage, stderr);
        return 2;
    }
    const EngineLibrary library;
    Editor editor(library, options.width, options.height);
    for (int i = options.firstSelector; i < count; i++) {
        const int selector = std::atoi(arguments[i]);
        if (const auto result = editor.Send(selector))
            std::printf("selector %d: result %d\n", selector, *result);
        else
            std::printf("selector %d: no answer\n", selector);
    }
    if (options.picture.empty() || editor.SavePicture(options.picture)) return 0;
    std::fprintf(stderr, "Could not write %s\n", options.picture.c_str());
    return 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
