#include "zyn/film/filters/BoxFilter1x1Inc.h"

#include <algorithm>
#include <cmath>

#include "zyn/math/HalfTurns.h"
#include "zyn/samplers/SobolSequence.h"

namespace ZYN {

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

// A tile begins once for each eye, and the first eye's pixels are still needed after the second's.
// So each plane is cleared on first use in a new tile: a tile that is stopped halfway mustn't show
// the previous one.
float4* BoxFilter1x1Inc::getPlane(int eye) {
    if (mbTileBegan) clearPlane(eye);
    return mPlanes[eye == 1];
}

void BoxFilter1x1Inc::getPacketPixel(int32_t* x, int32_t* y) const {
    *x = mnTileX + mnPacketX;
    *y = mnTileY + mnPacketY;
}

bool BoxFilter1x1Inc::packetInView(int32_t x, int32_t, int view) const {
    return mViews.contains(x, view) || mViews.contains(x + 1, view);
}

// The positions of samples along one axis, from their pixels' left or upper edge: up to a pixel
// from the centre, and mostly near it.
static float4 PlaceInPixel(const float4& samples) {
    const float4 sine = samples * 2 - float4(1.0f);
    const float4 cosine = _mm_sqrt_ps(float4(1.0f) - sine * sine);
    const float4 fromMiddle = angleInHalfTurns(sine, cosine) * 2;
    return fromMiddle * 0.999f + float4(0.5005f); // never on a border between pixels
}

bool BoxFilter1x1Inc::nextPacket(RayPacket4* packet, int32_t x, int32_t y, int view) {
    if (mnPacketY >= mnTileHeight) return false;
    mnZoomFactor = 1; // every pixel gets a sample, so none has to serve its neighbours

    const uint4 columns = uint4{0, 1, 0, 1} + x, rows = uint4{0, 0, 1, 1} + y;
    const SobolSequence samples(hashNumbers(columns, rows));
    const auto sample = samples.sample2D(uint4{} + mnBlendIteration);
    // A column behind a lens shows all that the lens covers, and nothing beside it.
    const bool isBehindLens = mViews.mnViews > 1 && !mViews.mbSideBySide;
    const float4 placeX = isBehindLens ? sample.x : PlaceInPixel(sample.x);
    const float4 placeY = PlaceInPixel(sample.y);
    for (int i = 0; i < 4; ++i) {
        packet->mFilmX[i] = filmX(x + i % 2, placeX[i], view);
        packet->mFilmY[i] = filmY(y + i / 2, placeY[i]);
    }

    if (view != mViews.mnViews - 1) return true;
    mnPacketX += 2;
    if (mnPacketX >= mnTileWidth) {
        mnPacketX = 0;
        mnPacketY += 2;
    }
    return true;
}

// Premultiplied, like the blended passes.
static float4 ValueOf(const ShadedColor& result, float wavelength) {
    float4 value = result.mColor * result.mOpacity;
    if (result.mbDispersive) {
        // The tint depends on the wavelength that took this path; over all wavelengths it is white.
        const float f = wavelength;
        value *= float4(std::max(-f, 0.0f) * 4, (1 - std::abs(f)) * 2, std::max(f, 0.0f) * 4, 1);
    }
    value.w = result.meanOpacity();
    return value;
}

// Adds a sample to the pixels around it, less with distance.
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
        } else if (window.contains(column, row) && mViews.contains(column, view)) {
            float4& pixel = plane[(row - mnTileY) * kTileSize + column - mnTileX];
            pixel = mbBlending ? pixel + value : value;
        }
    }
}

int32_t BoxFilter1x1Inc::getTileBounds(int32_t x0, int32_t y0, float4* filmX, float4* filmY) const {
    const int32_t margin = 2 * mnZoomFactor;
    const float2 size = {1.0f / std::max(mRegionB.mnWidth, 1),
                         1.0f / std::max(mRegionB.mnHeight, 1)};
    const float left = x0 - mRegionB.mnX, top = y0 - mRegionB.mnY;
    const float right = left + kTileSize, bottom = top + kTileSize;
    const float marginX = mViews.mnViews * margin;
    *filmX = float4(left - marginX, right + marginX, right + marginX, left - marginX) * size.x;
    *filmY = float4(top - margin, top - margin, bottom + margin, bottom + margin) * size.y;
    return y0 + kTileSize + margin;
}

} // namespace ZYN
