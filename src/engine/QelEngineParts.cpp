// A tile that is larger than OpenGL's offscreen buffer is drawn in parts, each a frame of its own.
#include <algorithm>
#include <cstring>

#include "base/QelMemory.h"
#include "engine/QelEngine.h"
#include "engine/pixels/QelFrameTarget.h"
#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"
#include "records/engine/QelPostProcessing.h"

namespace {

// The first multiple of `step` after `place`.
int NextBorder(int place, int step) {
    const int beyond = place % step;
    return place - beyond + (beyond < 0 ? 0 : step);
}

// The whole picture takes over the depth and the channel order of the part, which the frame chose.
void Insert(const QelDrawBuffer& part, QelDrawBuffer* whole) {
    const int pixelBytes = part.rowBytes / WidthOf(part.tileRect);
    const int rowBytes = pixelBytes * WidthOf(whole->tileRect);
    whole->rowBytes = whole->rowBytes < 0 ? -rowBytes : rowBytes;
    whole->bitsPerPixel = part.bitsPerPixel;
    std::copy_n(part.channelPositions, 4, whole->channelPositions);
    const int top = part.tileRect.top - whole->tileRect.top;
    const int left = part.tileRect.left - whole->tileRect.left;
    for (int row = 0; row < HeightOf(part.tileRect); row++)
        std::memcpy(whole->pixels + ptrdiff_t(top + row) * whole->rowBytes + left * pixelBytes,
                    part.pixels + ptrdiff_t(row) * part.rowBytes, size_t(part.rowBytes));
}

} // namespace

void QelEngine::RenderInParts(const QelBoundRecord& bound, const QelFramePlan& plan) {
    // A ray-traced picture is refined over several calls, which need the pixels of the whole tile.
    if ((plan.postProcessing & kQelPostProcessHasRaytracing) &&
        bound.state->renderQuality == kRenderQualityFinal)
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    constexpr int kLargestPart = 1024;
    const int views = plan.lens ? plan.lens->viewCount : 1;
    const int step = kLargestPart / views * views; // whole lenses need no extra columns
    QelDrawBuffer& buffer = bound.record->drawBuffer;
    const QelDrawBuffer given = buffer;
    QelDrawBuffer whole = buffer;
    QelFillEmpty(whole);
    const QelRect& tile = whole.tileRect;
    const int pixelBytes = buffer.bitsPerPixel == 32 ? 4 * sizeof(float) : 4;
    std::vector<uint8_t> pixels(size_t{kLargestPart} * kLargestPart * pixelBytes);
    // Each part may change them for the host, but not for the next part.
    QelRenderState& state = *bound.state;
    const QelRenderSettings settings = state.currentRenderSettings;
    const auto quality = state.renderQuality;
    for (int top = tile.top, bottom; top < tile.bottom; top = bottom) {
        bottom = std::min(top + kLargestPart, tile.bottom);
        for (int left = tile.left, right; left < tile.right; left = right) {
            right = std::min(NextBorder(left, step), tile.right);
            buffer = given;
            buffer.tileRect = {top, left, bottom, right};
            buffer.rowBytes = (right - left) * pixelBytes;
            buffer.pixels = pixels.data();
            state.currentRenderSettings = settings;
            state.renderQuality = quality;
            RenderFrame(bound);
            if (fOpen->place == QelPicturePlace::kNowhere) continue;
            ReadBack(bound);
            Insert(buffer, &whole);
        }
    }
    buffer = whole;
    fOpen->place = QelPicturePlace::kMemory;
}
