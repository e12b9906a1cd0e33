#include "zyn/film/filters/GridFilter.h"

#include <algorithm>

namespace ZYN {

void GridFilter::setSize(int32_t width, int32_t height, int32_t, bool) {
    mnWidth = width;
    mnHeight = height;
}

void GridFilter::beginTile(int32_t x0, int32_t y0) {
    mnTileX = x0;
    mnTileY = y0;
    mnTileWidth = std::min(mnWidth - x0, kTileSize);
    mnTileHeight = std::min(mnHeight - y0, kTileSize);
    const auto blocks = [this](int32_t pixels) {
        return (pixels + 2 * mGrid.mnMargin + mGrid.mnSpan - 1) / mGrid.mnSpan;
    };
    mnColumns = blocks(mnTileWidth) * mGrid.mnAcross;
    mnRows = blocks(mnTileHeight) * mGrid.mnDown;
    mnColumn = mnRow = 0;
    std::ranges::fill(mPixels, float4(0.0f));
}

bool GridFilter::nextPacket(RayPacket4* packet, int32_t, int32_t, int) {
    if (mnRow >= mnRows) return false;
    // From whole numbers each time: added up, tiny steps would drift into the next pixel.
    const auto corner = [this](int32_t start, int32_t packets, int32_t packetsInBlock) {
        return float4(static_cast<float>(start - mGrid.mnMargin) +
                      static_cast<float>(packets * mGrid.mnSpan) / packetsInBlock);
    };
    const float4 x = corner(mnTileX, mnColumn, mGrid.mnAcross) + mGrid.mSampleX;
    const float4 y = corner(mnTileY, mnRow, mGrid.mnDown) + mGrid.mSampleY;
    packet->mFilmX = x / float4(static_cast<float>(mnWidth));
    packet->mFilmY = y / float4(static_cast<float>(mnHeight));
    if (++mnColumn == mnColumns) {
        mnColumn = 0;
        ++mnRow;
    }
    return true;
}

int32_t GridFilter::getTileBounds(int32_t x0, int32_t y0, float4* filmX, float4* filmY) const {
    const int32_t reach = kTileSize + mGrid.mnMargin + mGrid.mnSpare;
    const float left = x0 - mGrid.mnMargin, right = x0 + reach;
    const float top = y0 - mGrid.mnMargin, bottom = y0 + reach;
    *filmX = float4(left, right, right, left) / float4(static_cast<float>(mnWidth));
    *filmY = float4(top, top, bottom, bottom) / float4(static_cast<float>(mnHeight));
    return y0 + reach;
}

float4 GridFilter::meanRGBA(const RayPacket4& packet) {
    float4 color(0.0f);
    float alpha = 0;
    for (const ShadedColor& result : packet.mResults) {
        color += result.mColor * result.meanOpacity();
        alpha += result.meanOpacity();
    }
    if (alpha > 0) color = color / float4(alpha);
    color.w = alpha / 4;
    return color;
}

} // namespace ZYN
