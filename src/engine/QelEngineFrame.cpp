// The way of one frame, from selector 101 to the pixels in the host's buffer.
#include <cmath>
#include <new>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "base/QelPaths.h"
#include "engine/QelEngine.h"
#include "engine/QelFrameTarget.h"
#include "engine/QelMainCamera.h"
#include "engine/QelPlanFrame.h"
#include "engine/QelPointProjection.h"
#include "engine/QelRenderPasses.h"
#include "engine/QelTemporarily.h"
#include "engine/QelViewComposer.h"
#include "math/QelScalar.h"
#include "records/RenderRecord.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/settings/QelRenderStateCamera.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

// What the frame would need and the engine doesn't have.
const char* FindMissingRenderer(const QelBoundRecord& bound) {
    if (bound.record->overlayState.overlayPass) return "controls";
    if (bound.state->currentRenderSettings.projection != QEL_PROJECT_SCREEN) return "texture space";
    return nullptr;
}

} // namespace

void QelEngine::Render(QelErrorCode* error) {
    *error = QEL_ERROR_NONE;
    if (!fBound.state) return;
    QelLogClearPrefix();
    QelLogPrint("\n******************** RENDERING STARTS *************************** ");
    try {
        RenderCall();
    } catch (const qel_exception& exception) {
        *error = exception.code;
    } catch (const std::bad_alloc&) {
        QelSetMemoryError(error);
    }
    QelLogClearPrefix();
    QelLogPrint(*error ? "\n********************  RENDERING BAILS !!!! *******************\n"
                       : "\n******************** RENDERING ENDS ***************************\n");
}

void QelEngine::RenderCall() {
    constexpr float kFlattestPixel = 0.0001f;
    QelRenderState& state = *fBound.state;
    QelRenderSettings& settings = state.currentRenderSettings;
    QelDrawBuffer& buffer = fBound.record->drawBuffer;
    fBound = QelReadSceneForFrame(fBound);

    if (settings.face_style == k3DProjectScreenCoords && settings.projection != QEL_PROJECT_UV) {
        state.useRaytracer = 1;
        QelProjectPoints(fBound, QelMakeMainCamera(fBound));
        return;
    }
    if (QelDrawsFacesIn(settings, k3DRenderMaterialPreview)) state.useRaytracer = 1;
    if (state.useRaytracer && !QelRenderStateIsRaytraced(state) &&
        settings.projection != QEL_PROJECT_UV) {
        QelAssertFailed(QEL_SOURCE_POSITION, "[ false ]",
                        "Attempt to do a non-raytrace with QMR; doesn't work anymore. -Vosk");
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    }
    QelCheckDrawBuffer(buffer);
    if (!(std::fabs(state.pixelAspectRatio) >= kFlattestPixel)) {
        QelLogPrint("ERROR: Bad Pixel Aspect Ratio!!!!\n");
        QelFillEmpty(buffer);
        return;
    }
    if (IsSwitchedOff()) {
        QelLogPrint(" DISABLED BY a cookie file, bailing!\n");
        return;
    }

    const bool drawnStyle = QelRenderStateUsesMultiPassGraph(state);
    const QelTemporarily<uint8_t> stereo(settings.stereoEnabled,
                                         drawnStyle ? 0 : settings.stereoEnabled);
    if (!state.useRaytracer && !fGLStarted && (fSkippedGL || !state.skipGL)) StartGL();
    const QelTemporarily<uint8_t> skipGL(state.skipGL, state.useRaytracer ? 1 : state.skipGL);
    try {
        RenderFrame();
    } catch (...) {
        QelFillEmpty(buffer);
        throw;
    }
}

bool QelEngine::IsSwitchedOff() const {
    if (fBound.record->overlayState.overlayPass) return QelMagicFileExists(kMarkerDisableOverlays);
    const QelRenderSettings& settings = fBound.state->currentRenderSettings;
    if (settings.face_style == k3DRenderMaterialPreview)
        return QelMagicFileExists(kMarkerDisableMaterialPreview);
    return settings.face_style == k3DStyleGeometryPreview &&
           QelMagicFileExists(kMarkerDisableGeometryPreview);
}

void QelEngine::RenderFrame() {
    QelRenderState& state = *fBound.state;
    const QelFramePlan plan = QelPlanFrame(fBound, fGL);
    if (!QelCanRender(fBound, fGL)) QelThrowMemoryError();
    for (int axis = 0; axis < 3; axis++) {
        float& scale = state.objectPlacement.scales[axis];
        scale = QelAwayFromZero(scale);
    }
    if (!QelValidateCameraPosition(state)) {
        QelLogPrint("Input Camera Validation Failure: BAILING!");
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    }

    if (const char* missing = FindMissingRenderer(fBound)) {
        QelLogPrint("There is no renderer for %s.\n", missing);
        return;
    }

    const QelGLCamera camera = QelMakeMainCamera(fBound);
    if (state.currentRenderSettings.face_style == k3DRenderMaterialPreview) {
        QelGLView view;
        view.camera = &camera;
        fRaytracePass.DrawMaterialPreview(fBound, view);
        return;
    }
    const QelPicturePlace place = DrawViews(plan, camera);
    if (place == QelPicturePlace::kNowhere) QelFillEmpty(fBound.record->drawBuffer);
}

QelPicturePlace QelEngine::DrawViews(const QelFramePlan& plan, const QelGLCamera& camera) {
    QelRenderState& state = *fBound.state;
    const QelRenderSettings& settings = state.currentRenderSettings;
    QelDrawBuffer& buffer = fBound.record->drawBuffer;
    QelCameraView cameraView(fBound, plan, fGL, fRaytracePass);
    QelGLView view;
    view.camera = &camera;

    if (settings.stereoEnabled && settings.stereoViewIndex > 0) {
        view.index = settings.stereoViewIndex - 1;
        view.count = settings.stereoType == k3DStereoRedBlue ? 2 : QelGetLenticularViewCount(state);
        QEL_ASSERT(view.index < view.count, "Invalid codepath");
        if (view.index >= view.count) return QelPicturePlace::kNowhere;
        const QelGLCamera eye = QelMakeEyeCamera(camera, view.index, view.count, settings);
        view.camera = &eye;
        return cameraView.Draw(view, buffer);
    }
    if (QelViewComposer::IsNeededFor(settings))
        return QelViewComposer(cameraView, state).Draw(camera, buffer);
    return cameraView.Draw(view, buffer);
}
