// The programs that the README names, started as a person would start them.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "host/images/ImageFile.h"

namespace {

// In a folder of its own, with a model in it.
class Programs : public testing::Test {
protected:
    // The fixture copies the files that lie beside the sample model too, so whatever the model
    // names by a relative path is still found. The target folder mustn't exist yet: copying
    // creates it. The model gets the fixed name model.obj, which the commands below rely on.
    Programs() {
        const std::filesystem::path sample = QUILLMERE_SAMPLE_MODEL;
        std::filesystem::copy(sample.parent_path(), fFolder);
        std::filesystem::rename(fFolder / sample.filename(), fFolder / "model.obj");
    }
    // Takes the pictures and answer.txt with it, so nothing of one test is left for the next.
    ~Programs() override { std::filesystem::remove_all(fFolder); }

    struct Answer {
        int result;
        std::string text; // both outputs
    };
    // Runs one command line through the shell, inside the test's folder, so that relative file
    // names in it are read and written there. If changing the folder fails, the program isn't
    // started and the shell's own failure becomes the result.
    Answer Run(const std::string& command) const {
        const std::string answer = fFolder / "answer.txt";
        const int status = std::system(("cd " + fFolder.string() + " && " QUILLMERE_PROGRAMS "/" +
                                        command + " >" + answer + " 2>&1")
                                           .c_str());
        std::stringstream text;
        text << std::ifstream(answer).rdbuf();
        return {WEXITSTATUS(status), text.str()};
    }

    // A picture that is missing or can't be read comes back empty, so callers must check for
    // pixels before they index.
    Image Picture(const std::string& name) const {
        return LoadImageFile(fFolder / name).value_or(Image{});
    }

    const std::filesystem::path fFolder =
        std::filesystem::temp_directory_path() / ("programs" + std::to_string(getpid()));
};

// True if some pixel differs from the first. An empty image gives false without its first pixel
// being touched, because there is nothing to iterate over.
bool ShowsSomething(const Image& image) {
    return std::ranges::any_of(image.pixels, [&](const auto& p) { return p != image.pixels[0]; });
}

TEST_F(Programs, DoWhatTheReadmeSays) {
    std::ifstream readme(QUILLMERE_README);
    const std::string folder = "    build/release/";
    int programs = 0;
    for (std::string line; std::getline(readme, line);) {
        if (!line.starts_with(folder)) continue;
        const std::string command = line.substr(folder.size());
        const Answer answer = Run(command);
        EXPECT_EQ(answer.result, 0) << command << "\n" << answer.text;
        std::istringstream words(command);
        // Pictures are looked up after the program has ended, by the same relative names that the
        // command used.
        for (std::string word; words >> word;)
            EXPECT_TRUE(!word.ends_with(".png") || ShowsSomething(Picture(word))) << command;
        programs++;
    }
    // Without a least number, a README with another indentation or folder would let the loop pass
    // without having run anything.
    EXPECT_GE(programs, 6);
}

TEST_F(Programs, TakeTheFirstStepsWithABox) {
    const Answer answer = Run("quillmere-box");
    EXPECT_EQ(answer.text, "Side 5 lies in the middle\n");
    constexpr int kColumns = 24, kRows = 18;
    const auto inSquares = [&](const char* name) {
        const Image image = Picture(name);
        // Empty images skip the resizing and are caught by the assertion below.
        return image.pixels.empty() ? image : image.Resized(kColumns, kRows);
    };
    const Image first = inSquares("out/box.png"), turned = inSquares("out/box-turned.png"),
                final = inSquares("out/box-final.png");
    ASSERT_FALSE(first.pixels.empty() || turned.pixels.empty() || final.pixels.empty());
    // Mean distance per channel, in steps of a byte: if one of four channels is off by 20
    // everywhere, the result is 5. Both images must have the size made above.
    const auto difference = [](const Image& a, const Image& b) {
        int sum = 0;
        for (size_t i = 0; i < a.pixels.size(); i++)
            for (int channel = 0; channel < 4; channel++)
                sum += std::abs(a.pixels[i][channel] - b.pixels[i][channel]);
        return double(sum) / (4 * kColumns * kRows);
    };
    EXPECT_GT(difference(first, turned), 5);
    EXPECT_LT(difference(turned, final), 3);
}

TEST_F(Programs, SayInOneSentenceWhatIsWrong) {
    const struct {
        const char *command, *named;
    } mistakes[] = {
        {"quillmere-render --shaded none.obj a.png", "none.obj"},
        {"quillmere-render --shaded waves.png a.png", "waves.png"},
        {"quillmere-render --shaded model.obj a.jpg", "a.jpg"},
        {"quillmere-render --shaded model.obj a.png 640 many", "many"},
        {"quillmere-render --spoon model.obj a.png", "spoon"},
        {"quillmere-host --size 0x480 123", "'0'"},
        {"quillmere-host --png a.png 123 render", "render"},
        {"quillmere-controls spoon model.obj a.png b.png", "spoon"},
        {"quillmere-surfaces none.obj", "none.obj"},
    };
    for (const auto& [command, named] : mistakes) {
        const Answer answer = Run(command);
        EXPECT_EQ(answer.result, 1) << command;
        EXPECT_NE(answer.text.find(named), std::string::npos) << command << "\n" << answer.text;
        // Exactly one line break means one line over both outputs, so an extra warning fails as
        // well.
        EXPECT_EQ(std::ranges::count(answer.text, '\n'), 1) << command << "\n" << answer.text;
    }
}

} // namespace
