#include "zyn/film/filters/BoxFilter1x1Inc.h"

#include <algorithm>
#include <cmath>

#include "zyn/core/Random.h"

namespace ZYN {

// Along each axis a pixel's samples fall into strata, which 64 passes visit in an order of its own.
static constexpr int32_t kStrata = 64;

// After so many passes the orders repeat.
static constexpr uint32_t kPassMask = 1023;

// All filters get the same orders: the passes of a tile may fall to different threads.
BoxFilter1x1Inc::BoxFilter1x1Inc() {
    SeedRandom15(1);
    mScrambler.init(kStrata, kStrata);
}

void BoxFilter1x1Inc::setSize(int32_t width, int32_t height, int32_t views, bool sideBySide) {
    mnWidth = width;
    mnViews = views;
    mbSideBySide = sideBySide;
    mRegionA = mRegionB = {0, 0, width, height};
}

void BoxFilter1x1Inc::beginTile(int32_t x0, int32_t y0) {
    mnTileX = x0;
    mnTileY = y0;
    mnTileWidth = std::min(mRegionA.right() - x0, kTileSize);
    mnTileHeight = std::min(mRegionA.bottom() - y0, kTileSize);
    mnPacketX = mnPacketY = 0;
    mbTileBegan = true;
}

void BoxFilter1x1Inc::clearPlane(int eye) {
    std::ranges::fill(mPlanes[eye == 1], float4(0.0f));
    mbTileBegan = false;
}

// A tile begins once for each eye, and the first eye's pixels are still wanted after the second's.
// So a plane is emptied when the new tile first asks for it: a tile that is stopped halfway must
// not show the one before.
float4* BoxFilter1x1Inc::getPlane(int eye) {
    if (mbTileBegan) clearPlane(eye);
    return mPlanes[eye == 1];
}

void BoxFilter1x1Inc::getPacketPixel(int32_t* x, int32_t* y) const {
    *x = mnTileX + mnPacketX;
    *y = mnTileY + mnPacketY;
}

bool BoxFilter1x1Inc::pixelInView(int32_t x, int view) const {
    if (!mbSideBySide) return x % mnViews == view;
    return x >= mnWidth * view / mnViews && x < mnWidth * (view + 1) / mnViews;
}

bool BoxFilter1x1Inc::packetInView(int32_t x, int32_t, int view) const {
    return pixelInView(x, view) || pixelInView(x + 1, view);
}

float2 BoxFilter1x1Inc::pixelSize() const {
    return {1.0f / std::max(mRegionB.mnWidth, 1), 1.0f / std::max(mRegionB.mnHeight, 1)};
}

// Where the views' image has what the column shows. Interleaved columns that lie behind one lens
// show the same place.
float BoxFilter1x1Inc::columnPosition(int32_t x, int view) const {
    if (mbSideBySide) {
        const int32_t left = mnWidth * view / mnViews;
        const int32_t right = mnWidth * (view + 1) / mnViews;
        return left == right ? 0 : static_cast<float>(x - left) / (right - left);
    }
    const int32_t columnInLens = (x % mnViews + mnViews) % mnViews;
    return (x - columnInLens + mnViews / 2 - mRegionB.mnX) * pixelSize().x;
}

// How far a packet's samples lie from their pixels' corners along one axis: up to `reach` pixels to
// both sides, and mostly near. The axes take the strata in orders of their own.
float4 BoxFilter1x1Inc::sampleOffsets(int32_t x, int32_t y, uint32_t axis, int32_t reach) const {
    const uint32_t pass = mnBlendIteration & kPassMask;
    float4 offsets;
    for (int i = 3; i >= 0; --i) {
        const int32_t column = x + i % 2, row = y + i / 2;
        const uint32_t pixel = (column & 7) + (row & 7) * 8;
        const uint32_t block = (column >> 3 & 7) + (row >> 3 & 7) * 8;
        const int32_t stratum =
            mScrambler.lookup(pixel, pass + axis * (kStrata / 2), block + pass / kStrata + axis);
        const float t = (stratum + RandomUnit()) / kStrata * 2 - 1;
        offsets[i] = std::asin(t) * (2 / kPi);
    }
    return offsets * (0.999f * reach) + float4(0.0005f); // never on a border between pixels
}

bool BoxFilter1x1Inc::nextPacket(RayPacket4* packet, int32_t x, int32_t y, int view) {
    if (mnPacketY >= mnTileHeight) return false;
    mnZoomFactor = 1; // every pixel gets a sample, so none has to serve its neighbours

    const float2 size = pixelSize();
    const float4 offsetX = sampleOffsets(x, y, 0, mnViews); // across the whole lens
    const float4 offsetY = sampleOffsets(x, y, 1, 1);
    const int32_t top = mbSideBySide ? 0 : mRegionB.mnY;
    for (int i = 0; i < 4; ++i) {
        packet->mFilmX[i] = columnPosition(x + i % 2, view) + size.x * offsetX[i];
        packet->mFilmY[i] = size.y * (y + i / 2 - top + offsetY[i]);
    }

    if (view != mnViews - 1) return true;
    mnPacketX += 2;
    if (mnPacketX >= mnTileWidth) {
        mnPacketX = 0;
        mnPacketY += 2;
    }
    return true;
}

// Premultiplied, as the passes are blended.
static float4 ValueOf(const ShadedColor& result, float wavelength) {
    float4 value = result.mColor * result.mOpacity;
    if (result.mbDispersive) {
        // The wavelength says which light took this way; over all of them the tint is white.
        const float f = wavelength;
        value *= float4(std::max(-f, 0.0f) * 4, (1 - std::abs(f)) * 2, std::max(f, 0.0f) * 4, 1);
    }
    value.w = result.meanOpacity();
    return value;
}

// A sample that serves the pixels around it, less the further away they are.
void BoxFilter1x1Inc::spread(float4* plane, const IRect2D& window, int32_t x, int32_t y,
                             const float4& value) {
    const int32_t zoom = mnZoomFactor;
    const IRect2D area =
        window.intersect(IRect2D::fromEdges(x - zoom + 1, y - zoom + 1, x + zoom, y + zoom));
    const auto share = [zoom](int32_t distance) {
        return 1 - static_cast<float>(std::abs(distance)) / zoom;
    };
    for (int32_t row = area.mnY; row < area.bottom(); ++row)
        for (int32_t column = area.mnX; column < area.right(); ++column)
            plane[(row - mnTileY) * kTileSize + column - mnTileX] +=
                value * (share(column - x) * share(row - y));
}

void BoxFilter1x1Inc::addPacket4(int32_t x, int32_t y, const RayPacket4& packet, int view,
                                 int eye) {
    float4* const plane = getPlane(eye);
    const IRect2D window = mRegionA.intersect({mnTileX, mnTileY, kTileSize, kTileSize});
    for (int i = 0; i < 4; ++i) {
        const int32_t column = x + i % 2, row = y + i / 2;
        const float4 value = ValueOf(packet.mResults[i], packet.mSampleValues[i]);
        if (mnZoomFactor != 1) {
            spread(plane, window, column, row, value);
        } else if (window.contains(column, row) && pixelInView(column, view)) {
            float4& pixel = plane[(row - mnTileY) * kTileSize + column - mnTileX];
            pixel = mbBlending ? pixel + value : value;
        }
    }
}

int32_t BoxFilter1x1Inc::getTileBounds(int32_t x0, int32_t y0, float4* filmX, float4* filmY) const {
    const int32_t margin = 2 * mnZoomFactor;
    const float2 size = pixelSize();
    const float left = x0 - mRegionB.mnX + 0.5f, top = y0 - mRegionB.mnY + 0.5f;
    const float right = left + kTileSize, bottom = top + kTileSize;
    const float marginX = mnViews * margin;
    *filmX = float4(left - marginX, right + marginX, right + marginX, left - marginX) * size.x;
    *filmY = float4(top - margin, top - margin, bottom + margin, bottom + margin) * size.y;
    return y0 + kTileSize + margin;
}

} // namespace ZYN
