#include "engine/views/QelCameraView.h"

#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "engine/plan/QelSideLook.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/cut/QelCutSides.h"
#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"

namespace {

void LogVolume(const QelBoundRecord& bound) {
    if (QelDrawsFacesIn(bound.state->currentRenderSettings, k3DStyleVolumeFromSurface)) {
        QelLogPrint("Volume From Surface rendering starting!...\n");
    } else if (bound.state->currentRenderSettings.renderVolume && !QelSceneIsVolume(bound.scene)) {
        QelLogPrint("ERROR:\nVolume Render Settings - 1\nMesh as volume flag - 0\n");
        QelLogPrint("\t\t==> Volume rendering impossible, bailing!\n");
    }
}

} // namespace

QelPicturePlace QelCameraView::Draw(const QelGLView& view, QelDrawBuffer& into) {
    if (QelShowsVolume(fBound)) {
        if (!fFrame) {
            QelLogPrint("--- Volume Rendering NOT SUPPORTED!\n");
            QelLogPrint("!Volume rendering failed, returning empty buffer!\n");
            return QelPicturePlace::kNowhere;
        }
        LogVolume(fBound);
        fFrame->renderer.DrawVolumes(fFrame->PassFor(view));
        return QelPicturePlace::kFramebuffer;
    }
    const QelRect tile = view.camera->GetTileRect();
    if (tile.left >= tile.right || tile.top >= tile.bottom) {
        QelLogPrint("RenderCameraView(): No pixels will be produced by rendering [%d %d][%d %d]\n",
                    tile.left, tile.right, tile.bottom, tile.top);
        return QelPicturePlace::kNowhere;
    }

    if (fFrame && QelDrawnStylePass::GetGraphFile(fBound.state->currentRenderSettings.face_style)) {
        DrawStyle(view);
        return QelPicturePlace::kFramebuffer;
    }
    if (fFrame && !LiesOverPicture()) fFrame->renderer.DrawBackground(fFrame->PassFor(view));
    QelRenderState& state = *fBound.state;
    state.focusDepth = view.camera->GetDepthAtFraction(state.focusFraction);
    return DrawLayers(QelPlanLayers(fBound, view, fGL, into.bitsPerPixel == 32), view, into);
}

bool QelCameraView::LiesOverPicture() const {
    return fPlan.overlayToScreen ||
           fBound.state->currentRenderSettings.face_style == k3DStyleRaytraceOverlay;
}

void QelCameraView::DrawStyle(const QelGLView& view) {
    try {
        fDrawnStyles.Draw(fBound, *fFrame, view,
                          [this](const QelGLView& nodeView, QelRenderState& state) {
                              DrawForNode(nodeView, state);
                          });
    } catch (const qel_exception& exception) {
        QelLogPrint("ERROR!!!!: Multi-pass rendering threw %d, badness....\n", exception.code);
        throw;
    }
    // The controls over the picture have to know how far away the scene is.
    QelRenderState depth = *fBound.state;
    depth.currentRenderSettings.face_style = k3DStyleDepthNoColor;
    depth.currentRenderSettings.render_edges = depth.currentRenderSettings.render_points = 0;
    DrawForNode(view, depth);
}

void QelCameraView::DrawForNode(const QelGLView& view, QelRenderState& state) {
    QelGLFrame frame = *fFrame;
    frame.scene.state = &state;
    const QelRect tile = view.camera->GetTileRect();
    frame.target.width = WidthOf(tile);
    frame.target.height = HeightOf(tile);
    // On the screen the finished picture is laid over what is there, by how much it covers.
    if (!fBound.record->drawBuffer.pixels) frame.target.keepsTransmittance = false;
    const std::vector<QelCutSide> sides = QelGetSurfaceSides(*fBound.state, *view.camera);
    // A node without settings of its own inherits the drawn style, which would run the graph again.
    QelRenderSettings& current = state.currentRenderSettings;
    if (QelDrawnStylePass::GetGraphFile(current.face_style)) current.face_style = k3DStyleSmooth;
    if (current.face_style == k3DStyleSmooth) frame.renderer.DrawBackground(frame.PassFor(view));
    for (const QelCutSide& side : sides) {
        QelGLView sideView = view;
        sideView.cut = side.cut;
        QelRenderSettings look = current;
        const bool isNegative = side.settings == &fBound.state->contextRenderSettings;
        sideView.showsGround = !isNegative;
        if (isNegative && !side.settings->render_faces) look.render_faces = 0;
        if (current.unlitOverride) look.face_style = k3DStyleUnlitTexture;
        frame.renderer.DrawSide(frame.PassFor(sideView),
                                QelCollectSideLook(look, look.passParameter, state.renderQuality));
    }
}
