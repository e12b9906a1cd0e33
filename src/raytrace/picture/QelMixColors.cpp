#include "raytrace/picture/QelMixColors.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <algorithm>

#include "math/float4.h"
#include "scene/frame/QelPixelViews.h"

namespace {

float4* PixelOf(const ZYN::IFramebuffer& plane, int32_t x, int32_t y) {
    auto* row = static_cast<uint8_t*>(plane.getPixels()) + int64_t(y) * plane.getRowBytes();
    return reinterpret_cast<float4*>(row) + x;
}

template <class Change>
void ForEachPixel(const ZYN::IRect2D& area, Change change) {
    constexpr int32_t kOwnThread = 1 << 16; // as many pixels are worth a thread
    const int32_t rows = kOwnThread / std::max(area.mnWidth, 1) + 1;
    tbb::parallel_for(tbb::blocked_range<int32_t>(area.mnY, area.bottom(), rows),
                      [&](const auto& range) {
                          for (int32_t y = range.begin(); y < range.end(); ++y)
                              for (int32_t x = area.mnX; x < area.right(); ++x)
                                  change(x, y);
                      });
}

} // namespace

void QelGuessRedAndBlue(const QelColorPlanes& planes, const ZYN::IRect2D& area) {
    struct Step {
        int x, y;
        float share;
    };
    // From red to pixels that show the same view in green; from blue they lie on the other side.
    // On average they lie at the pixel itself, which keeps edges in their place.
    constexpr Step kSteps[] = {{0, 1, 0.625f}, {-1, -2, 0.25f}, {2, -1, 0.125f}};
    const auto guess = [&](int32_t x, int32_t y, int side) {
        float4 sum(0.0f);
        float shares = 0;
        for (const Step& step : kSteps) {
            const int32_t column = x + side * step.x, row = y + side * step.y;
            if (!area.contains(column, row)) continue;
            sum += *PixelOf(*planes[kQelGreenPlane], column, row) * step.share;
            shares += step.share;
        }
        return shares > 0 ? sum / float4(shares) : *PixelOf(*planes[kQelGreenPlane], x, y);
    };
    ForEachPixel(area, [&](int32_t x, int32_t y) {
        *PixelOf(*planes[0], x, y) = guess(x, y, 1);
        *PixelOf(*planes[2], x, y) = guess(x, y, -1);
    });
}

void QelMixColors(const QelColorPlanes& planes, const ZYN::IRect2D& tile,
                  ZYN::IFramebuffer* picture) {
    const ZYN::IRect2D held = {0, 0, planes[0]->getWidth(), planes[0]->getHeight()};
    ForEachPixel(tile, [&](int32_t x, int32_t y) {
        float4& pixel = *PixelOf(*picture, x - tile.mnX, y - tile.mnY);
        pixel = float4(0.0f);
        if (!held.contains(x, y)) return;
        const float4& red = *PixelOf(*planes[0], x, y);
        const float4& green = *PixelOf(*planes[1], x, y);
        const float4& blue = *PixelOf(*planes[2], x, y);
        // Highlights may be brighter than white, but no pixel is more than opaque.
        const float brightest = std::min(std::max({red.x, green.y, blue.z}), 1.0f);
        pixel = {red.x, green.y, blue.z, QelMixOpacities(red.w + green.w + blue.w, brightest)};
    });
}
