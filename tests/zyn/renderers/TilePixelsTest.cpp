/*
 * Writes tiles of one color into a small framebuffer and checks the stored pixels: their
 * conversion to bytes and channel order, the masks of the write modes, clipping, and blending over
 * many passes. Target holds the framebuffer and its single tile, so that a test writes once or
 * more and then reads a pixel back. Blended writes also leave the largest relative change in the
 * tile's stats, which several tests read as mError.
 */
#include "zyn/renderers/tiles/TilePixels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <vector>

#include "../ExpectNear.h"
#include "zyn/core/objects/Ref.h"
#include "zyn/framebuffer/Framebuffer.h"

namespace {

using namespace ZYN;

constexpr int kSide = 4;

// A framebuffer of 4 x 4 pixels, and a tile that covers it.
class Target {
public:
    Target(DATA_TYPE type, int32_t layout, const float4& before = float4(0.2f)) {
        mpFramebuffer->setSizeAndFormat(kSide, kSide, layout, type);
        mpFramebuffer->setTileGrid(1, 1, 0, 0);
        fillFramebufferRect(mpFramebuffer.get(), mRect, before);
    }

    // The default blend is a plain overwrite. The row pitch is given in bytes, and mClip can be
    // changed between writes.
    void write(const float4& color, const TileBlend& blend = {},
               CHANNEL_WRITE_MODE mode = WRITE_ALL) {
        float4 pixels[kSide * kSide];
        std::ranges::fill(pixels, color);
        writeTilePixels(mpFramebuffer.get(), mRect, 0, {pixels, kSide * sizeof(float4)}, mClip,
                        blend, mode);
    }
    // Returns the channels in the order they are stored, so a BGRA target gives blue first. It
    // fits only targets of type FLOAT, as bytes() fits only UCHAR.
    float4 floats(int x = 1, int y = 1) const {
        float4 pixel;
        std::memcpy(&pixel, mpFramebuffer->getPixel(x, y), sizeof pixel);
        return pixel;
    }
    std::array<int, 4> bytes(int x = 1, int y = 1) const {
        const auto* p = reinterpret_cast<const uint8_t*>(mpFramebuffer->getPixel(x, y));
        return {p[0], p[1], p[2], p[3]};
    }

    const IRect2D mRect = {0, 0, kSide, kSide};
    IRect2D mClip = mRect;
    const Ref<Framebuffer> mpFramebuffer = new Framebuffer;
};

TEST(TilePixels, AreConvertedToTheFramebuffersFormat) {
    const float4 color(1.5f, -0.2f, NAN, 0.5f);
    Target bytes(UCHAR, LAYOUT_RGBA), reversed(UCHAR, LAYOUT_BGRA), floats(FLOAT, LAYOUT_BGRA);
    bytes.write(color);
    // Bytes are clamped to the range and cut off, not rounded: 1.5 gives 255, -0.2 gives 0, and
    // 0.5 * 255 = 127.5 gives 127. A NaN becomes 255. Floats are stored without a clamp, as the 4
    // below shows.
    EXPECT_EQ(bytes.bytes(), (std::array{255, 0, 255, 127}));
    reversed.write({1, 0.5f, 0, 1});
    EXPECT_EQ(reversed.bytes(), (std::array{0, 127, 255, 255}));
    floats.write({1, 2, 3, 4});
    ExpectNear(floats.floats(), {3, 2, 1, 4});
}

// A blended write of weight 1 takes the same way: the first pass may meet anything.
TEST(TilePixels, KeepBitsThatAreNoNumbers) {
    // Both patterns are signaling NaNs, and arithmetic may change their bits, so the write has to
    // copy them.
    const float4 faceID(std::bit_cast<float>(0xFF812345), std::bit_cast<float>(0x7FA00001), 0, 1);
    for (const bool blending : {false, true}) {
        // The old pixels are NaN too, and NaN * 0 is still NaN. With weight 1 the old value must
        // therefore be left out and not just multiplied by zero.
        Target target(FLOAT, LAYOUT_RGBA, float4(NAN));
        target.write(faceID, {blending, 1, true});
        const float4 written = target.floats();
        // Compared as bytes, because a NaN is unequal even to itself.
        EXPECT_EQ(std::memcmp(&written, &faceID, sizeof faceID), 0);
        EXPECT_TRUE(std::isfinite(target.mpFramebuffer->getTileStats(0)->mError.w));
    }
}

TEST(TilePixels, ViewsWriteTheirChannelsAlone) {
    struct {
        CHANNEL_WRITE_MODE mMode;
        const char* mpWritten; // for each channel: the tile's, the old one, or opaque
    } const cases[] = {
        {WRITE_ALL, "tttt"},       {WRITE_0, "tooo"},   {WRITE_12, "otto"},
        {WRITE_12_OPAQUE, "ott1"}, {WRITE_123, "ottt"}, {WRITE_01, "ttoo"},
        {WRITE_NOTHING, "oooo"},   {WRITE_2, "ooto"},   {WRITE_2_OPAQUE, "oot1"},
        {WRITE_23, "oott"},        {WRITE_3, "ooot"},   {CHANNEL_WRITE_MODE(11), "oooo"},
    };
    for (const auto& c : cases)
        for (const float weight : {1.0f, 0.5f}) {
            Target floats(FLOAT, LAYOUT_RGBA), bytes(UCHAR, LAYOUT_RGBA);
            floats.write(float4(0.6f), {true, weight, false}, c.mMode);
            bytes.write(float4(0.6f), {true, weight, false}, c.mMode);
            for (int i = 0; i < 4; ++i) {
                // Blending moves the old 0.2 towards 0.6: to 0.6 with weight 1, and to 0.4 with
                // weight 0.5. Kept and opaque channels don't depend on the weight.
                const float tile = 0.2f + 0.4f * weight;
                const float expected = c.mpWritten[i] == 't'   ? tile
                                       : c.mpWritten[i] == 'o' ? 0.2f
                                                               : 1;
                EXPECT_NEAR(floats.floats()[i], expected, 1e-6f) << c.mMode << " at " << i;
                // One step of tolerance allows for the fraction that is cut off in bytes.
                EXPECT_NEAR(bytes.bytes()[i], expected * 255, 1) << c.mMode << " at " << i;
            }
        }
}

TEST(TilePixels, OnePixelGoesTheSameWay) {
    float4 floats(0.2f);
    blendPixelMasked(float4(0.6f), &floats, 0.5f, WRITE_12_OPAQUE);
    // Channels 1 and 2 go halfway from 0.2 to 0.6, channel 0 stays, and the last is set to 1.
    ExpectNear(floats, {0.2f, 0.4f, 0.4f, 1});

    const uint8_t source[] = {1, 2, 3, 4};
    uint8_t bytes[] = {9, 9, 9, 9};
    storePixelMasked8(source, bytes, WRITE_2_OPAQUE);
    EXPECT_TRUE(std::ranges::equal(bytes, std::array{9, 9, 3, 255}));
}

TEST(TilePixels, StayInsideTheClipRectangle) {
    Target target(FLOAT, LAYOUT_RGBA);
    // The rectangle begins left of the tile, so the write also has to cut it to the tile's own
    // edge.
    target.mClip = IRect2D::fromEdges(-5, 1, 2, 3);
    target.write(float4(0.5f));
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x)
            EXPECT_EQ(target.floats(x, y).x, target.mClip.contains(x, y) ? 0.5f : 0.2f);

    // Lies just right of the tile. With no pixel to blend, even a bright color must leave no
    // change in the stats.
    target.mClip = {kSide, 0, 1, 1};
    target.write(float4(9.0f), {true, 0.5f, false});
    EXPECT_EQ(target.mpFramebuffer->getTileStats(0)->mError.x, 0);
}

TEST(TilePixels, BlendingNotesTheLargestRelativeChange) {
    for (const DATA_TYPE type : {FLOAT, UCHAR}) {
        const float tolerance = type == FLOAT ? 1e-5f : 0.02f;
        Target target(type, LAYOUT_RGBA, {0.2f, 0.4f, 0.6f, 1});
        const float4& error = target.mpFramebuffer->getTileStats(0)->mError;
        target.write({0.5f, 0.4f, 0.6f, 1}, {true, 0.5f, false});
        // The change is divided by the old value plus 0.1: |0.5 - 0.2| / (0.2 + 0.1) = 1.
        EXPECT_NEAR(error.x, 0.3f / 0.3f, tolerance);
        EXPECT_NEAR(error.y, 0, tolerance);
        target.write({0.35f, 0.4f, 0.6f, 0}, {true, 0.5f, true}); // a flat image has no gradient
        // Red was already 0.35 after the first blend, so this pass changes nothing there, and the
        // larger 1 from before stays.
        EXPECT_NEAR(error.x, 1, tolerance);
        // With the last flag set the change counts 1.5 times: alpha goes from 1 towards 0, which
        // gives 1.5 * 1 / (1 + 0.1).
        EXPECT_NEAR(error.w, 1.5f / 1.1f, tolerance);
    }

    // Next to an edge of height 0.8 the same change counts less.
    Target edge(FLOAT, LAYOUT_RGBA, float4(0.0f));
    fillFramebufferRect(edge.mpFramebuffer.get(), {2, 0, 2, kSide}, float4(0.8f));
    // Only pixel (1, 1) is written, as others would give larger changes. Its neighbors are 0 and
    // 0.8, and half their difference adds 0.4 to the divisor.
    edge.mClip = {1, 1, 1, 1};
    edge.write(float4(0.1f), {true, 0.5f, true});
    EXPECT_NEAR(edge.mpFramebuffer->getTileStats(0)->mError.x, 1.5f * 0.1f / (0.4f + 0.1f), 1e-5f);
}

TEST(TilePixels, AChangeCanBeMeasuredWithoutMakingIt) {
    Target target(FLOAT, LAYOUT_RGBA, float4(0.4f));
    const std::vector<float4> bright(kSide * kSide, float4(0.9f));
    // The last argument turns off the write. The change is still noted: (0.9 - 0.4) / (0.4 + 0.1)
    // = 1.
    blendTilePixels(target.mpFramebuffer.get(), target.mRect, 0,
                    {bright.data(), kSide * sizeof(float4)}, target.mClip, false);
    EXPECT_NEAR(target.mpFramebuffer->getTileStats(0)->mError.y, 1, 1e-6f);
    EXPECT_EQ(target.floats().y, 0.4f);
}

// Black and white passes come to a mean, from which late ones hardly move the pixel.
TEST(TilePixels, BytesGetNoWorseWithMorePasses) {
    Target target(UCHAR, LAYOUT_RGBA);
    for (int pass = 0; pass < 40000; ++pass)
        target.write(float4(pass * 7 % 10 < 3 ? 1.0f : 0.0f), {true, 1.0f / (pass + 1), false});
    EXPECT_NEAR(target.bytes()[0], 0.3f * 255, 1);
}

TEST(TilePixels, ASteadyColorStaysThroughManyPasses) {
    Target target(UCHAR, LAYOUT_BGRA);
    const float4 color(0.3f, 0.61f, 0.97f, 1);
    // A small loss in each pass would add up over 200 of them and darken the color.
    for (int pass = 0; pass < 200; ++pass)
        target.write(color, {true, 1.0f / (pass + 1), true});
    // In BGRA byte 2 is red and byte 0 is blue.
    EXPECT_NEAR(target.bytes()[2], 0.3f * 255, 1);
    EXPECT_NEAR(target.bytes()[0], 0.97f * 255, 1);
    EXPECT_EQ(target.bytes()[3], 255);
}

} // namespace
