// The program that renders a model, started as a person would start it.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "host/ImageFile.h"

namespace {

constexpr int kWidth = 160, kHeight = 120;

class RenderProgram : public testing::Test {
protected:
    ~RenderProgram() override { std::filesystem::remove(fPicture); }

    Image Render(const std::string& option) const {
        const std::string command = QUILLMERE_RENDER " " + option + " " QUILLMERE_SAMPLE_MODEL " " +
                                    fPicture.string() + " " + std::to_string(kWidth) + " " +
                                    std::to_string(kHeight) + " 2>/dev/null";
        EXPECT_EQ(std::system(command.c_str()), 0) << command;
        return LoadImageFile(fPicture).value_or(Image{});
    }

    const std::filesystem::path fPicture =
        std::filesystem::temp_directory_path() / ("render" + std::to_string(getpid()) + ".png");
};

// The parts of the sample model, and what colour a person sees there.
struct Spot {
    const char* name;
    int x, y;
    int strongest; // channel
};
constexpr Spot kSpots[] = {{"red apple", 87, 72, 0},
                           {"green apple", 119, 73, 1},
                           {"yellow apple", 100, 78, 0},
                           {"blue of the vase", 62, 68, 2}};

TEST_F(RenderProgram, ShowsTheSampleModelInEachWay) {
    for (const char* way : {"", "--gl", "--cartoon"}) {
        const Image image = Render(way);
        ASSERT_EQ(image.width, kWidth) << way;
        for (const Spot& spot : kSpots) {
            const auto& pixel = image.pixels[size_t(spot.y * kWidth + spot.x)];
            const auto strongest = std::max_element(pixel.begin(), pixel.begin() + 3);
            EXPECT_EQ(strongest - pixel.begin(), spot.strongest) << spot.name << " " << way;
            EXPECT_EQ(pixel[3], 255) << spot.name << " " << way;
        }
        EXPECT_EQ(image.pixels[0][3], 0) << "above the model, " << way;
    }
}

} // namespace
