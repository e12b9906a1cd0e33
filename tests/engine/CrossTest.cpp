#include "engine/pixels/QelCross.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "records/QelDrawBuffer.h"

namespace {

constexpr uint32_t kRed = 0xFFFF0000;
constexpr uint32_t kUntouched = 0x12345678;

// A tile somewhere in a bigger image, its rows longer than the tile is wide.
struct Tile {
    Tile(int rows, int columns, int rowPixels) : rowPixels(rowPixels), pixels(rows * rowPixels) {
        std::fill(pixels.begin(), pixels.end(), kUntouched);
        buffer.pixels = reinterpret_cast<uint8_t*>(pixels.data());
        buffer.rowBytes = rowPixels * 4;
        buffer.sceneSize = {1000, 1070};
        buffer.tileRect = {500, 70, 500 + rows, 70 + columns};
    }
    uint32_t At(int row, int column) const { return pixels[row * rowPixels + column]; }

    int rowPixels;
    std::vector<uint32_t> pixels;
    QelDrawBuffer buffer{};
};

TEST(Cross, StartsInTheLeftCornersAndStaysInTheTile) {
    Tile tile(100, 60, 64);
    QelDrawCross(tile.buffer, kRed);
    EXPECT_EQ(tile.At(0, 0), kRed);
    EXPECT_EQ(tile.At(99, 0), kRed);
    EXPECT_EQ(tile.At(19, 0), kRed);
    EXPECT_EQ(tile.At(20, 0), 0u);
    EXPECT_EQ(tile.At(50, 0), 0u);
    EXPECT_EQ(tile.At(0, 59), 0u);
    EXPECT_EQ(tile.At(50, 49), kRed);
    EXPECT_EQ(tile.At(50, 60), kUntouched);
}

TEST(Cross, IsDrawnInFloatsWhereTheHostWantsThem) {
    Tile tile(40, 10, 40);
    tile.buffer.bitsPerPixel = 32;
    QelDrawCross(tile.buffer, kRed);
    const auto* floats = reinterpret_cast<const float*>(tile.pixels.data());
    EXPECT_EQ(std::vector<float>(floats, floats + 4), (std::vector<float>{0, 0, 1, 1}));
}

TEST(Cross, KeepsToTheBufferWhateverTheTileClaims) {
    Tile tooWide(30, 1000, 8);
    QelDrawCross(tooWide.buffer, kRed);
    EXPECT_EQ(tooWide.At(29, 7), kRed);

    Tile tooHigh(30, 8, 8); // the image ends within it
    tooHigh.buffer.sceneSize = {510, 74};
    QelDrawCross(tooHigh.buffer, kRed);
    EXPECT_EQ(tooHigh.At(9, 3), kRed);
    EXPECT_EQ(tooHigh.At(9, 4), kUntouched);
    EXPECT_EQ(tooHigh.At(10, 0), kUntouched);

    Tile empty(3, 3, 3);
    empty.buffer.tileRect.bottom = empty.buffer.tileRect.top - 1;
    QelDrawCross(empty.buffer, kRed);
    EXPECT_EQ(empty.At(0, 0), kUntouched);
    empty.buffer.pixels = nullptr;
    QelDrawCross(empty.buffer, kRed);
}

} // namespace
