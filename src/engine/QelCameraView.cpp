#include "engine/QelCameraView.h"

#include "base/QelLog.h"
#include "engine/QelFrameTarget.h"
#include "engine/QelRenderPasses.h"
#include "gl/camera/QelGLCamera.h"
#include "scene/settings/QelCrossSection.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

bool ShowsVolume(const QelBoundRecord& bound) {
    const QelRenderState& state = *bound.state;
    return QelIsRenderingVolume(bound) ||
           QelDrawsFacesIn(state.currentRenderSettings, k3DStyleVolumeFromSurface) ||
           (state.clipPlane.enabled &&
            QelDrawsFacesIn(state.contextRenderSettings, k3DStyleVolumeFromSurface));
}

bool IsEyeOnPositiveSide(const QelGLCamera& camera, const float4& plane) {
    return camera.IsOrthographic() ? plane.z > 0 : plane.w > 0;
}

} // namespace

QelPicturePlace QelCameraView::Draw(const QelGLView& view, QelDrawBuffer& into) {
    if (ShowsVolume(fBound)) {
        QelLogPrint("--- Volume Rendering NOT SUPPORTED!\n");
        return QelPicturePlace::kNowhere;
    }
    const QelRect tile = view.camera->GetTileRect();
    if (tile.left >= tile.right || tile.top >= tile.bottom) {
        QelLogPrint("RenderCameraView(): No pixels will be produced by rendering [%d %d][%d %d]\n",
                    tile.left, tile.right, tile.bottom, tile.top);
        return QelPicturePlace::kNowhere;
    }

    if (fFrame) fFrame->renderer.DrawBackground(fFrame->PassFor(view));
    if (IsMixed()) return DrawSides(view, into);
    return DrawThroughLens(view, [&](const QelGLView& seen) { return DrawSides(seen, into); });
}

QelPicturePlace QelCameraView::DrawSides(const QelGLView& view, QelDrawBuffer& into) {
    const std::vector<Side> sides = GetSides(*view.camera);
    const bool inFrame = DrawsInFrame(sides, into);
    QelPicturePlace place = QelPicturePlace::kNowhere;
    for (const Side& side : sides) {
        QelGLView sideView = view;
        sideView.cut = side.cut;
        if (inFrame && &side != &sides.front()) {
            fFrame->renderer.DrawCut(fFrame->PassFor(sideView));
            if (place == QelPicturePlace::kNowhere) place = QelPicturePlace::kFramebuffer;
        }
        const QelPicturePlace drawn = inFrame ? DrawInFrame(sideView, side, into)
                                      : place != QelPicturePlace::kMemory
                                          ? fSidePass.Draw(sideView, *side.settings, into)
                                          : DrawOver(sideView, *side.settings, into);
        if (drawn != QelPicturePlace::kNowhere) place = drawn; // else the other side stays
        if (place == QelPicturePlace::kUnfinished) break;
    }
    return place;
}

std::vector<QelCameraView::Side> QelCameraView::GetSides(const QelGLCamera& camera) const {
    const QelRenderState& state = *fBound.state;
    const QelRenderSettings& current = state.currentRenderSettings;
    const QelRenderSettings& context = state.contextRenderSettings;
    const std::optional<float4> worldPlane = QelGetCrossSectionPlane(state);
    if (!worldPlane) return {{&current, std::nullopt}};

    // Two sides with the same look are one picture.
    const bool currentTraced = QelDrawsFacesIn(current, k3DStyleRayTraced);
    const bool contextTraced = QelDrawsFacesIn(context, k3DStyleRayTraced);
    if ((currentTraced && contextTraced) || QelRenderSettingsEqual(current, context))
        return {{&current, std::nullopt}};

    const float4 plane = QelTransformPlane(*worldPlane, camera.GetCameraTransform());
    Side positive{&current, plane}, negative{&context, -plane};
    // The host asks the ray tracer for its part only, and OpenGL for the rest.
    if (state.useRaytracer) return {currentTraced ? positive : negative};
    const bool seesPositive = IsEyeOnPositiveSide(camera, plane);
    (seesPositive ? negative : positive).isFar = true;
    if (seesPositive) return {negative, positive};
    return {positive, negative};
}

QelPicturePlace QelCameraView::DrawOver(const QelGLView& view, const QelRenderSettings& settings,
                                        QelDrawBuffer& picture) {
    if (!picture.pixels) return fSidePass.Draw(view, settings, picture);
    const QelRect& tile = picture.tileRect;
    QelDrawBuffer layer = picture;
    std::vector<uint8_t> pixels(size_t(std::abs(picture.rowBytes)) * (tile.bottom - tile.top));
    layer.pixels = pixels.data();
    layer.rowBytes = std::abs(picture.rowBytes);
    const QelPicturePlace place = fSidePass.Draw(view, settings, layer);
    if (place == QelPicturePlace::kNowhere) return QelPicturePlace::kMemory;
    QelLayOver(picture, layer);
    return place;
}
