// Shows a model the way a person sees it while working on it, with all the controls. A second
// picture shows which control covers which pixels.
#include <cstdio>

#include "host/Arguments.h"
#include "host/controls/ControlsPicture.h"

namespace {

constexpr int kWidth = 960, kHeight = 720;

int ShowUsage() {
    std::fputs(
        "quillmere-controls SUBJECT MODEL.obj PICTURE.png KEYS.png [X Y]\n"
        "X and Y put the pointer somewhere. Subjects:",
        stdout);
    for (const std::string& subject : ControlsPicture::Subjects())
        std::printf(" %s", subject.c_str());
    std::fputc('\n', stdout);
    return 2;
}

} // namespace

int main(int count, char** arguments) try {
    if (count == 2 && arguments[1] == std::string("--help")) return ShowUsage(), 0;
    if (count != 5 && count != 7) return ShowUsage();
    for (const int picture : {3, 4})
        PreparePictureFile(arguments[picture]);
    const EngineLibrary library;
    ControlsPicture controls(library, arguments[2], kWidth, kHeight);
    controls.WorkOn(arguments[1]);
    if (count == 7)
        controls.Hover(ReadNumber(arguments[5], "column", 0, kWidth - 1),
                       ReadNumber(arguments[6], "row", 0, kHeight - 1));
    controls.Save(arguments[3]);
    controls.SaveKeys(arguments[4]);
    return 0;
} catch (...) {
    return ReportError();
}
