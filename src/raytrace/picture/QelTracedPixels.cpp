#include "raytrace/picture/QelTracedPixels.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <algorithm>
#include <cstring>

#include "math/float4.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelDrawBuffer.h"

namespace {

constexpr int32_t kBytesOfFloats = sizeof(float4);
constexpr int32_t kBytesOfBytes = 4;

constexpr uint16_t kRedFirst[4] = {0, 1, 2, 3};
constexpr uint16_t kBlueFirst[4] = {2, 1, 0, 3};

float4 Straight(const float4& color) {
    const float alpha = color.w;
    return alpha > 0 ? color / float4(alpha, alpha, alpha, 1) : color;
}

void StoreBytes(const float4& color, const uint16_t positions[4], uint8_t* pixel) {
    const float4 scaled = Min(Max(color, float4(0.0f)), float4(1.0f)) * 255 + float4(0.5f);
    for (int channel = 0; channel < 4; ++channel)
        pixel[positions[channel]] = uint8_t(scaled[channel]);
}

void StoreFloats(const float4& color, const uint16_t positions[4], uint8_t* pixel) {
    float channels[4];
    for (int channel = 0; channel < 4; ++channel)
        channels[positions[channel]] = color[channel];
    memcpy(pixel, channels, sizeof channels);
}

} // namespace

bool QelSettleTracedFormat(QelDrawBuffer* target, bool faceIDs, bool redFirst) {
    const int64_t width = int64_t(target->tileRect.right) - target->tileRect.left;
    const bool floats = target->bitsPerPixel == 32 && !faceIDs &&
                        (!target->pixels || target->rowBytes >= width * kBytesOfFloats);
    if (!floats && target->pixels && target->rowBytes < width * kBytesOfBytes) return false;
    if (faceIDs || (target->bitsPerPixel == 32 && !floats))
        target->rowBytes = int32_t(width * kBytesOfBytes);
    std::copy_n(floats && redFirst ? kRedFirst : kBlueFirst, 4, target->channelPositions);
    return true;
}

void QelCopyTracedPixels(const ZYN::IFramebuffer& plane, int32_t x, int32_t y,
                         QelTracedColors colors, const QelDrawBuffer& target) {
    const QelRect& tile = target.tileRect;
    const int32_t width = WidthOf(tile), height = HeightOf(tile);
    if (!target.pixels || width < 1 || height < 1) return;
    const int32_t first = std::clamp(-x, 0, width);
    const int32_t end = std::clamp(plane.getWidth() - x, first, width);

    const bool floats =
        target.bitsPerPixel == 32 && target.rowBytes >= int64_t(width) * kBytesOfFloats;
    const int32_t pixelBytes = floats ? kBytesOfFloats : kBytesOfBytes;
    const auto copyRow = [&](int32_t row) {
        uint8_t* pixel = target.pixels + int64_t(row) * target.rowBytes;
        const bool isInPlane = y + row >= 0 && y + row < plane.getHeight();
        if (!isInPlane || end - first < width) memset(pixel, 0, size_t(width) * pixelBytes);
        if (!isInPlane) return;
        const auto* source = static_cast<const uint8_t*>(plane.getPixels()) +
                             int64_t(y + row) * plane.getRowBytes() +
                             (int64_t(x) + first) * kBytesOfFloats;
        pixel += int64_t(first) * pixelBytes;
        for (int32_t column = first; column < end; ++column, source += kBytesOfFloats) {
            if (colors == QelTracedColors::FaceIDs) {
                memcpy(pixel, source, kBytesOfBytes);
                pixel += pixelBytes;
                continue;
            }
            float4 color = *reinterpret_cast<const float4*>(source);
            if (colors == QelTracedColors::Premultiplied) color = Straight(color);
            (floats ? StoreFloats : StoreBytes)(color, target.channelPositions, pixel);
            pixel += pixelBytes;
        }
    };
    constexpr int32_t kOwnThread = 1 << 16; // as many pixels are worth a thread
    tbb::parallel_for(tbb::blocked_range<int32_t>(0, height, kOwnThread / std::max(width, 1) + 1),
                      [&](const auto& rows) {
                          for (int32_t row = rows.begin(); row < rows.end(); ++row)
                              copyRow(row);
                      });
}
