// Shows a model the way a person sees it while working on it, with all the controls. A second
// picture shows which control lies where.
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "host/controls/ControlsPicture.h"

namespace {

constexpr int kWidth = 960, kHeight = 720;

int ShowUsage() {
    std::fputs(
        "quillmere-controls SUBJECT MODEL.obj PICTURE.png KEYS.png [X Y]\n"
        "X and Y put the pointer somewhere. Subjects:",
        stderr);
    for (const std::string& subject : ControlsPicture::Subjects())
        std::fprintf(stderr, " %s", subject.c_str());
    std::fputs("\n", stderr);
    return 2;
}

} // namespace

int main(int count, char** arguments) try {
    if (count != 5 && count != 7) return ShowUsage();
    const EngineLibrary library;
    ControlsPicture controls(library, arguments[2], kWidth, kHeight);
    controls.WorkOn(arguments[1]);
    if (count == 7) controls.Hover(std::atoi(arguments[5]), std::atoi(arguments[6]));
    if (!controls.Save(arguments[3]) || !controls.SaveKeys(arguments[4]))
        throw std::runtime_error("The pictures couldn't be written");
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
