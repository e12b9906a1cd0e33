/*
 * Checks how a framebuffer takes its pixel memory, converts colours and keeps the progress of its
 * tiles. The pixel tests go through setSizeAndFormat, which either allocates or lays the buffer
 * over memory of the caller, and then read the raw bytes that the alpha conversions leave. The
 * progress tests need setTileGrid first, write the statistics of single tiles directly and compare
 * the totals derived from them. Where memory matters, the allocator is replaced for the length of
 * the test so that requests can be recorded, refused or counted.
 */
#include "zyn/framebuffer/Framebuffer.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "../CountingAllocator.h"
#include "../TraceRecorder.h"
#include "zyn/core/Time.h"
#include "zyn/core/objects/Ref.h"

namespace {

using namespace ZYN;

TEST(Framebuffer, RefusesWhatItCannotHold) {
    CountingAllocator allocator;
    Framebuffer buffer;
    const struct {
        int32_t mnWidth, mnHeight, mnLayout;
        DATA_TYPE mType;
        bool mbValid;
    } cases[] = {
        {3, 2, LAYOUT_RGBA, FLOAT, true},
        {3, 2, LAYOUT_BGRA, UCHAR, true},
        {3, 2, 4, UCHAR, false},
        {3, 2, LAYOUT_RGBA, USHORT, false},
        {-3, 2, LAYOUT_RGBA, FLOAT, false},
        {3, -2, LAYOUT_RGBA, FLOAT, false},
        {1 << 28, 1, LAYOUT_RGBA, FLOAT, false}, // a row of more than 2 GB
    };
    // One buffer goes through all cases, so a refused call after a good one also has to drop the
    // earlier pixels: the width goes back from 3 to 0.
    for (const auto& test : cases) {
        EXPECT_EQ(buffer.setSizeAndFormat(test.mnWidth, test.mnHeight, test.mnLayout, test.mType),
                  test.mbValid);
        EXPECT_EQ(buffer.getPixels() != nullptr, test.mbValid);
        EXPECT_EQ(buffer.getWidth(), test.mbValid ? 3 : 0);
        // Both conversions also run after a refused call, when there are no pixels, and must then
        // do nothing.
        buffer.premultiplyAlpha();
        buffer.unpremultiplyAlpha();
    }
    // The last case was refused, so the buffer, though still alive, may hold no block any more.
    EXPECT_TRUE(allocator.mBlocks.empty());
    allocator.mnRefuseAfter = 0;
    EXPECT_FALSE(buffer.setSizeAndFormat(3, 2, LAYOUT_RGBA, FLOAT));
}

// Sizes that would wrap in 32 bits.
TEST(Framebuffer, HugeImagesGetAllTheirMemoryOrNone) {
    // Notes the size it is asked for and refuses, so the test never needs the 78.4 GB. With 70000
    // * 70000 pixels of 16 bytes even the pixel count, 4.9 billion, is beyond 32 bits.
    struct : IAllocator {
        void* allocate(uint64_t size) override {
            mnAsked = size;
            return nullptr;
        }
        void deallocate(void*) override {}
        uint64_t mnAsked = 0;
    } allocator;
    IAllocator* const previous = gAllocator.exchange(&allocator);
    EXPECT_FALSE(Framebuffer().setSizeAndFormat(70000, 70000, LAYOUT_RGBA, FLOAT));
    // Has to be put back before the local allocator goes out of scope. The temporary framebuffer
    // is already destroyed by then, at the end of its own statement.
    gAllocator = previous;
    EXPECT_GE(allocator.mnAsked, 70000ull * 70000 * 16);
}

TEST(Framebuffer, LaysItselfOverTheCallersPixels) {
    alignas(16) uint8_t memory[4 * 64] = {};
    Framebuffer buffer;
    EXPECT_TRUE(buffer.setSizeAndFormat(2, 2, LAYOUT_RGBA, FLOAT, memory, 64));
    // Row 1 starts 64 bytes in, as the caller's row length says, and column 1 another 16, the size
    // of four floats.
    EXPECT_EQ(buffer.getPixel(1, 1), reinterpret_cast<char*>(memory) + 64 + 16);

    // The same size in its own memory is something else.
    EXPECT_TRUE(buffer.setSizeAndFormat(2, 2, LAYOUT_RGBA, FLOAT));
    void* const own = buffer.getPixels();
    EXPECT_NE(own, memory);
    EXPECT_EQ(buffer.getRowBytes(), 32);
    // Asking again for the size and format it already has keeps the memory, so pointers to the
    // pixels stay valid.
    EXPECT_TRUE(buffer.setSizeAndFormat(2, 2, LAYOUT_RGBA, FLOAT));
    EXPECT_EQ(buffer.getPixels(), own);

    const TraceRecorder trace;
    // Eight bytes past a 16-byte boundary is accepted for byte pixels, with a trace message, but
    // refused for floats below. Without a given row length the rows are packed: 2 pixels of 4
    // bytes make 8.
    EXPECT_TRUE(buffer.setSizeAndFormat(2, 2, LAYOUT_RGBA, UCHAR, memory + 8));
    EXPECT_EQ(buffer.getRowBytes(), 8);
    EXPECT_NE(trace.text().find(", [ (*((int*)&pPixels) % nAlignment)==0 ]\n"), std::string::npos);
    EXPECT_FALSE(buffer.setSizeAndFormat(2, 2, LAYOUT_RGBA, FLOAT, memory + 8, 64));
    // 40 bytes would hold the 32 of a row, but the second row would then start off a 16-byte
    // boundary.
    EXPECT_FALSE(buffer.setSizeAndFormat(2, 2, LAYOUT_RGBA, FLOAT, memory, 40));
    for (const int32_t tooShort : {7, 1, -8})
        EXPECT_FALSE(buffer.setSizeAndFormat(2, 2, LAYOUT_RGBA, UCHAR, memory, tooShort));
}

TEST(Framebuffer, MultipliesColorsByAlphaAndBack) {
    using Bytes = std::array<uint8_t, 4>;
    // Both directions round to the nearest level: 129 * 128 / 255 is 64.75 and becomes 65, 64 *
    // 255 / 128 is 127.5 and becomes 128. Division stops at 255, where 129 would give 257. With
    // alpha 0, multiplying clears the colours and dividing leaves them alone.
    const struct {
        Bytes mPixel, mMultiplied, mDivided;
    } cases[] = {
        {{255, 128, 0, 128}, {128, 64, 0, 128}, {255, 255, 0, 128}},
        {{64, 32, 0, 128}, {32, 16, 0, 128}, {128, 64, 0, 128}},
        {{129, 0, 0, 128}, {65, 0, 0, 128}, {255, 0, 0, 128}},
        {{9, 8, 7, 0}, {0, 0, 0, 0}, {9, 8, 7, 0}},
    };
    for (const auto& test : cases) {
        // The buffer covers the first two pixels, one per row; the third lies behind it and shows
        // whether a conversion writes too far.
        alignas(16) Bytes pixels[3] = {{}, test.mPixel, {1, 2, 3, 4}};
        Framebuffer buffer;
        buffer.setSizeAndFormat(1, 2, LAYOUT_BGRA, UCHAR, pixels, 4);
        buffer.premultiplyAlpha();
        EXPECT_EQ(pixels[1], test.mMultiplied);
        // Dividing starts from the original pixel again, not from the product.
        pixels[1] = test.mPixel;
        buffer.unpremultiplyAlpha();
        EXPECT_EQ(pixels[1], test.mDivided);
        EXPECT_EQ(pixels[2], (Bytes{1, 2, 3, 4}));
    }

    // Floats aren't clamped: 4 / 0.5 gives 8. The pixel without alpha keeps its 2 when divided and
    // loses it only when multiplied.
    float4 pixels[2] = {{2, 4, 8, 0.5f}, {1, 2, 3, 0}};
    Framebuffer buffer;
    buffer.setSizeAndFormat(2, 1, LAYOUT_RGBA, FLOAT, pixels);
    buffer.unpremultiplyAlpha();
    EXPECT_EQ(pixels[0].y, 8);
    EXPECT_EQ(pixels[1].y, 2);
    buffer.premultiplyAlpha();
    EXPECT_EQ(pixels[0].y, 4);
    EXPECT_EQ(pixels[0].w, 0.5f);
    EXPECT_EQ(pixels[1].y, 0);
}

// A progressive render multiplies before each pass and divides after it.
TEST(Framebuffer, ColorsOfGlassDoNotDarkenFromPassToPass) {
    for (int alpha = 1; alpha < 256; ++alpha) {
        alignas(16) uint8_t pixel[4] = {204, 152, 102, static_cast<uint8_t>(alpha)};
        Framebuffer buffer;
        buffer.setSizeAndFormat(1, 1, LAYOUT_RGBA, UCHAR, pixel);
        for (int pass = 0; pass < 81; ++pass) {
            buffer.premultiplyAlpha();
            buffer.unpremultiplyAlpha();
        }
        // Rounding a product is off by up to half a level, and dividing stretches that by 255 /
        // alpha, to 127.5 / alpha. The bound doesn't grow with the passes: it is 129 for alpha 1
        // and 1 for alpha 255.
        const int step = 128 / alpha + 1; // few levels are left under a low alpha
        EXPECT_NEAR(pixel[0], 204, step) << alpha;
        EXPECT_NEAR(pixel[1], 152, step) << alpha;
        EXPECT_NEAR(pixel[2], 102, step) << alpha;
    }
}

TEST(Framebuffer, EstimatesFromWhatTilesTook) {
    Framebuffer buffer;
    EXPECT_EQ(buffer.getPercentDone(), 0);
    ASSERT_TRUE(buffer.setTileGrid(3, 1, 1, 0));
    EXPECT_EQ(buffer.getPercentDone(), 0);
    EXPECT_EQ(buffer.getRemainingSeconds(), 0);

    // Sets the statistics of one tile as if its passes had taken the given seconds; only the
    // difference of the two times matters.
    const auto passes = [&](int tile, int done, int needed, double seconds) {
        TileStats& stats = *buffer.getTileStats(tile);
        stats.mnLastPass = done;
        stats.mnTargetPasses = needed;
        stats.mdStartTime = 1000;
        stats.mdEndTime = 1000 + seconds;
    };
    passes(0, 10, 40, 0);
    EXPECT_EQ(buffer.getPercentDone(), 25) << "no times yet";

    passes(0, 10, 40, 2);
    passes(1, 50, 40, 2);
    passes(2, 0, 40, 0);
    // Tile 0 took 2 seconds for 10 of 40 passes, which makes 8 for all. Tile 1 is past its target
    // and counts with the 2 seconds it took; tile 2 has no passes and adds nothing. 4 of these 10
    // seconds are over, hence 40 percent.
    EXPECT_EQ(buffer.getEstimatedTotalSeconds(), 8 + 2);
    EXPECT_EQ(buffer.getElapsedSeconds(), 4) << "each pass counts once";
    EXPECT_EQ(buffer.getPercentDone(), 40);

    buffer.noteProgress();
    const double noted = GetTime();
    // A single note gives no speed yet, so nothing is estimated.
    EXPECT_EQ(buffer.getRemainingSeconds(), 0);
    passes(0, 20, 40, 2); // 6 of 10 seconds
    // The time was read after the note, so at least 0.01 seconds lie between the two notes.
    while (GetTime() < noted + 0.01)
        ;
    buffer.noteProgress(); // changes nothing while tiles are below their most passes
    EXPECT_GT(buffer.getRemainingSeconds(), 0.99f * 0.01f * 40 / 20);
    EXPECT_LT(buffer.getRemainingSeconds(), 10);

    for (int tile = 0; tile < 3; ++tile)
        buffer.getTileStats(tile)->mnLastPass = 200;
    buffer.noteProgress();
    EXPECT_EQ(buffer.getRemainingSeconds(), 0);
}

TEST(Framebuffer, CountsThePassesOfAllTiles) {
    Framebuffer buffer;
    EXPECT_TRUE(buffer.areActiveTilesPastMax()) << "there are none";
    ASSERT_TRUE(buffer.setTileGrid(2, 1, 0, 0));
    buffer.getTileStats(0)->mnLastPass = buffer.getMaxTilePasses();
    buffer.getTileStats(0)->mnTargetPasses = 200;
    buffer.retireTile(1, 30);
    // The grid has only tiles 0 and 1, so this call must be ignored: its 9 passes appear in
    // neither sum. The 30 of the retired tile 1 count both as done and as needed.
    buffer.retireTile(2, 9);
    EXPECT_FALSE(buffer.isTileActive(1, 0));
    EXPECT_EQ(buffer.getTotalPassesDone(), 128 + 30);
    EXPECT_EQ(buffer.getTotalPassesNeeded(), 200 + 30);
    // Reaching the maximum of 128 isn't enough, one more pass is. The retired tile, with just 30,
    // doesn't hold the others back.
    EXPECT_FALSE(buffer.areActiveTilesPastMax());
    ++buffer.getTileStats(0)->mnLastPass;
    EXPECT_TRUE(buffer.areActiveTilesPastMax());
}

TEST(Framebuffer, TilesLastAsLongAsTheirGrid) {
    CountingAllocator allocator;
    {
        const Ref<Framebuffer> buffer(new Framebuffer);
        EXPECT_FALSE(buffer->hasActiveTiles());
        EXPECT_TRUE(buffer->setTileGrid(4, 2, 0, 0));
        for (int tile = 0; tile < 8; ++tile)
            buffer->getTileStats(tile)->mbActive = tile == 6;
        // A grid of the same dimensions keeps its tiles. Tile 6 is column 2 of row 1, as 1 * 4 + 2
        // = 6.
        EXPECT_TRUE(buffer->setTileGrid(4, 2, 1, 1));
        EXPECT_TRUE(buffer->isTileActive(2, 1));
        EXPECT_FALSE(buffer->isTileActive(1, 1));
        // Column 6 doesn't exist in a grid of 4, though 0 * 4 + 6 would be the index of the active
        // tile; columns and rows need their own range checks.
        EXPECT_FALSE(buffer->isTileActive(6, 0));
        EXPECT_FALSE(buffer->isTileActive(2, 2));
        EXPECT_FALSE(buffer->getTileStats(-1) || buffer->getTileStats(8));
        buffer->resetTileStats();
        EXPECT_TRUE(buffer->isTileActive(1, 1));

        allocator.mnRefuseAfter = 0;
        EXPECT_FALSE(buffer->setTileGrid(5, 2, 0, 0));
        // A grid that gets no memory leaves none behind, not the former one.
        EXPECT_FALSE(buffer->hasActiveTiles() || buffer->getTileStats(0));
        // 2^32 tiles, a count that would wrap to 0 in 32 bits.
        EXPECT_FALSE(buffer->setTileGrid(1 << 16, 1 << 16, 0, 0));
        EXPECT_TRUE(buffer->setTileGrid(5, 2, 0, 0));
    }
    EXPECT_TRUE(allocator.mBlocks.empty());
}

} // namespace
