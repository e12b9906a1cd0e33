// The way of one frame, from selector 101 to the pixels in the host's buffer.
#include <cmath>
#include <new>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "base/QelPaths.h"
#include "engine/QelCameraView.h"
#include "engine/QelEngine.h"
#include "engine/QelFrameTarget.h"
#include "engine/QelPlanFrame.h"
#include "engine/QelPointProjection.h"
#include "engine/QelRenderPasses.h"
#include "engine/QelTemporarily.h"
#include "math/QelScalar.h"
#include "records/RenderRecord.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/settings/QelRenderStateCamera.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

bool IsGroundInView(const QelBoundRecord& bound) {
    constexpr float kInvisible = 0.9999f;
    if (bound.state->currentRenderSettings.face_style == k3DStyleDepth) return false;
    if (bound.record->overlayState.showGroundPlane) return true;
    if (!bound.groundPlane) return false;
    const QelMaterial* material = QelDLGetGroundPlaneMaterial(bound.displayList);
    return !material || material->transparency <= kInvisible;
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
        SetUpMainCamera();
        QelProjectPoints(fBound, fCamera);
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
    const QelTemporarily<bool> open(fRenderIsOpen, true);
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
    for (int axis = 0; axis < 3; axis++)
        QelClampAwayFromZero(&state.objectPlacement.scales[axis]);
    if (!QelValidateCameraPosition(state)) {
        QelLogPrint("Input Camera Validation Failure: BAILING!");
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    }

    SetUpMainCamera();
    if (state.currentRenderSettings.face_style == k3DRenderMaterialPreview) {
        QelGLView view;
        view.camera = &fCamera;
        fRaytracePass.DrawMaterialPreview(fBound, view);
        return;
    }
    if (DrawScene(plan) == QelPicturePlace::kNowhere) QelFillEmpty(fBound.record->drawBuffer);
}

void QelEngine::SetUpMainCamera() {
    if (!fBound.scene) QelThrowMemoryError();
    const QelRenderState& state = *fBound.state;
    QelCameraSetup setup(*fBound.scene, state);
    setup.groundInView = !state.useRaytracer && IsGroundInView(fBound);
    fCamera.SetObjectTransform(state.objectPlacement, state.initialBoundingBox);
    fCamera.SetViewParameters(fBound.record->drawBuffer);
    fCamera.SetFromRenderState(setup);
}

QelPicturePlace QelEngine::DrawScene(const QelFramePlan& plan) {
    const QelRenderSettings& settings = fBound.state->currentRenderSettings;
    const char* missing = nullptr;
    if (fBound.record->overlayState.overlayPass)
        missing = "controls";
    else if (settings.projection != QEL_PROJECT_SCREEN)
        missing = "texture space";
    if (missing) {
        QelLogPrint("There is no renderer for %s.\n", missing);
        return QelPicturePlace::kNowhere;
    }

    if (settings.stereoEnabled && settings.stereoViewIndex > 0) return DrawSingleView(plan);
    QelGLView view;
    view.camera = &fCamera;
    return QelCameraView(fBound, plan, fGL, fRaytracePass).Draw(view, fBound.record->drawBuffer);
}

QelPicturePlace QelEngine::DrawSingleView(const QelFramePlan& plan) {
    const QelRenderSettings& settings = fBound.state->currentRenderSettings;
    const int count =
        settings.stereoType == k3DStereoRedBlue ? 2 : QelGetLenticularViewCount(*fBound.state);
    const int index = settings.stereoViewIndex - 1;
    if (index >= count) {
        QelAssertFailed(QEL_SOURCE_POSITION, "[ false ]", "Invalid codepath");
        return QelPicturePlace::kNowhere;
    }
    const float position = 1 - 2.0f * static_cast<float>(index) / static_cast<float>(count - 1);
    const QelGLCamera eye = fCamera.MakeOffsetViewCamera(position, settings);
    QelGLView view;
    view.camera = &eye;
    view.index = index;
    view.count = count;
    return QelCameraView(fBound, plan, fGL, fRaytracePass).Draw(view, fBound.record->drawBuffer);
}
