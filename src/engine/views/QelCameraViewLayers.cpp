// How the layers of a view come together: what the lens blurs, and the sides of a cut that
// different renderers draw.
#include "engine/views/QelCameraView.h"

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "base/QelTemporarily.h"
#include "engine/pixels/QelShowPicture.h"
#include "engine/plan/QelSideLook.h"
#include "gl/camera/QelGLCamera.h"
#include "math/shapes/QelRectangle.h"
#include "records/engine/QelPostProcessing.h"
#include "scene/settings/QelRenderStyles.h"

bool QelCameraView::IsMixed() const {
    constexpr uint32_t kBoth = kQelPostProcessHasRaytracing | kQelPostProcessHasGL;
    return (fPlan.postProcessing & kBoth) == kBoth;
}

bool QelCameraView::HasLens(const QelGLCamera& camera) const {
    const QelRenderState& state = *fBound.state;
    const QelRenderSettings& settings = state.currentRenderSettings;
    return fFrame && std::fabs(state.focalBlur) > 1e-7f && !camera.IsOrthographic() &&
           !fPlan.overlayToScreen && !QelShowsExactColors(settings) &&
           !QelDrawsFacesIn(settings, k3DStyleDepth) && !QelRenderStateUsesMultiPassGraph(state);
}

QelPicturePlace QelCameraView::DrawThroughLens(const QelGLView& view, const DrawView& draw) {
    if (!HasLens(*view.camera)) return draw(view);
    QelPicturePlace place = QelPicturePlace::kNowhere;
    fFrame->renderer.DrawThroughLens(
        fFrame->PassFor(view), [&](const QelGLView& wider, const QelGLTarget& target) {
            const QelTemporarily<QelGLTarget> larger(fFrame->target, target);
            place = draw(wider);
        });
    return place;
}

bool QelCameraView::DrawsInFrame(const std::vector<QelCutSide>& sides,
                                 const QelDrawBuffer& into) const {
    return fFrame && (!into.pixels || std::ranges::any_of(sides, [&](const QelCutSide& side) {
               return fSidePass.UsesGL(*side.settings, into);
           }));
}

QelPicturePlace QelCameraView::DrawInFrame(QelGLView view, const QelCutSide& side,
                                           const QelDrawBuffer& tile) {
    const QelRenderSettings& settings = *side.settings;
    // The near side has a soft border, and the far one goes on below it.
    if (view.cut && IsMixed() && side.isFar) {
        const QelGLCamera& camera = *view.camera;
        const float blur = HasLens(camera) ? QelGetLargestBlur(camera, *fBound.state) : 0;
        view.cut->w += (1 + blur) * camera.GetPixelHeight(camera.GetSceneRange().distance);
    }
    QelDrawBuffer layer = tile;
    if (fSidePass.UsesGL(settings, tile)) {
        const auto draw = [&](const QelGLView& seen) {
            return fSidePass.Draw(seen, settings, layer);
        };
        return IsMixed() ? DrawThroughLens(view, draw) : draw(view);
    }
    QelLogPrint(tile.pixels
                    ? ">>>>>> Blending Raytraced & GL rendering in one pass. Warning: this will "
                      "not work for progressive raytracing! <<<<<<<\n"
                    : "+++++!!!Direct-to-screen raytracing!!!!...\n");
    if (tile.pixels && tile.bitsPerPixel > 8)
        QelLogPrint("!!! ERROR: With OpenGL+Raytracing combined, more than 8 BPP are requested!\n");
    // OpenGL has drawn the background.
    QelRenderState& state = *fBound.state;
    const QelTemporarily noPicture(state.backgroundImageCount,
                                   decltype(state.backgroundImageCount){});
    const QelTemporarily noSky(state.backgroundFromIBL, decltype(state.backgroundFromIBL){});
    layer.bitsPerPixel = 8;
    layer.rowBytes = 4 * WidthOf(tile.tileRect);
    std::vector<uint8_t> pixels(size_t(layer.rowBytes) * size_t(HeightOf(tile.tileRect)));
    layer.pixels = pixels.data();
    if (fSidePass.Draw(view, settings, layer) == QelPicturePlace::kNowhere)
        return QelPicturePlace::kNowhere;
    QelShowPicture(layer, fFrame->target);
    return QelPicturePlace::kFramebuffer;
}
