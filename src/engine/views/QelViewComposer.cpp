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
#include "scene/settings/QelRenderTiles.h"

QelPicturePlace QelViewComposer::Draw(const QelGLCamera& camera, QelDrawBuffer& into) {
    if (!into.pixels) return QelPicturePlace::kNowhere;
    if (fFrame && into.bitsPerPixel > 8 && into.bitsPerPixel != 32)
        QelRefuse(fPlan.lens ? "More than 8 BPP requested for lenticular, bailing!"
                             : "More than 8 BPP requested for stereo & GL, bailing!");
    into.bitsPerPixel = 8;
    QelFillEmpty(into);
    const bool sideBySide = fPlan.lens && fPlan.lens->sideBySide;
    if (!sideBySide) return DrawMixed(camera, into);
    return IsRefined() ? DrawAllPasses(camera, into) : DrawSideBySide(camera, into);
}

bool QelViewComposer::IsRefined() const {
    return !fCameraView.IsFinishedEarly() && fBound.state->renderQuality == kRenderQualityFinal &&
           fPlan.isMixed;
}

QelPicturePlace QelViewComposer::DrawMixed(const QelGLCamera& camera, QelDrawBuffer& into) {
    const QelRenderSettings& settings = fBound.state->currentRenderSettings;
    const int count = fPlan.viewCount;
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
        QelGLCamera eye = QelMakeEyeCamera(camera, {index, count}, settings);
        eye.SetTileRect(tile);
        QelGLView view;
        view.camera = &eye;
        view.number = {index, count};
        view.share = {index, count};
        const std::optional<QelDrawBuffer> drawn = DrawView(view);
        if (!drawn) return QelPicturePlace::kNowhere;
        std::copy_n(drawn->channelPositions, 4, into.channelPositions);
        TakeView(into, *drawn, view.number);
    }
    return QelPicturePlace::kMemory;
}

void QelViewComposer::TakeView(QelDrawBuffer& picture, const QelDrawBuffer& view,
                               const QelViewNumber& number) {
    const bool isLeftEye = number.index == 1;
    switch (fBound.state->currentRenderSettings.stereoType) {
        case k3DStereoAlioscopy:
            return QelTakeAlioscopyColors(picture, view, number.index, fOpacities);
        case k3DStereoVerticalInterlaced:
            return QelTakeLensColumns(picture, view, number.index, number.count);
        case k3DStereoHorizontalInterlaced:
            return QelTakeRows(picture, view, isLeftEye);
        default:
            return QelTakeAnaglyphColors(picture, view, isLeftEye);
    }
}

QelPicturePlace QelViewComposer::DrawAllPasses(const QelGLCamera& camera, QelDrawBuffer& into) {
    constexpr int kPasses = 32;
    QelPicturePlace place;
    int& pass = fBound.state->progressivePass;
    const QelTemporarily<int> hostsPass(pass, 0);
    do { // also after a cancel in another part of the picture
        fCameraView.SetPass({pass, kPasses});
        place = DrawSideBySide(camera, into);
    } while (++pass < kPasses && IsRefined() && !fCameraView.IsCancelled());
    QelClearActiveTiles(&fBound.state->zuzTileStats);
    return place;
}

QelPicturePlace QelViewComposer::DrawSideBySide(const QelGLCamera& camera, QelDrawBuffer& into) {
    const QelRenderSettings& settings = fBound.state->currentRenderSettings;
    const std::vector<QelSideView> sides = QelMakeSideViews(camera, settings);
    for (const QelSideView& side : sides) {
        QelGLView view;
        view.camera = &side.eye;
        view.number = side.number;
        view.share = {int(&side - sides.data()), int(sides.size())};
        const std::optional<QelDrawBuffer> drawn = DrawView(view);
        if (!drawn) return QelPicturePlace::kNowhere;
        std::copy_n(drawn->channelPositions, 4, into.channelPositions);
        QelTakeStrip(into, *drawn, side.firstColumn, side.mirrored);
    }
    return QelPicturePlace::kMemory;
}

std::optional<QelDrawBuffer> QelViewComposer::DrawView(const QelGLView& view) {
    QelDrawBuffer buffer = fBound.record->drawBuffer;
    buffer.tileRect = view.camera->GetTileRect();
    buffer.allTileRect = view.camera->GetViewRect();
    buffer.sceneSize = view.camera->GetBase3DLayerSize();
    const int width = WidthOf(buffer.tileRect);
    const int height = HeightOf(buffer.tileRect);
    buffer.rowBytes = 4 * width;
    fPixels.assign(size_t(buffer.rowBytes) * size_t(height), 0);
    buffer.pixels = fPixels.data();

    if (view.number.count == 2)
        QelLogPrint(view.number.index ? ">> STEREO Rendering LEFT view %d x %d\n"
                                      : "\n>> STEREO Rendering RIGHT view %d x %d\n",
                    width, height);
    if (fFrame) {
        fFrame->target.width = width;
        QelClearView(*fBound.record, fFrame->target);
    }
    const QelPicturePlace place = fCameraView.Draw(view, buffer);
    if (place == QelPicturePlace::kNowhere) return std::nullopt;
    if (place == QelPicturePlace::kFramebuffer) QelReadBackColors(buffer, fFrame->postProcessing);
    return buffer;
}
