/*
 * Walks a tile block by block and turns each packet's place in the grid into film positions.
 * beginTile lays out the grid and clears the pixels. The caller then passes the block's first
 * pixel from getPacketPixel to nextPacket, once for each view, and the call for the last view
 * moves on.
 */
#include "zyn/film/filters/GridFilter.h"

#include <algorithm>

namespace ZYN {

void GridFilter::beginTile(int32_t x0, int32_t y0) {
    mnTileX = x0;
    mnTileY = y0;
    mnTileWidth = std::min(mRegionA.right() - x0, kTileSize);
    mnTileHeight = std::min(mRegionA.bottom() - y0, kTileSize);
    const auto blocks = [this](int32_t pixels) {
        // Rounds up: 15 pixels in blocks of 2 without a margin need 8 blocks, the last of which
        // reaches past the tile.
        return (pixels + 2 * mGrid.mnMargin + mGrid.mnSpan - 1) / mGrid.mnSpan;
    };
    mnColumns = blocks(mnTileWidth) * mGrid.mnAcross;
    mnRows = blocks(mnTileHeight) * mGrid.mnDown;
    mnColumn = mnRow = 0;
    std::ranges::fill(mPixels, float4(0.0f));
}

void GridFilter::getPacketPixel(int32_t* x, int32_t* y) const {
    *x = mnTileX - mGrid.mnMargin + mnColumn / mGrid.mnAcross * mGrid.mnSpan;
    *y = mnTileY - mGrid.mnMargin + mnRow / mGrid.mnDown * mGrid.mnSpan;
}

uint32_t GridFilter::getPacketNumber() const {
    return mnRow % mGrid.mnDown * mGrid.mnAcross + mnColumn % mGrid.mnAcross;
}

bool GridFilter::packetInView(int32_t x, int32_t, int view) const {
    return mViews.contains(x, view) || mViews.contains(x + mGrid.mnSpan - 1, view);
}

bool GridFilter::nextPacket(RayPacket4* packet, int32_t x, int32_t y, int view) {
    if (mnRow >= mnRows) return false;
    // The cell's corner in its block, computed from whole numbers: adding up tiny steps would drift
    // into the next pixel.
    const auto corner = [this](int32_t packets, int32_t packetsInBlock) {
        // With 8 packets in a block of one pixel, packet 11 starts at 3 / 8 = 0.375.
        return static_cast<float>(packets % packetsInBlock * mGrid.mnSpan) / packetsInBlock;
    };
    const float4 inBlockX = float4(corner(mnColumn, mGrid.mnAcross)) + mGrid.mSampleX;
    const float4 inBlockY = float4(corner(mnRow, mGrid.mnDown)) + mGrid.mSampleY;
    for (int i = 0; i < 4; ++i) {
        const auto column = static_cast<int32_t>(inBlockX[i]);
        const auto row = static_cast<int32_t>(inBlockY[i]);
        packet->mFilmX[i] = filmX(x + column, inBlockX[i] - column, view);
        packet->mFilmY[i] = filmY(y + row, inBlockY[i] - row);
    }
    // Kept for filters that weigh samples by distance, so addPacket4 has to run before the next
    // packet is fetched.
    mSampleX = float4(static_cast<float>(x)) + inBlockX;
    mSampleY = float4(static_cast<float>(y)) + inBlockY;

    // The earlier views leave the position alone, so that all views get the same packet.
    if (view != mViews.mnViews - 1) return true;
    if (++mnColumn == mnColumns) {
        mnColumn = 0;
        ++mnRow;
    }
    return true;
}

int32_t GridFilter::getTileBounds(int32_t x0, int32_t y0, float4* filmX, float4* filmY) const {
    // Uses the full tile size, even where region A cuts the tile short.
    const int32_t reach = kTileSize + mGrid.mnMargin + mGrid.mnSpare;
    const float left = x0 - mGrid.mnMargin, right = x0 + reach;
    const float top = y0 - mGrid.mnMargin, bottom = y0 + reach;
    *filmX = (float4(left, right, right, left) - float4(static_cast<float>(mRegionB.mnX))) /
             float4(static_cast<float>(mRegionB.mnWidth));
    *filmY = (float4(top, top, bottom, bottom) - float4(static_cast<float>(mRegionB.mnY))) /
             float4(static_cast<float>(mRegionB.mnHeight));
    return y0 + reach;
}

} // namespace ZYN
