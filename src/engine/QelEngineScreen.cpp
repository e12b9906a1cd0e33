// Several views straight to the host's screen. They are mixed pixel by pixel, so the picture comes
// together in memory first.
#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelTemporarily.h"
#include "engine/QelEngine.h"
#include "engine/pixels/QelShowPicture.h"
#include "engine/plan/QelPlanFrame.h"
#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"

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

void QelEngine::ShowViewsOnScreen(const QelBoundRecord& bound, const QelFramePlan& plan,
                                  const QelGLCamera& camera) {
    const QelRect screen = bound.state->viewRect;
    if (WidthOf(screen) < 1 || HeightOf(screen) < 1) return; // the window is folded up
    QelDrawBuffer picture = FitToScreen(bound.record->drawBuffer, screen);
    QelCheckDrawBuffer(picture);
    picture.rowBytes = 4 * WidthOf(picture.tileRect);
    std::vector<uint8_t> pixels(size_t(picture.rowBytes) * size_t(HeightOf(picture.tileRect)));
    picture.pixels = pixels.data();
    {
        const QelGLFramebufferGuard back;
        const QelTemporarily<QelDrawBuffer> inMemory(bound.record->drawBuffer, picture);
        const QelTemporarily<QelRect> window(bound.state->viewRect, screen); // lines change it
        RenderFrame(bound);
        if (fOpen->place != QelPicturePlace::kMemory) return;
        picture = bound.record->drawBuffer;
    }
    const QelGLFrame frame = BeginGLFrame(bound, plan);
    QelShowPicture(picture, frame.target);
    if (plan.overlayToScreen) fControls.DrawGroundPlane(bound, camera, frame);
    fOpen->place = QelPicturePlace::kFramebuffer;
}
