#include "engine/plan/QelSideBySide.h"

#include "math/shapes/QelRectangle.h"
#include "scene/settings/QelRenderTiles.h"

QelGLCamera QelMakeEyeCamera(const QelGLCamera& camera, const QelViewNumber& view,
                             const QelRenderSettings& settings) {
    return camera.MakeOffsetViewCamera(view.EyePosition(), settings);
}

bool QelIsSideBySide(uint32_t stereoType) {
    return stereoType == k3DStereoSideBySideParallel ||
           stereoType == k3DStereoSideBySideCrossEyed ||
           stereoType == k3DStereoSideBySideMirrorSplit;
}

std::vector<QelSideView> QelMakeSideViews(const QelGLCamera& camera,
                                          const QelRenderSettings& settings) {
    constexpr int kCount = 2;
    const QelRect picture = camera.GetViewRect();
    const QelTileBand first = QelComputeTileBand(0, kCount, picture, settings);
    const int width = first.end - first.start;
    std::vector<QelSideView> views;
    if (width < 1) return views;
    QelGLCamera::Strip strip = {
        .width = width,
        .gap = QelComputeTileBand(1, kCount, picture, settings).start - first.end,
        .left = first.start,
        .mirrored = false,
        .layerScale = float(width) / float(WidthOf(picture))};
    for (int place = 0; place < kCount; place++) {
        const bool crossed = settings.stereoType == k3DStereoSideBySideCrossEyed;
        const QelViewNumber number =
            crossed ? QelViewNumber{place, kCount} : QelViewNumber::FromLeft(place, kCount);
        QelGLCamera eye = QelMakeEyeCamera(camera, number, settings);
        strip.mirrored = settings.stereoType == k3DStereoSideBySideMirrorSplit && place % 2 == 0;
        const auto columns = eye.RestrictTileToViewStrip(place, strip);
        if (!columns || columns->count < 1) continue;
        views.push_back({eye, number, columns->tileBegin, columns->count, strip.mirrored});
    }
    return views;
}
