#include "engine/passes/QelControlsPass.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "engine/passes/QelGLFrame.h"
#include "engine/passes/QelOverlayScenes.h"
#include "engine/plan/QelSideBySide.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLContextManager.h"
#include "gl/context/QelGLGuards.h"
#include "gl/texturespace/QelUnitSquare.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelRectangle.h"
#include "overlay/QelItemBuffer.h"
#include "overlay/QelOverlayPass.h"
#include "overlay/widgets/ground/QelGround.h"
#include "records/RenderRecord.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/frame/QelBoundRecord.h"

namespace {

void SetViewport(const QelRect& rect) {
    glViewport(rect.left, rect.top, WidthOf(rect), HeightOf(rect));
}

// The host turns its canvas, and with it the view.
std::vector<QelOverlayView> GetViews(const QelBoundRecord& bound, const QelGLCamera& camera) {
    const QelRenderState& state = *bound.state;
    const QelRenderSettings& settings = state.currentRenderSettings;
    const QelRect& window = state.viewRect;
    if (!settings.stereoEnabled || !QelIsSideBySide(settings.stereoType)) {
        QelOverlayView whole = {camera, window};
        whole.camera.SetViewRotation(state.axisWidgetOffset.x);
        return {whole};
    }
    std::vector<QelOverlayView> views;
    for (const QelSideView& side : QelMakeSideViews(camera, settings)) {
        const int left = window.left + side.firstColumn;
        views.push_back(
            {side.eye, {window.top, left, window.bottom, left + side.columns}, side.mirrored});
    }
    return views;
}

QelOverlayInput InputFor(const QelBoundRecord& bound, const QelGLCamera& camera,
                         const QelOverlayState& overlay) {
    return {camera,       *bound.scene, *bound.displayList,
            *bound.state, overlay,      &bound.record->printSettings};
}

// Where the widget is drawn: the host's tile, or its window, whose picture stays.
QelRect ClearForAxisWidget(const RenderRecord& record) {
    const QelRect& tile = record.drawBuffer.tileRect;
    const bool onScreen = !record.drawBuffer.pixels;
    const QelRect place =
        onScreen ? record.renderState.viewRect : QelRect{0, 0, HeightOf(tile), WidthOf(tile)};
    SetViewport(place);
    const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glEnable(GL_SCISSOR_TEST);
    glScissor(place.left, place.top, WidthOf(place), HeightOf(place));
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    glClearColor(0, 0, 0, 0);
    glClearDepth(1);
    glClear(onScreen ? GL_DEPTH_BUFFER_BIT : GL_DEPTH_BUFFER_BIT | GL_COLOR_BUFFER_BIT);
    return place;
}

// The handles stand where the object does, and have its size.
QelGLCamera CameraForAxisWidget(const RenderRecord& record, const QelScene& widget) {
    constexpr QelBoundingBox9 kUnitBox = {-1, 1, 0, -1, 1, 0, -1, 1, 0};
    QelCameraSetup setup(widget, record.renderState);
    setup.referenceBox = widget.globalBoundingBox;
    setup.pixelAspectRatio = 1;
    QelGLCamera camera;
    camera.SetViewParameters(record.drawBuffer);
    camera.SetObjectTransform(record.renderState.objectPlacement, kUnitBox);
    camera.SetFromRenderState(setup);
    camera.SetViewRotation(-record.renderState.axisWidgetOffset.x);
    return camera;
}

} // namespace

QelGLOverlayRenderer& QelControlsPass::Renderer(const QelBoundRecord& bound) {
    if (!fRenderer)
        fRenderer = std::make_unique<QelGLOverlayRenderer>(bound.state->shaderProviderFunction);
    return *fRenderer;
}

void QelControlsPass::Draw(const QelBoundRecord& bound, const QelGLCamera& camera,
                           const QelGLFrame& frame, QelGLContextManager& context) {
    const auto sceneryFor = [&](const QelOverlayView& view) {
        QelOverlayScenery scenery = QelMakeOverlayScenery(frame, view.camera);
        if (bound.record->overlayState.printVolumeView)
            scenery.drawDepth = nullptr; // the picture's depth is still there
        return scenery;
    };
    QelDrawOverlayPass(Renderer(bound), *bound.record, GetViews(bound, camera),
                       {context, sceneryFor, QelMagicFileExists(kMarkerShowNormals)});
}

void QelControlsPass::DrawPrintVolume(const QelBoundRecord& bound, const QelGLCamera& camera,
                                      const QelGLFrame& frame,
                                      const std::function<void()>& drawScene) {
    if (!bound.displayList) return drawScene();
    QelGLOverlayRenderer& renderer = Renderer(bound);
    QelOverlayState overlay = bound.record->overlayState;
    QelOverlayInput input = InputFor(bound, camera, overlay);
    input.scenery = QelMakeOverlayScenery(frame, camera);
    input.scenery.drawDepth = nullptr; // the scene itself is drawn
    // The scene stands on the plate, and its shadows fall there. From below one sees it through the
    // plate.
    const auto ground = QelFindGround(camera, input.scene, input.state, input.print);
    const bool groundFirst = ground && !ground->below && !overlay.printVolumeDepthOnly;
    if (groundFirst && overlay.drawGroundPlane) {
        renderer.RenderGroundPlane(input);
        overlay.drawGroundPlane = 0;
    }
    drawScene();
    renderer.Render(input);
}

void QelControlsPass::DrawGroundPlane(const QelBoundRecord& bound, const QelGLCamera& camera,
                                      const QelGLFrame& frame) {
    if (!bound.displayList) return;
    QelOverlayInput input = InputFor(bound, camera, bound.record->overlayState);
    if (!QelIsRenderingVolume(bound)) input.scenery = QelMakeOverlayScenery(frame, camera);
    Renderer(bound).RenderGroundPlane(input);
}

void QelControlsPass::DrawTextureSpace(const QelBoundRecord& bound, const QelGLCamera& camera,
                                       const QelGLFrame& frame, QelGLContextManager& context,
                                       const std::function<void()>& drawFaces) {
    const QelRenderState& state = *bound.state;
    const QelOverlayState& overlay = bound.record->overlayState;
    if (state.currentRenderSettings.face_style == k3DStyleFaceIDs &&
        !bound.record->drawBuffer.pixels) {
        if (const auto loan = context.BorrowExtraBuffer())
            QelDrawItemBuffer(*loan, state.itemBuffer, 0, [&] {
                SetViewport(state.viewRect);
                drawFaces();
            });
        return;
    }
    drawFaces();
    if (!overlay.crosshairOnly || !overlay.drawCrosshair) return;
    QelGLView view;
    view.camera = &camera;
    const QelUnitSquare square(frame.PassFor(view));
    Renderer(bound).RenderCrosshair(overlay, {0, 0, frame.target.height, frame.target.width});
}

void QelControlsPass::DrawAxisWidget(const QelBoundRecord& bound) {
    RenderRecord& record = *bound.record;
    QelWidgetRenderSettings& settings = record.overlayState.currentWidgetRenderSettings;
    const QelScene* widget = settings.axisWidgetScene;
    if (!widget || !settings.axisWidgetGeometry) return;
    if (CountFlatAxes(widget->globalBoundingBox) > 0) {
        QelLogPrint("ERROR: Bounding box of the widget geometry doesn't check out, bailing!..\n");
        return;
    }
    const QelGLAttributeGuard scissor(GL_SCISSOR_BIT); // wide lines end with the view
    const QelRect place = ClearForAxisWidget(record);
    const bool keys = bound.state->currentRenderSettings.face_style == k3DStyleFaceIDs;
    const auto directions = Renderer(bound).RenderAxisWidget(
        record.overlayState, *bound.state, CameraForAxisWidget(record, *widget), place, keys);
    if (!directions) return;
    std::ranges::copy(directions->axes, settings.axisScreenDeltas);
    std::ranges::copy(directions->discs, settings.rotationDiscScreenOffsets);
}

void QelControlsPass::ReleaseGLResources() {
    if (fRenderer) fRenderer->ReleaseGLResources();
}

void QelControlsPass::Withdraw(RenderRecord* record) {
    if (fRenderer && record) QelWithdrawControls(*fRenderer, *record);
}
