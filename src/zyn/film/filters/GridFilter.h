#pragma once

#include "zyn/film/filters/FilmFilter.h"

namespace ZYN {

// Base of the filters with packets on a regular grid, row by row. They have one plane of pixels,
// which the second eye of an anaglyph overwrites.
class GridFilter : public FilmFilter {
public:
    void beginTile(int32_t x0, int32_t y0) override;
    bool packetInView(int32_t x, int32_t y, int view) const override;
    bool nextPacket(RayPacket4* packet, int32_t x, int32_t y, int view) override;
    const float4* getPixels(int) override { return &mPixels[indexOf(mnTileX, mnTileY)]; }
    int32_t getPixelStride() const override { return kRowPixels * sizeof(float4); }
    int32_t getTileBounds(int32_t x0, int32_t y0, float4* filmX, float4* filmY) const override;
    void getPacketPixel(int32_t* x, int32_t* y) const override;
    uint32_t getPacketNumber() const override;
    bool hasOnePixelPackets() const override { return mGrid.mnSpan == 1; }

protected:
    // Lengths are in pixels.
    struct Grid {
        float4 mSampleX = float4(0.0f); // the four samples of a packet, from its cell's corner
        float4 mSampleY = float4(0.0f);
        int32_t mnSpan = 1;   // the side of a block of pixels, which holds
        int32_t mnAcross = 1; // so many packets in a row
        int32_t mnDown = 1;   // and so many rows
        int32_t mnMargin = 0; // around the tile, where samples are taken as well
        int32_t mnSpare = 0;  // added to the tile's bounds on the right and below
    };

    explicit GridFilter(const Grid& grid) : mGrid(grid) {}

    // The buffer contains the tile and the surrounding pixels that its samples affect.
    static constexpr int32_t kBorder = 4;
    static constexpr int32_t kRowPixels = kBorder + kTileSize + kBorder;
    static constexpr int32_t kBufferPixels = kRowPixels * kRowPixels;

    // The buffer index of a pixel of the frame.
    int32_t indexOf(int32_t x, int32_t y) const {
        return (y - mnTileY + kBorder) * kRowPixels + x - mnTileX + kBorder;
    }

    Grid mGrid;
    int32_t mnTileX = 0;
    int32_t mnTileY = 0;
    int32_t mnTileWidth = 0;
    int32_t mnTileHeight = 0;
    float4 mPixels[kBufferPixels];

    // The positions of the latest packet's samples in the frame.
    float4 mSampleX = float4(0.0f);
    float4 mSampleY = float4(0.0f);

private:
    // Of packets.
    int32_t mnColumns = 0;
    int32_t mnRows = 0;
    int32_t mnColumn = 0;
    int32_t mnRow = 0;
};

} // namespace ZYN
