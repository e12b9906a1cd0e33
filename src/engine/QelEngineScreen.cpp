// Several views straight to the host's screen. They are mixed pixel by pixel, so every tile of the
// screen comes together in memory first.
#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelTemporarily.h"
#include "engine/QelEngine.h"
#include "engine/pixels/QelShowPicture.h"
#include "engine/plan/QelMainCamera.h"
#include "engine/plan/QelPlanFrame.h"
#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"
#include "records/engine/QelPostProcessing.h"

namespace {

// The picture in the pixels of the screen, which may show it at another size.
QelDrawBuffer FitToScreen(const QelDrawBuffer& buffer, const QelRect& screen) {
    const double across = double(WidthOf(screen)) / WidthOf(buffer.tileRect);
    const double down = double(HeightOf(screen)) / HeightOf(buffer.tileRect);
    const auto scaled = [](int length, double scale) { return int(std::lround(length * scale)); };
    const auto fit = [&](const QelRect& rect) {
        const int top = scaled(rect.top, down), left = scaled(rect.left, across);
        return QelRect{top, left, top + scaled(HeightOf(rect), down),
                       left + scaled(WidthOf(rect), across)};
    };
    QelDrawBuffer fitted = buffer;
    fitted.sceneSize = {std::max(scaled(buffer.sceneSize.height, down), 1),
                        std::max(scaled(buffer.sceneSize.width, across), 1)};
    fitted.tileRect = fit(buffer.tileRect);
    fitted.allTileRect = fit(buffer.allTileRect);
    fitted.bitsPerPixel = 8;
    return fitted;
}

} // namespace

QelPicturePlace QelEngine::ShowViewsOnScreen(const QelBoundRecord& bound,
                                             const QelGLTarget& target) {
    // The offscreen buffer has to hold the margins of a tile, too. The ray tracer has no such
    // limit, and goes on from pass to pass with the same tile.
    constexpr int kLargestTile = 1024;
    const bool drawsWithGL = fOpen->postProcessing & kQelPostProcessHasGL;
    const QelRect screen = bound.state->viewRect;
    const QelDrawBuffer whole = FitToScreen(bound.record->drawBuffer, screen);
    const int width = WidthOf(screen), height = HeightOf(screen);
    const int step = drawsWithGL ? kLargestTile : std::max(width, height);
    std::vector<uint8_t> pixels;
    for (int top = 0; top < height; top += step)
        for (int left = 0; left < width; left += step) {
            const QelRect part = {whole.tileRect.top + top, whole.tileRect.left + left,
                                  whole.tileRect.top + std::min(top + step, height),
                                  whole.tileRect.left + std::min(left + step, width)};
            QelDrawBuffer tile = whole;
            tile.tileRect = part;
            tile.rowBytes = 4 * WidthOf(tile.tileRect);
            pixels.assign(size_t(tile.rowBytes) * size_t(HeightOf(tile.tileRect)), 0);
            tile.pixels = pixels.data();
            const QelPicturePlace place = DrawViewsInMemory(bound, &tile);
            if (place != QelPicturePlace::kMemory) return place;
            glViewport(screen.left + left, screen.top + top, WidthOf(part), HeightOf(part));
            QelShowPicture(tile, target);
        }
    return QelPicturePlace::kFramebuffer;
}

QelPicturePlace QelEngine::DrawViewsInMemory(const QelBoundRecord& bound, QelDrawBuffer* tile) {
    const QelGLFramebufferGuard screen;
    QelDrawBuffer& buffer = bound.record->drawBuffer;
    const QelTemporarily<QelDrawBuffer> offscreen(buffer, *tile);
    QelFramePlan plan = QelPlanFrame(bound, AskGL(bound));
    plan.overlayToScreen = bound.record->overlayState.onScreenOverlay;
    std::optional<QelGLFrame> frame;
    if (plan.needsGL) frame.emplace(BeginGLFrame(bound, plan));
    const QelPicturePlace place =
        DrawViews(bound, plan, frame ? &*frame : nullptr, QelMakeMainCamera(bound));
    *tile = buffer;
    return place;
}
