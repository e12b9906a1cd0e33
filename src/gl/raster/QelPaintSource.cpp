#include "gl/raster/QelPaintSource.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/shapes/QelRectangle.h"

QelPaintSource::QelPaintSource(const QelDrawBuffer& image, const void* faceIDs, float faceIDScale)
    : fPixels(static_cast<const uint8_t*>(image.pixels)),
      fBytesPerPixel(image.bitsPerPixel / 8 * 4),
      fWidth(WidthOf(image.tileRect)),
      fHeight(HeightOf(image.tileRect)),
      fFaceIDs(static_cast<const uint32_t*>(faceIDs)),
      fScale(std::isfinite(faceIDScale) && faceIDScale > 0 ? faceIDScale : 1) {
    fFaceIDWidth = std::llround(double(fWidth) * fScale);
    fFaceIDHeight = std::llround(double(fHeight) * fScale);
    if (fFaceIDWidth < 1 || fFaceIDHeight < 1) fFaceIDs = nullptr;
    QEL_ASSERT(faceIDScale > 1e-2f && faceIDScale < 1e2f,
               "Preposterous faceID scale, reverse projection unhappy!", faceIDScale);
    if (!fFaceIDs) QelLogPrint("FACE ID Map not properly bound\n");
}

bool QelPaintSource::Write(const float4& place, uint8_t* pixel) const {
    if (!fPixels || !(place.z > 0)) return false; // behind the viewer
    const float x = place.x / place.z * float(fWidth) - 0.5f;
    const float y = place.y / place.z * float(fHeight) - 0.5f;
    // The four pixels round the place must lie in the image; NaN fails too.
    if (!(x >= 0 && y >= 0 && x < float(fWidth - 1) && y < float(fHeight - 1))) return false;
    if (!Shows(x, y)) return false;
    switch (fBytesPerPixel) {
        case 4:
            return WriteChannels<uint8_t>(x, y, place.w, pixel);
        case 8:
            return WriteChannels<uint16_t>(x, y, place.w, pixel);
        case 16:
            return WriteChannels<float>(x, y, place.w, pixel);
        default:
            return false;
    }
}

bool QelPaintSource::Shows(float x, float y) const {
    if (!fTakesFace) return true;
    if (!fFaceIDs) return false;
    if (fScale <= 1) return IsFace(int64_t(fScale * (x + 0.5f)), int64_t(fScale * (y + 0.5f)));
    // The pixel covers several face ids: one that fits is enough.
    const int64_t right = int64_t(fScale * (x + 1)), bottom = int64_t(fScale * (y + 1));
    for (int64_t row = int64_t(fScale * y); row <= bottom; ++row)
        for (int64_t column = int64_t(fScale * x); column <= right; ++column)
            if (IsFace(column, row)) return true;
    return false;
}

bool QelPaintSource::IsFace(int64_t x, int64_t y) const {
    x = std::min(x, fFaceIDWidth - 1);
    y = std::min(y, fFaceIDHeight - 1);
    return fTakesFace(fFaceIDs[y * fFaceIDWidth + x]);
}

template <typename Channel>
bool QelPaintSource::WriteChannels(float x, float y, float share, uint8_t* pixel) const {
    const int column = int(x), row = int(y);
    const float right = x - float(column), below = y - float(row);
    const Channel* texels =
        reinterpret_cast<const Channel*>(fPixels) + (int64_t(row) * fWidth + column) * 4;
    const auto load = [texels](int64_t offset) {
        const Channel* t = texels + offset;
        return float4(float(t[0]), float(t[1]), float(t[2]), float(t[3]));
    };
    const int64_t nextRow = int64_t(fWidth) * 4;
    const float4 above = load(0) + (load(4) - load(0)) * right;
    const float4 under = load(nextRow) + (load(nextRow + 4) - load(nextRow)) * right;
    float4 value = above + (under - above) * below;
    if (!(value.w > 1e-6f)) return false;
    value.w *= share;

    Channel* out = reinterpret_cast<Channel*>(pixel);
    if (value.w < float(out[3])) return false;
    for (int channel = 0; channel < 4; ++channel) {
        if constexpr (std::is_floating_point_v<Channel>)
            out[channel] = value[channel];
        else
            out[channel] = Channel(std::clamp(std::round(value[channel]), 0.0f,
                                              float(std::numeric_limits<Channel>::max())));
    }
    return true;
}
