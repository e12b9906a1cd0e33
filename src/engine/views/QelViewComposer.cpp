#include "engine/views/QelViewComposer.h"

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "base/QelTemporarily.h"
#include "engine/pixels/QelFrameTarget.h"
#include "engine/pixels/QelMixViews.h"
#include "engine/pixels/QelReadBack.h"
#include "engine/plan/QelSideBySide.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/passes/view/QelClearView.h"
#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"
#include "scene/settings/QelRenderStyles.h"
#include "scene/settings/QelRenderTiles.h"

namespace {

constexpr int kAlioscopyViews = 8;
constexpr int kPassesOfAllViews = 64;

int CountViews(const QelFramePlan& plan, uint32_t stereoType) {
    if (stereoType == k3DStereoAlioscopy) return kAlioscopyViews;
    return stereoType == k3DStereoVerticalInterlaced && plan.lens ? plan.lens->viewCount : 2;
}

void TakeView(QelDrawBuffer& picture, const QelDrawBuffer& view, uint32_t stereoType, int index,
              int count) {
    const bool isLeftEye = index == 1;
    switch (stereoType) {
        case k3DStereoAlioscopy:
            return QelTakeAlioscopyColors(picture, view, index);
        case k3DStereoVerticalInterlaced:
            return QelTakeLensColumns(picture, view, index, count);
        case k3DStereoHorizontalInterlaced:
            return QelTakeRows(picture, view, isLeftEye);
        default:
            return QelTakeAnaglyphColors(picture, view, isLeftEye);
    }
}

} // namespace

bool QelViewComposer::IsNeededFor(const QelRenderSettings& settings, bool withGL) {
    return settings.stereoEnabled &&
           (withGL || settings.stereoType == k3DStereoHorizontalInterlaced ||
            settings.stereoType == k3DStereoAlioscopy);
}

QelPicturePlace QelViewComposer::Draw(const QelGLCamera& camera, QelDrawBuffer& into) {
    if (!into.pixels) return QelPicturePlace::kNowhere;
    if (fFrame && fPlan.lens && into.bitsPerPixel > 8) {
        QelLogPrint("More than 8 BPP requested for lenticular, bailing!\n");
        return QelPicturePlace::kNowhere;
    }
    if (fFrame && into.bitsPerPixel > 8 && into.bitsPerPixel != 32)
        QelRefuse("More than 8 BPP requested for stereo & GL, bailing!");
    into.bitsPerPixel = 8;
    QelFillEmpty(into);
    const bool sideBySide = fPlan.lens && fPlan.lens->sideBySide;
    const QelPicturePlace place =
        sideBySide ? DrawSideBySide(camera, into) : DrawMixed(camera, into);
    // Further passes would begin anew.
    const QelTileStats& stats = fBound.state->zuzTileStats;
    if (stats.tilesActivePtr && IsRefined())
        std::fill_n(stats.tilesActivePtr, size_t(stats.tilesX) * size_t(stats.tilesY), 0);
    return place;
}

bool QelViewComposer::IsRefined() const {
    return !fCameraView.IsFinishedEarly() && fBound.state->renderQuality == kRenderQualityFinal &&
           QelRenderStateIsRaytraced(*fBound.state);
}

QelPicturePlace QelViewComposer::DrawMixed(const QelGLCamera& camera, QelDrawBuffer& into) {
    const QelRenderSettings& settings = fBound.state->currentRenderSettings;
    const int count = CountViews(fPlan, settings.stereoType);
    const int left = fPlan.lens ? fPlan.lens->leftPadding : 0;
    const int right = fPlan.lens ? fPlan.lens->rightPadding : 0;
    QelRect tile = into.tileRect;
    tile.left -= left;
    tile.right += right;
    for (int index = 0; index < count; index++) {
        if (fPlan.lens)
            QelLogPrint(
                "Lenticular padding (Camera %d/%d): %d to the left, %d  (to the right, old width "
                "%d, new padded width %d, columnTilingOffset %d\n",
                index + 1, count, left, right, WidthOf(into.tileRect), WidthOf(tile), left % count);
        QelGLCamera eye = QelMakeEyeCamera(camera, index, count, settings);
        eye.SetTileRect(tile);
        const Layer layer = DrawLayer(eye, index, count);
        if (layer.place != QelPicturePlace::kMemory) return layer.place;
        std::copy_n(layer.buffer.channelPositions, 4, into.channelPositions);
        TakeView(into, layer.buffer, settings.stereoType, index, count);
    }
    return QelPicturePlace::kMemory;
}

QelPicturePlace QelViewComposer::DrawSideBySide(const QelGLCamera& camera, QelDrawBuffer& into) {
    const QelRenderSettings& settings = fBound.state->currentRenderSettings;
    for (const QelSideView& view : QelMakeSideViews(camera, settings)) {
        const Layer layer = DrawLayer(view.eye, view.index, fPlan.lens->viewCount);
        if (layer.place != QelPicturePlace::kMemory) return layer.place;
        std::copy_n(layer.buffer.channelPositions, 4, into.channelPositions);
        QelTakeStrip(into, layer.buffer, view.firstColumn, view.mirrored);
    }
    return QelPicturePlace::kMemory;
}

QelViewComposer::Layer QelViewComposer::DrawLayer(const QelGLCamera& eye, int index, int count) {
    Layer layer = {QelPicturePlace::kNowhere, fBound.record->drawBuffer};
    QelDrawBuffer& buffer = layer.buffer;
    buffer.tileRect = eye.GetTileRect();
    buffer.allTileRect = eye.GetViewRect();
    buffer.sceneSize = eye.GetBase3DLayerSize();
    const int width = WidthOf(buffer.tileRect);
    const int height = HeightOf(buffer.tileRect);
    buffer.rowBytes = 4 * width;
    fPixels.assign(size_t(buffer.rowBytes) * size_t(height), 0);
    buffer.pixels = fPixels.data();

    if (count == 2)
        QelLogPrint(index ? ">> STEREO Rendering LEFT view %d x %d\n"
                          : "\n>> STEREO Rendering RIGHT view %d x %d\n",
                    width, height);

    QelGLView view;
    view.camera = &eye;
    view.index = index;
    view.count = count;
    const auto draw = [&] {
        if (fFrame) {
            fFrame->target.width = width;
            QelClearView(*fBound.record, fFrame->target);
        }
        layer.place = fCameraView.Draw(view, buffer);
        return layer.place == QelPicturePlace::kFramebuffer ||
               layer.place == QelPicturePlace::kMemory;
    };
    if (IsRefined()) {
        int& pass = fBound.state->progressivePass;
        const QelTemporarily<int> hostsPass(pass, 0);
        const int passes = std::max(kPassesOfAllViews / count, 1);
        for (int i = 0; i < passes && IsRefined(); i++) {
            pass = i;
            if (!draw()) return layer;
        }
    } else if (!draw()) {
        return layer;
    }
    if (layer.place == QelPicturePlace::kFramebuffer) {
        QelReadBackColors(buffer, fPlan.postProcessing);
        layer.place = QelPicturePlace::kMemory;
    }
    return layer;
}
