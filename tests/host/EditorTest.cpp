#include "host/editor/Editor.h"

#include <gtest/gtest.h>
#include <png.h>
#include <unistd.h>

#include <filesystem>

namespace {

// The engine may answer with other rows and another order of channels than it was given.
TEST(Editor, SavesThePictureAsTheBufferDescribesIt) {
    const EngineLibrary library;
    Editor editor(library, 4, 4);
    QelDrawBuffer& buffer = editor.Record().drawBuffer;
    buffer.tileRect = {1, 1, 3, 2};
    buffer.rowBytes = 8;
    const uint16_t alphaFirst[] = {1, 2, 3, 0};
    std::copy_n(alphaFirst, 4, buffer.channelPositions);
    const uint8_t pixels[] = {255, 10, 20, 30, 0, 0, 0, 0, 255, 40, 50, 60};
    std::copy_n(pixels, sizeof pixels, buffer.pixels);

    const std::string path =
        std::filesystem::temp_directory_path() / ("editor" + std::to_string(getpid()) + ".png");
    editor.SavePicture(path);
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_file(&image, path.c_str()));
    ASSERT_EQ(image.width, 1u);
    ASSERT_EQ(image.height, 2u);
    image.format = PNG_FORMAT_RGBA;
    uint8_t saved[8];
    ASSERT_TRUE(png_image_finish_read(&image, nullptr, saved, 4, nullptr));
    EXPECT_TRUE(std::ranges::equal(saved, std::initializer_list{10, 20, 30, 255, 40, 50, 60, 255}));
    std::filesystem::remove(path);
}

} // namespace
