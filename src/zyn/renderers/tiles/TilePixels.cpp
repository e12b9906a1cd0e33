/*
 * Writes traced tiles to framebuffers of float or byte pixels, and measures how much they change
 * the image. writeTilePixels() first compares the new pixels with the old ones through
 * blendTilePixels(), which changes only the tile's record, and then puts each pixel in memory
 * order, blends it with the pass's weight and stores the channels of the mode. The measuring must
 * come first, as the old pixels are gone afterwards. Byte pixels have a rest beside them that
 * carries what rounding lost to the next pass.
 */
#include "zyn/renderers/tiles/TilePixels.h"

#include <algorithm>
#include <cstring>

#include "zyn/framebuffer/Framebuffer.h"

namespace ZYN {
namespace {

// The channels that a mode writes, in memory order.
struct ChannelMask {
    __m128 mFloats;   // all bits set in each channel that is written
    uint32_t mnBytes; // the same for pixels of four bytes
    bool mbOpaque;

    explicit ChannelMask(CHANNEL_WRITE_MODE mode) {
        static constexpr uint32_t kWritten[] = {
            0xFFFFFFFF, 0x000000FF, 0x00FFFF00, 0xFFFFFF00, 0xFFFFFF00, 0x0000FFFF,
            0x00000000, 0x00FF0000, 0xFFFF0000, 0xFFFF0000, 0xFF000000,
        };
        // A mode past the table gets an empty mask, so its writes leave pixels as they are.
        mnBytes = mode <= WRITE_3 ? kWritten[mode] : 0;
        mbOpaque = mode == WRITE_12_OPAQUE || mode == WRITE_2_OPAQUE;
        const __m128i bytes = _mm_set1_epi32(static_cast<int>(mnBytes));
        const __m128i channels = _mm_setr_epi32(0xFF, 0xFF00, 0xFF0000, int(0xFF000000));
        // A channel counts only if its whole byte is set: 0x00FFFF00 selects channels 1 and 2. The
        // lowest byte is the first in memory.
        mFloats = _mm_castsi128_ps(_mm_cmpeq_epi32(_mm_and_si128(bytes, channels), channels));
    }
};

// The two kinds of pixels. Values have their channels in memory order, with 1 for full intensity.
struct FloatPixel {
    static __m128 load(const char* pixel) {
        // Needs pixels aligned to 16 bytes, as does the store below.
        return _mm_load_ps(reinterpret_cast<const float*>(pixel));
    }
    static void store(char* pixel, __m128 value, const ChannelMask& mask) {
        // Channels outside the mask are read back and written unchanged, so two threads must not
        // write different channels of one pixel at once.
        const __m128 kept = _mm_andnot_ps(mask.mFloats, load(pixel));
        _mm_store_ps(reinterpret_cast<float*>(pixel),
                     _mm_or_ps(_mm_and_ps(mask.mFloats, value), kept));
    }
};

struct BytePixel {
    static __m128 load(const char* pixel) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(pixel);
        return float4(bytes[0], bytes[1], bytes[2], bytes[3]) * (1.0f / 255);
    }
    static void store(char* pixel, __m128 value, const ChannelMask& mask) {
        // With this order of arguments NaN becomes 255.
        const __m128 full = _mm_set1_ps(255);
        const __m128 limited =
            _mm_max_ps(_mm_min_ps(_mm_mul_ps(value, full), full), _mm_setzero_ps());
        // Cuts off the fraction: 0.5 becomes 127.5 and is stored as 127. The limits above keep the
        // packing below from changing a value.
        const __m128i whole = _mm_cvttps_epi32(limited);
        const __m128i words = _mm_packs_epi32(whole, whole);
        store(pixel, static_cast<uint32_t>(_mm_cvtsi128_si32(_mm_packus_epi16(words, words))),
              mask);
    }
    static void store(char* pixel, uint32_t bytes, const ChannelMask& mask) {
        uint32_t old;
        // Copied, since a byte pixel need not be aligned for an integer.
        std::memcpy(&old, pixel, sizeof old);
        const uint32_t mixed = (bytes & mask.mnBytes) | (old & ~mask.mnBytes);
        std::memcpy(pixel, &mixed, sizeof mixed);
    }
};

// Calls `action` with the type of the framebuffer's pixels.
template <class Action>
void withPixelKind(const Framebuffer& framebuffer, Action action) {
    // Decided once per call, so that the loops inside the action are compiled for one kind of
    // pixel.
    if (framebuffer.getDataType() == FLOAT)
        action(FloatPixel());
    else
        action(BytePixel());
}

__m128 inMemoryOrder(const Framebuffer& framebuffer, __m128 rgba) {
    if (framebuffer.getLayout() != LAYOUT_BGRA) return rgba;
    // Swaps the first and third channel and keeps the other two.
    return _mm_shuffle_ps(rgba, rgba, _MM_SHUFFLE(3, 0, 1, 2));
}

// Writes a value, or blends it in with a weight.
void blendPixel(char* pixel, float4 value, float weight, const ChannelMask& mask) {
    // The first pass replaces the old contents, which may be NaN.
    if (weight != 1) {
        const float4 old = FloatPixel::load(pixel);
        // With a weight of 0.25, an old 0.2 and a new 1 give 0.4.
        value = old + (value - old) * weight;
    }
    if (mask.mbOpaque) value.w = 1;
    FloatPixel::store(pixel, value, mask);
}

// The same for bytes. `rest` is what they lose.
void blendPixel(char* pixel, int8_t* rest, float4 value, float weight, const ChannelMask& mask) {
    constexpr float kRest = Framebuffer::kRest;
    constexpr float kHalfStep = 0.5f / 255; // store() rounds down
    if (weight != 1) {
        const float4 lost(rest[0], rest[1], rest[2], rest[3]);
        // A rest of kRest stands for one whole step of a byte, so byte 100 with half of that means
        // 100.5 / 255.
        const float4 old = float4(BytePixel::load(pixel)) + lost * (1 / (kRest * 255));
        value = old + (value - old) * weight;
    }
    if (mask.mbOpaque) value.w = 1;
    // A blended value is rounded to the nearest step, a first one down. For 100.6 / 255 the byte
    // is 101 with a rest of -0.4 steps, or 100 with 0.6.
    BytePixel::store(pixel, weight != 1 ? value + float4(kHalfStep) : value, mask);
    // Taken from the value without the half step and from the byte as stored, so it is just what
    // the byte fails to hold.
    const float4 lost = (value - float4(BytePixel::load(pixel))) * (255 * kRest);
    // The rest of a channel that isn't written still belongs to its old byte.
    for (int i = 0; i < 4; ++i)
        if (mask.mnBytes >> 8 * i & 0xFF)
            rest[i] = static_cast<int8_t>(std::max(-kRest, std::min(kRest, lost[i]))); // NaN too
}

// The gradient of the image at a pixel, for each channel.
template <class Pixel>
float4 gradientAt(const Framebuffer& framebuffer, int32_t x, int32_t y) {
    const auto at = [&](int32_t column, int32_t row) -> float4 {
        return Pixel::load(framebuffer.getPixel(column, row));
    };
    // At the border the pixel stands in for its missing neighbour, so no read leaves the
    // framebuffer. Neighbours in other tiles do count.
    const int32_t right = std::min(x + 1, framebuffer.getWidth() - 1);
    const int32_t below = std::min(y + 1, framebuffer.getHeight() - 1);
    const float4 across = at(right, y) - at(std::max(x - 1, 0), y);
    const float4 down = at(x, below) - at(x, std::max(y - 1, 0));
    // Differences of 0.6 across and 0.8 down give 0.5.
    return _mm_mul_ps(_mm_set1_ps(0.5f), _mm_sqrt_ps(across * across + down * down));
}

// The largest relative change of the tile, for each channel. The gradient may read neighbours in a
// tile that is being written; either value is fine.
template <class Pixel>
float4 measureChange(const Framebuffer& framebuffer, const IRect2D& rect, const TilePixels& source,
                     const IRect2D& area, bool gradientWeighted) {
    constexpr float kDarkest = 0.1f; // dark noise isn't seen
    float4 largest(0.0f);
    for (int32_t y = area.mnY; y < area.bottom(); ++y) {
        const float4* const row = source.row(y - rect.mnY);
        for (int32_t x = area.mnX; x < area.right(); ++x) {
            const float4 old = Pixel::load(framebuffer.getPixel(x, y));
            // Clearing the sign bit gives the absolute value. The new pixel is reordered first, as
            // the old one is in memory order.
            float4 change = _mm_andnot_ps(_mm_set1_ps(-0.0f),
                                          inMemoryOrder(framebuffer, row[x - rect.mnX]) - old);
            // From 0.4 to 0.5 is a change of 0.1 / 0.5 = 0.2. Weighted, it is 0.15 / 0.5 = 0.3 on
            // a flat area, but 0.15 / 1.0 = 0.15 where the gradient is 0.5, so noise on edges
            // counts less.
            float4 scale = old + float4(kDarkest);
            if (gradientWeighted) {
                change *= 1.5f;
                scale += gradientAt<Pixel>(framebuffer, x, y);
            }
            largest = Max(change / scale, largest); // passes over NaN
        }
    }
    return largest;
}

} // namespace

void blendTilePixels(Framebuffer* framebuffer, const IRect2D& rect, int32_t tile,
                     const TilePixels& source, const IRect2D& clip, bool gradientWeighted) {
    TileStats* const stats = framebuffer->getTileStats(tile);
    if (!stats) return;
    const IRect2D area = rect.intersect(clip);
    withPixelKind(*framebuffer, [&]<class Pixel>(Pixel) {
        // Keeps the largest change over views and passes, until updateTileConvergence() sets it to
        // 0 during the first passes.
        stats->mError =
            Max(measureChange<Pixel>(*framebuffer, rect, source, area, gradientWeighted),
                stats->mError);
    });
}

void writeTilePixels(Framebuffer* framebuffer, const IRect2D& rect, int32_t tile,
                     const TilePixels& source, const IRect2D& clip, const TileBlend& blend,
                     CHANNEL_WRITE_MODE mode) {
    const IRect2D area = rect.intersect(clip);
    if (area.isEmpty()) return;
    if (blend.mbBlending)
        blendTilePixels(framebuffer, rect, tile, source, area, blend.mbGradientWeighted);

    const ChannelMask mask(mode);
    // A weight of 1 makes blendPixel() replace the pixel without using its old value.
    const float weight = blend.mbBlending ? blend.mfWeight : 1;
    const bool floats = framebuffer->getDataType() == FLOAT;
    for (int32_t y = area.mnY; y < area.bottom(); ++y) {
        // The source starts at the corner of the whole tile, not of the clipped area: for a tile
        // at 64 clipped to start at 70, the first column read is 6.
        const float4* const row = source.row(y - rect.mnY);
        for (int32_t x = area.mnX; x < area.right(); ++x) {
            char* const pixel = framebuffer->getPixel(x, y);
            const float4 value = inMemoryOrder(*framebuffer, row[x - rect.mnX]);
            if (floats)
                blendPixel(pixel, value, weight, mask);
            else
                blendPixel(pixel, framebuffer->getRest(x, y), value, weight, mask);
        }
    }
}

void blendPixelMasked(const float4& source, float4* destination, float weight,
                      CHANNEL_WRITE_MODE mode) {
    // Takes the channels in the order given, as there is no framebuffer to tell the layout.
    blendPixel(reinterpret_cast<char*>(destination), source, weight, ChannelMask(mode));
}

void storePixelMasked8(const uint8_t source[4], uint8_t destination[4], CHANNEL_WRITE_MODE mode) {
    constexpr uint32_t kOpaque = 0xFF000000;
    const ChannelMask mask(mode);
    uint32_t bytes;
    std::memcpy(&bytes, source, sizeof bytes);
    // The top byte is the fourth channel. It still has to pass the mask.
    BytePixel::store(reinterpret_cast<char*>(destination), bytes | (mask.mbOpaque ? kOpaque : 0),
                     mask);
}

void mergeViewAlpha(int32_t width, int32_t height, const TilePixels& first,
                    const TilePixels& second, float4* merged) {
    constexpr float kShareOfBoth = 0.75f; // what only one eye sees is a little clearer
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x, ++merged) {
            *merged = first.row(y)[x];
            const float a = merged->w, b = second.row(y)[x].w;
            // The colour is the first eye's. Alphas of 1 and 0 give 0.75, two of 0.4 stay 0.4, and
            // two of 1 stay 1.
            merged->w = std::min({kShareOfBoth * (a + b), std::max(a, b), 1.0f});
        }
}

void fillFramebufferRect(Framebuffer* framebuffer, const IRect2D& rect, const float4& color) {
    const __m128 value = inMemoryOrder(*framebuffer, color);
    const ChannelMask mask(WRITE_ALL);
    // Stores directly, so the rests of byte pixels and the tile's record stay as they were.
    withPixelKind(*framebuffer, [&]<class Pixel>(Pixel) {
        for (int32_t y = rect.mnY; y < rect.bottom(); ++y)
            for (int32_t x = rect.mnX; x < rect.right(); ++x)
                Pixel::store(framebuffer->getPixel(x, y), value, mask);
    });
}

} // namespace ZYN
