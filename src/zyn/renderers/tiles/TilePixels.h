// Writes the pixels of a finished tile to the framebuffer.
#pragma once

#include "zyn/framebuffer/ChannelWriteMode.h"
#include "zyn/math/IRect2D.h"
#include "zyn/math/Vector.h"

namespace ZYN {

class Framebuffer;

// A block of RGBA pixels.
struct TilePixels {
    const float4* mpFirst;
    int32_t mnStride; // in bytes, from one row to the next

    const float4* row(int32_t y) const {
        return reinterpret_cast<const float4*>(reinterpret_cast<const char*>(mpFirst) +
                                               int64_t(y) * mnStride);
    }
};

// How a pass is combined with the framebuffer's contents.
struct TileBlend {
    bool mbBlending = false;         // else it replaces that
    float mfWeight = 1;              // the pass's share
    bool mbGradientWeighted = false; // changes count less where the image has edges
};

// Writes the part of the tile inside `clip`; both rectangles are relative to the framebuffer, which
// must contain the tile. A blended pass also stores the largest change in the tile's record. Pixels
// that aren't blended are copied bit for bit, since they may not be numbers.
void writeTilePixels(Framebuffer* framebuffer, const IRect2D& rect, int32_t tile,
                     const TilePixels& source, const IRect2D& clip, const TileBlend& blend,
                     CHANNEL_WRITE_MODE mode);

// Only stores the largest change that blending the tile would make.
void blendTilePixels(Framebuffer* framebuffer, const IRect2D& rect, int32_t tile,
                     const TilePixels& source, const IRect2D& clip, bool gradientWeighted);

// Writes one pixel in the channels of the mode: blended, or unchanged with four bytes.
void blendPixelMasked(const float4& source, float4* destination, float weight,
                      CHANNEL_WRITE_MODE mode);
void storePixelMasked8(const uint8_t source[4], uint8_t destination[4], CHANNEL_WRITE_MODE mode);

// The first view's pixels with the combined alpha of both views, in rows without gaps. Call it
// after each eye has written its colours.
void mergeViewAlpha(int32_t width, int32_t height, const TilePixels& first,
                    const TilePixels& second, float4* merged);

// Fills a rectangle that is inside the framebuffer.
void fillFramebufferRect(Framebuffer* framebuffer, const IRect2D& rect, const float4& color);

} // namespace ZYN
