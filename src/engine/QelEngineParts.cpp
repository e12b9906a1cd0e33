// A tile that is larger than OpenGL's offscreen buffer is drawn in parts, each a frame of its own.
#include <algorithm>
#include <cstring>
#include <vector>

#include "base/QelMemory.h"
#include "base/QelTemporarily.h"
#include "engine/QelEngine.h"
#include "engine/pixels/QelFrameTarget.h"
#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"

namespace {

// The first multiple of `step` after `place`.
int NextBorder(int place, int step) {
    const int beyond = place % step;
    return place - beyond + (beyond < 0 ? 0 : step);
}

// Copies what both show. The picture takes over the depth and the channel order of the part, which
// the frame chose.
void Insert(const QelDrawBuffer& part, QelDrawBuffer* picture) {
    const int pixelBytes = part.rowBytes / WidthOf(part.tileRect);
    const int rowBytes = pixelBytes * WidthOf(picture->tileRect);
    picture->rowBytes = picture->rowBytes < 0 ? -rowBytes : rowBytes;
    picture->bitsPerPixel = part.bitsPerPixel;
    std::copy_n(part.channelPositions, 4, picture->channelPositions);
    const QelRect both = Intersection(part.tileRect, picture->tileRect).value_or(QelRect{});
    const auto rowOf = [&](const QelDrawBuffer& buffer, int row) {
        return buffer.pixels + ptrdiff_t(row - buffer.tileRect.top) * buffer.rowBytes +
               ptrdiff_t(both.left - buffer.tileRect.left) * pixelBytes;
    };
    for (int row = both.top; row < both.bottom; row++)
        std::memcpy(rowOf(*picture, row), rowOf(part, row), size_t(WidthOf(both) * pixelBytes));
}

std::vector<QelRect> Divide(const QelRect& tile, int views) {
    constexpr int kLargestPart = 1024;
    const int step = kLargestPart / views * views; // whole lenses need no extra columns
    std::vector<QelRect> parts;
    for (int top = tile.top, bottom; top < tile.bottom; top = bottom) {
        bottom = std::min(top + kLargestPart, tile.bottom);
        for (int left = tile.left, right; left < tile.right; left = right) {
            right = std::min(NextBorder(left, step), tile.right);
            parts.push_back({top, left, bottom, right});
        }
    }
    return parts;
}

} // namespace

void QelEngine::RenderInParts(const QelBoundRecord& bound, const QelFramePlan& plan) {
    QelDrawBuffer whole = bound.record->drawBuffer;
    QelFillEmpty(whole);
    const std::vector<QelRect> parts = Divide(whole.tileRect, plan.viewCount);
    // Each part may change them for the host, but not for the next part.
    QelRenderState& state = *bound.state;
    const QelRenderSettings settings = state.currentRenderSettings;
    const auto quality = state.renderQuality;
    const auto pass = state.progressivePass;
    for (int i = 0; i < int(parts.size()); ++i) {
        state.currentRenderSettings = settings;
        state.renderQuality = quality;
        state.progressivePass = pass;
        state.progressiveCounters[0] += i > 0; // only the first part begins a picture
        fRaytracePass.SetPart({i, int(parts.size())});
        RenderPart(bound, parts[size_t(i)], &whole);
    }
    bound.record->drawBuffer = whole;
    fOpen->place = QelPicturePlace::kMemory;
}

void QelEngine::RenderPart(const QelBoundRecord& bound, const QelRect& area,
                           QelDrawBuffer* picture) {
    QelDrawBuffer& buffer = bound.record->drawBuffer;
    QelDrawBuffer part = buffer;
    part.tileRect = area;
    part.rowBytes = WidthOf(area) * (buffer.bitsPerPixel == 32 ? 4 * int(sizeof(float)) : 4);
    std::vector<uint8_t> pixels(size_t(part.rowBytes) * size_t(HeightOf(area)));
    part.pixels = pixels.data();
    const QelTemporarily<QelDrawBuffer> inMemory(buffer, part);
    RenderFrame(bound);
    if (fOpen->place == QelPicturePlace::kNowhere) return;
    ReadBack(bound);
    Insert(buffer, picture);
}
