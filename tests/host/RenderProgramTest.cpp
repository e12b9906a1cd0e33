// The program that renders a model, started as a person would start it.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "host/images/ImageFile.h"

namespace {

constexpr int kWidth = 160, kHeight = 120;

// Its pictures lie in a folder that goes with the test.
class RenderProgram : public testing::Test {
protected:
    // The process id in the folder's name keeps test processes that run at the same time apart.
    RenderProgram() { std::filesystem::create_directory(fFolder); }
    ~RenderProgram() override { std::filesystem::remove_all(fFolder); }

    // The words of the command are joined by spaces, so an empty option does no harm and the size
    // may hold two numbers. What the program prints is thrown away; a failure shows the command
    // instead, ready to be repeated by hand.
    void Run(const std::string& option, const std::string& name, const std::string& size,
             const std::string& model = QUILLMERE_SAMPLE_MODEL) const {
        const std::string command = QUILLMERE_PROGRAMS "/quillmere-render " + option + " " + model +
                                    " " + (fFolder / name).string() + " " + size +
                                    " >/dev/null 2>/dev/null";
        EXPECT_EQ(std::system(command.c_str()), 0) << command;
    }

    // Each call writes to the same file, so the picture is loaded at once and returned by value.
    // It is empty if it can't be loaded.
    Image Render(const std::string& option,
                 const std::string& model = QUILLMERE_SAMPLE_MODEL) const {
        Run(option, "picture.png", std::to_string(kWidth) + " " + std::to_string(kHeight), model);
        return LoadImageFile(fFolder / "picture.png").value_or(Image{});
    }

    const std::filesystem::path fFolder =
        std::filesystem::temp_directory_path() / ("render" + std::to_string(getpid()));
};

// Of what is to be seen over black, in steps of a byte. Edges don't count, but for what lies
// between them.
double Difference(const Image& a, const Image& b) {
    // A picture of 160 by 120 is reduced to fields of 10 by 10 pixels, one of 64 by 48 to fields
    // of 4 by 4. Both end at the same size, which the loop below needs.
    constexpr int kColumns = 16, kRows = 12;
    const auto shrink = [](Image image) {
        // Laying the colour over black makes the hidden colour of transparent pixels irrelevant: a
        // channel of 200 with an alpha of 51 becomes 40. Alpha itself stays as it is and is
        // compared as the fourth channel.
        for (auto& pixel : image.pixels)
            for (int channel = 0; channel < 3; channel++)
                pixel[channel] = uint8_t(pixel[channel] * pixel[3] / 255);
        return image.Resized(kColumns, kRows);
    };
    const Image small[] = {shrink(a), shrink(b)};
    double sum = 0;
    for (int i = 0; i < kColumns * kRows; i++)
        for (int channel = 0; channel < 4; channel++)
            sum += std::abs(small[0].pixels[i][channel] - small[1].pixels[i][channel]);
    return sum / (4 * kColumns * kRows);
}

// The parts of the sample model, and what colour a person sees there.
struct Spot {
    const char* name;
    // In pixels of a picture of kWidth by kHeight; another size or camera moves the spots.
    int x, y;
    int strongest; // channel
};
// Yellow is made of red and green, and here red is expected to be the stronger of the two.
constexpr Spot kSpots[] = {{"red apple", 87, 72, 0},
                           {"green apple", 119, 73, 1},
                           {"yellow apple", 100, 78, 0},
                           {"blue of the vase", 62, 68, 2}};

TEST_F(RenderProgram, ShowsTheSampleModelInEachWay) {
    for (const char* way : {"", "--shaded", "--cartoon"}) {
        const Image image = Render(way);
        // Has to stop the test, since the spots below are indexed without a check of their own.
        ASSERT_EQ(image.width, kWidth) << way;
        for (const Spot& spot : kSpots) {
            const auto& pixel = image.pixels[size_t(spot.y * kWidth + spot.x)];
            // Alpha is left out of the search, or it would win wherever the model is opaque.
            const auto strongest = std::max_element(pixel.begin(), pixel.begin() + 3);
            EXPECT_EQ(strongest - pixel.begin(), spot.strongest) << spot.name << " " << way;
            EXPECT_EQ(pixel[3], 255) << spot.name << " " << way;
        }
        EXPECT_EQ(image.pixels[0][3], 0) << "above the model, " << way;
    }
}

TEST_F(RenderProgram, DrawsEveryLookAndTracesItAlike) {
    // The name serves as the beginning of many file names here. The folder starts empty, so the
    // loop finds nothing but the gallery's pictures.
    Run("--gallery", "look", "64 48");
    int looks = 0, pairs = 0;
    for (const auto& entry : std::filesystem::directory_iterator(fFolder)) {
        const Image image = LoadImageFile(entry.path()).value_or(Image{});
        const std::string name = entry.path().stem();
        ASSERT_EQ(image.width, 64) << name;
        const auto isSeen = [](const auto& pixel) { return pixel[3] > 20; };
        EXPECT_GT(std::ranges::count_if(image.pixels, isSeen), 50) << name;
        looks++;
        if (!name.ends_with("-traced")) continue;
        // Cuts off the seven characters of "-traced": look-sky-traced is compared with
        // look-sky.png.
        const std::string drawn = name.substr(0, name.size() - 7) + ".png";
        // OpenGL lets the sky shine below things, too.
        const double most = name == "look-sky-traced" ? 8 : 4;
        EXPECT_LT(Difference(image, LoadImageFile(fFolder / drawn).value_or(Image{})), most)
            << name;
        pairs++;
    }
    // Lower bounds, so that a gallery that shrinks or loses its traced pictures is noticed.
    EXPECT_GT(looks, 40);
    EXPECT_GT(pairs, 10);
}

// A model has no unit: the same still life may be a grain of dust.
TEST_F(RenderProgram, ShowsTinyModels) {
    const std::filesystem::path sample = QUILLMERE_SAMPLE_MODEL;
    std::filesystem::copy(sample.parent_path(), fFolder);
    const std::filesystem::path tiny = fFolder / "tiny.obj";
    std::ifstream from(sample);
    std::ofstream to(tiny);
    for (std::string line; std::getline(from, line);) {
        double x, y, z;
        int end = 0; // colours may follow
        // %n stores how many characters were read and doesn't count towards the 3. For "v 1 2 3
        // 0.5 0.5 0.5" end becomes 7, and the colours are copied unchanged. Other lines, such as
        // normals, leave end at 0 and are copied whole.
        if (std::sscanf(line.c_str(), "v %lf %lf %lf%n", &x, &y, &z, &end) == 3)
            to << "v " << x * 1e-6 << ' ' << y * 1e-6 << ' ' << z * 1e-6;
        to << line.substr(size_t(end)) << '\n';
    }
    // Writes out what is still buffered before another process reads the file.
    to.close();
    for (const char* way : {"", "--shaded"})
        EXPECT_LT(Difference(Render(way, tiny), Render(way)), 1) << way;
}

// The vase stands before nothing.
TEST_F(RenderProgram, GivesInteractivePicturesSmoothEdges) {
    const Image image = Render("--shaded");
    int soft = 0;
    for (int y = 25; y < 75; ++y) {
        // Walks from the left to the first pixel that isn't fully transparent. It counts as soft
        // if it is partly covered; a row with nothing in it doesn't count. More than half of the
        // 50 rows must be soft.
        const auto* row = &image.pixels[size_t(y * kWidth)];
        const auto* edge = std::find_if(row, row + kWidth, [](const auto& p) { return p[3] > 0; });
        soft += edge != row + kWidth && (*edge)[3] < 255;
    }
    EXPECT_GT(soft, 25);
}

} // namespace
