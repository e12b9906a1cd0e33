// Renders the sample scenes, or a model from a file, to pictures.
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <string>

#include "host/Arguments.h"
#include "host/images/PngFile.h"
#include "host/samples/SampleScenes.h"

namespace {

// Takes one picture per scene and prints how long it took. Without arguments it goes through the
// sample scenes, each with its own number of passes; otherwise each argument is a model file.
// Every picture gets a new Studio, so nothing placed for one shows up in the next.
constexpr int kWidth = 960, kHeight = 640;

void TakePicture(Studio* studio, int passes, const std::string& name) {
    const auto start = std::chrono::steady_clock::now();
    const std::vector<float> pixels = studio->Photograph(kWidth, kHeight, passes);
    const std::string path = "out/" + name + ".png";
    WritePng(path, kWidth, kHeight, 4, pixels.data());
    // Includes the writing of the PNG.
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::printf("%-24s %5.1f s\n", path.c_str(), time.count());
}

} // namespace

int main(int count, char** arguments) try {
    std::filesystem::create_directories("out");
    if (count == 1) {
        for (const SampleScene& scene : SampleScenes()) {
            Studio studio;
            scene.build(&studio);
            TakePicture(&studio, scene.passes, scene.name);
        }
    }
    for (int i = 1; i < count; i++) {
        constexpr int kPasses = 64;
        Studio studio;
        BuildModelScene(arguments[i], &studio);
        // "models/cat.obj" becomes "out/cat.png"; models with the same stem share one path.
        TakePicture(&studio, kPasses, std::filesystem::path(arguments[i]).stem().string());
    }
    return 0;
} catch (...) {
    return ReportError();
}
