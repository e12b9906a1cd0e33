/*
 * Checks how a texture tile stores, converts and samples texels, and how a cache's pools supply
 * placeholder tiles. Each test writes through set or loadTile, or takes a pool's dummy tile, then
 * reads back with getNearest and getBilinear. Writes count from the grid's corner but reads start
 * one texel in, so texel (1, 1) is read at coordinate (0, 0).
 */
#include <gtest/gtest.h>

#include <memory>

#include "../CountingAllocator.h"
#include "../TraceRecorder.h"
#include "zyn/textures/TextureCache.h"

namespace {

using namespace ZYN;

TEST(TextureTile, ColorsBecomeBytesByTruncation) {
    const auto tile = std::make_unique<TextureTile2D1ub>();
    // 0.999 * 255 is 254.745, which rounding would turn into 255. Out-of-range values clamp, and
    // NaN ends up as 255.
    const std::pair<float, int> bytes[] = {
        {0.999f, 254}, {1.5f, 255}, {-0.2f, 0}, {std::nanf(""), 255}};
    for (const auto& [value, byte] : bytes) {
        tile->set(1, 1, float4(value));
        EXPECT_FLOAT_EQ(tile->getNearest({0.9f, 0}).x * 255, static_cast<float>(byte));
        // (0.5, 0.5) is the texel's centre, so the unset neighbours get no weight.
        EXPECT_FLOAT_EQ(tile->getBilinear({0.5f, 0.5f}).x * 255, static_cast<float>(byte));
    }
}

TEST(TextureTile, BottomUpRowsAreLoadedFromTheLastOne) {
    const auto tile = std::make_unique<TextureTile2D1f>();
    const float pixels[3][2] = {{1, 2}, {3, 4}, {5, 6}};
    // The pointer starts at row {5, 6} and the negative stride steps back through memory.
    tile->loadTile(1, 1, {0, 0, 2, 3, 0}, sizeof(float), -int32_t(sizeof pixels[0]), pixels[2]);
    EXPECT_EQ(tile->getNearest({0, 0}).x, 5);
    EXPECT_EQ(tile->getNearest({1, 2}).x, 2);
    EXPECT_EQ(tile->getBilinear({1, 1}).x, (5 + 6 + 3 + 4) / 4.0f);
}

TEST(TextureTile, WritesOutsideTheGridAreReportedAndSkipped) {
    const auto tile = std::make_unique<TextureTile2D4f>();
    for (const auto& [x, y] : {std::pair{256, 0}, {0, 256}, {-1, 0}}) {
        // A fresh recorder each pass keeps an earlier message from satisfying this check.
        const TraceRecorder trace;
        tile->set(x, y, float4(1.0f));
        EXPECT_NE(trace.text().find("[ nX<256 && nY<256 ]"), std::string::npos) << x;
    }
}

TEST(TextureTile, EachPoolHasOneFullOfPlaceholders) {
    CountingAllocator allocator;
    {
        TextureCache cache;
        const float blue[POOL_COUNT] = {128 / 255.0f, 128 / 255.0f, 1, 0.5f, 0.5f, 0};
        for (int32_t i = 0; i < POOL_COUNT; ++i) {
            const TextureTile2D* const tile = cache.getPool(i)->getDummyTile();
            ASSERT_TRUE(tile);
            // 253.9 blends texels 254 and 255, reaching the grid's last row and column.
            EXPECT_FLOAT_EQ(tile->getBilinear({253.9f, 253.9f}).z, blue[i]);
            EXPECT_FLOAT_EQ(tile->getNearest({0, 0}).w, 1);
            EXPECT_EQ(cache.getPool(i)->getDummyTile(), tile);
        }
    }
    EXPECT_TRUE(allocator.mBlocks.empty());
}

TEST(TextureTile, ValuesThatLookLikeStrayMemoryAreReportedAndKept) {
    const auto tile = std::make_unique<TextureTile2D4f>();
    const float4 odd(0, 2e10f, 0, 1);
    const TraceRecorder trace;
    tile->loadTile(1, 1, {0, 0, 1, 1, 0}, sizeof odd, sizeof odd, &odd);
    EXPECT_NE(trace.text().find("A delivered texel looks uninitialised"), std::string::npos);
    // Column 2 is read back at x = 1, beside the loaded texel.
    tile->set(2, 1, odd);
    EXPECT_NE(trace.text().find("A stored texel looks uninitialised"), std::string::npos);
    EXPECT_EQ(tile->getNearest({0, 0}).y, 2e10f);
    EXPECT_EQ(tile->getNearest({1, 0}).y, 2e10f);
}

} // namespace
