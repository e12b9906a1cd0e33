// How a frame is made, from selector 101 to the pixels in the host's buffer.
#include <GL/glew.h>

#include <cmath>
#include <new>

#include "base/QelAssert.h"
#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "base/QelPaths.h"
#include "engine/QelEngine.h"
#include "engine/passes/QelPointProjection.h"
#include "engine/pixels/QelCross.h"
#include "engine/pixels/QelFrameTarget.h"
#include "engine/pixels/QelReadBack.h"
#include "engine/plan/QelDescribeFrame.h"
#include "engine/plan/QelFrameLog.h"
#include "engine/plan/QelFrameRecord.h"
#include "engine/plan/QelMainCamera.h"
#include "engine/plan/QelPlanFrame.h"
#include "engine/plan/QelSideBySide.h"
#include "engine/plan/QelSideLook.h"
#include "engine/views/QelViewComposer.h"
#include "gl/cut/QelCutSides.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/materials/QelSurfaceBinder.h"
#include "gl/passes/view/QelClearView.h"
#include "math/QelScalar.h"
#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/settings/QelRenderStateCamera.h"
#include "scene/settings/QelRenderStyles.h"
#include "scene/settings/QelRenderTiles.h"

namespace {

QelRect GetRenderArea(const QelDrawBuffer& buffer) {
    const QelRect& area = buffer.allTileRect;
    const bool isNamed = area.right > area.left && area.bottom > area.top;
    return isNamed && IsWithinReach(area) ? area : buffer.tileRect;
}

bool ShadesFaces(const QelRenderState& state) {
    const auto isShaded = [](const QelRenderSettings& settings) {
        return QelDrawsFacesIn(settings, k3DStyleSmooth) || QelDrawsFacesIn(settings, k3DStyleFlat);
    };
    return isShaded(state.currentRenderSettings) ||
           (state.clipPlane.enabled && isShaded(state.contextRenderSettings));
}

// In the set that the host takes single views from. It may be larger than what a picture of both
// eyes shows of it.
int CountSingleViews(const QelRenderState& state) {
    const uint32_t type = state.currentRenderSettings.stereoType;
    const bool showsBothEyes = type == k3DStereoHorizontalInterlaced || QelIsSideBySide(type);
    if (type == k3DStereoRedBlue || (showsBothEyes && state.viewCount == 2)) return 2;
    return QelGetLenticularViewCount(state);
}

bool MixesViews(const QelRenderSettings& settings) {
    return settings.stereoEnabled && settings.stereoViewIndex < 1 &&
           settings.projection == QEL_PROJECT_SCREEN;
}

// The ray tracer mixes views itself. But a pixel that shows several eyes has only one opacity, and
// to lay the near half of a cut scene over the far one takes one for each.
bool NeedsViewsApart(const QelRenderState& state) {
    const uint32_t type = state.currentRenderSettings.stereoType;
    return (type == k3DStereoRedBlue || type == k3DStereoAlioscopy) && QelIsInHalves(state);
}

// Parts of several numbers would name a face that isn't there: they come from the middle then.
bool MixesFaceIDs(const QelRenderSettings& settings) {
    const uint32_t type = settings.stereoType;
    return settings.face_style == k3DStyleFaceIDs && settings.stereoViewIndex < 1 &&
           type != k3DStereoHorizontalInterlaced && !QelIsSideBySide(type);
}

} // namespace

template <class Step>
void QelEngine::Guard(const char* name, QelErrorCode* error, Step step) {
    const auto report = [name](const char* kind, const char* file, int line, const char* text) {
        QelLogPrint("\nXXXXXXXXXXX - %s Try Block: %s: OpenGL error at %s:%d [%s]\n", name, kind,
                    file, line, text);
    };
    *error = QEL_ERROR_NONE;
    try {
        step();
    } catch (const qel_exception& exception) {
        *error = exception.code;
    } catch (const std::bad_alloc&) {
        QelSetMemoryError(error);
    } catch (const ExceptionOGL& exception) {
        report("OpenGL Exception", exception.file, exception.line, exception.message);
        if (exception.code == GL_OUT_OF_MEMORY) return QelSetMemoryError(error);
        GiveUp(error);
    } catch (const InternalException& exception) {
        report("Internal Exception", exception.file, exception.line, exception.condition);
        GiveUp(error);
    }
}

// ---- Opening and closing a render

void QelEngine::DoBeginRender(QelErrorCode* error) {
    Guard("Begin Render", error, [this] {
        if (!fBound.state) QelRefuse("There is no render record");
        StartGLWhenWanted();
        if (fGLStatus != GLStatus::kFailed) {
            Open();
            return fGL.Restore();
        }
        QelLogPrint(
            "!!!!!!!!!!!!! ERROR: An Exception was thrown previously, filling the buffer with X "
            "pattern and bailing!\n");
        constexpr uint32_t kOpaqueBlue = 0xFF0000FF;
        QelDrawCross(fBound.record->drawBuffer, kOpaqueBlue);
        QelRefuse("There are no pictures after a failure of OpenGL");
    });
}

void QelEngine::DoEndRender(QelErrorCode* error, bool readBack) {
    const struct Closing { // also after what Guard() doesn't know
        QelEngine& engine;
        ~Closing() { engine.Close(); }
    } closing{*this};
    Guard("Readback", error, [&, this] {
        if (readBack && fGLStatus != GLStatus::kFailed) ReadBack(fBound);
    });
    if (*error) QelFillEmpty(fBound.record->drawBuffer);
}

void QelEngine::Open() {
    if (!fOpen) fOpen.emplace();
    try {
        fOpen->hasContext = !fBound.state->useRaytracer && fGL.Activate();
    } catch (...) {
        Close(); // it may have half of a context
        throw;
    }
}

void QelEngine::Close() {
    fGL.Restore();
    fOpen.reset();
}

void QelEngine::ReadBack(const QelBoundRecord& bound) {
    if (!fOpen) return;
    QelDrawBuffer& buffer = bound.record->drawBuffer;
    if (fOpen->place == QelPicturePlace::kMemory)
        QelLogPrint(" >> NO READBACK, PASS RAYTRACED (%d rowbytes) << \n", buffer.rowBytes);
    if (fOpen->place != QelPicturePlace::kFramebuffer || !buffer.pixels) return;
    if (fGL.Context().NeedsNewContext() || !fGL.Activate())
        QelRefuse("The OpenGL context with the picture is gone");
    if (QelDrawsFacesIn(bound.state->currentRenderSettings, k3DStyleDepth))
        QelReadBackDepth(buffer);
    else
        QelReadBackColors(buffer, fOpen->postProcessing);
    if (QelDrawsFacesIn(bound.state->currentRenderSettings, k3DStyleUnlitTexture) &&
        QelMagicFileExists(kMarkerDumpGL)) {
        QelLogPrint("Dumping unlit UV FaceIDs\n");
        QelDumpBufferToRaw(buffer, "GL", k3DStyleUnlitTexture);
        if (buffer.rowBytes > 0) QelDumpBufferToPNG(&buffer, "GL", bound.state);
    }
}

// Opens a render for one call unless the host has opened one, and closes it on every way out.
class QelEngine::RenderScope {
public:
    explicit RenderScope(QelEngine& engine) : fEngine(engine), fIsOwn(!engine.fOpen) {
        engine.Open();
    }
    ~RenderScope() { fIsOwn ? fEngine.Close() : fEngine.fGL.Restore(); }
    RenderScope(const RenderScope&) = delete;
    RenderScope& operator=(const RenderScope&) = delete;

    void Finish(const QelBoundRecord& bound) {
        if (fIsOwn) fEngine.ReadBack(bound);
    }

private:
    QelEngine& fEngine;
    const bool fIsOwn;
};

// ---- One frame

void QelEngine::Render(QelErrorCode* error) {
    *error = QEL_ERROR_NONE;
    if (!fBound.state) return;
    QelLogFrameStart(fBound);
    Guard("Scene Render", error, [this] { RenderCall(); });
    QelLogFrameEnd();
    QelLogPrint(*error ? "\n********************  RENDERING BAILS !!!! *******************\n"
                       : "\n******************** RENDERING ENDS ***************************\n");
}

void QelEngine::RenderCall() {
    constexpr float kFlattestPixel = 0.0001f;
    if (fOpen) { // a refused frame must not show the one before it
        fOpen->place = QelPicturePlace::kNowhere;
        fOpen->postProcessing = 0;
    }
    QelRenderState& state = *fBound.state;
    const QelRenderSettings& settings = state.currentRenderSettings;
    const bool asksForPlaces =
        settings.face_style == k3DProjectScreenCoords && settings.projection != QEL_PROJECT_UV;
    // The host finds it set afterwards.
    if (asksForPlaces || QelDrawsFacesIn(settings, k3DRenderMaterialPreview))
        state.useRaytracer = 1;

    QelBoundRecord bound = QelReadSceneForFrame(fBound);
    if (state.meshRepairView) bound.repairColors = fRepairColors.Get(state.shaderProviderFunction);
    if (asksForPlaces) return QelProjectPoints(bound, QelMakeMainCamera(bound));

    const bool canBeDrawn = !state.useRaytracer || QelRenderStateIsRaytraced(state) ||
                            settings.projection == QEL_PROJECT_UV;
    QelDrawBuffer& buffer = fBound.record->drawBuffer;
    QelCheckDrawBuffer(buffer);
    if (!QEL_ASSERT(canBeDrawn, "The ray tracer doesn't know this style")) {
        QelFillEmpty(buffer);
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    }
    if (!(std::fabs(state.pixelAspectRatio) >= kFlattestPixel)) {
        QelLogPrint("ERROR: Bad Pixel Aspect Ratio!!!!\n");
        QelFillEmpty(buffer);
        return;
    }
    if (IsSwitchedOff()) {
        QelLogPrint(" DISABLED BY a cookie file, bailing!\n");
        return;
    }

    StartGLWhenWanted();
    try {
        QelFrameRecord frame(bound);
        CorrectForFrame(*frame.Bound().record);
        RenderScope scope(*this);
        fRaytracePass.BeginCall();
        RenderFrame(frame.Bound());
        RequireScreen(frame.Bound()); // the host may have closed its window meanwhile
        scope.Finish(frame.Bound());
        frame.AnswerPicture();
    } catch (...) {
        fGL.FrameFailed();
        QelFillEmpty(buffer);
        throw;
    }
}

void QelEngine::CorrectForFrame(RenderRecord& record) {
    QelRenderState& state = record.renderState;
    record.drawBuffer.allTileRect = GetRenderArea(record.drawBuffer);
    if (record.drawBuffer.pixels) record.overlayState.onScreenOverlay = 0;
    if (state.useRaytracer) state.skipGL = 1;
    if (MixesFaceIDs(state.currentRenderSettings)) state.currentRenderSettings.stereoEnabled = 0;
    // Controls are found where the last picture shows them, whose style the host changes for that.
    const bool findsControls = record.overlayState.overlayPass &&
                               state.currentRenderSettings.face_style == k3DStyleFaceIDs;
    fShowsDrawnStyle =
        QelRenderStateUsesMultiPassGraph(state) || (findsControls && fShowsDrawnStyle);
    if (fShowsDrawnStyle) {
        state.currentRenderSettings.stereoEnabled = 0;
        state.clipPlane.drawPlane = 0; // it stays off for the host
    }
    state.clipPlane = fLastCut.Correct(state.clipPlane);
    // The host reads the depths of both halves, whatever the other one looks like.
    if (record.drawBuffer.pixels && QelDrawsFacesIn(state.currentRenderSettings, k3DStyleDepth))
        state.contextRenderSettings.face_style = k3DStyleDepth;
}

bool QelEngine::IsSwitchedOff() const {
    if (fBound.record->overlayState.overlayPass) return QelMagicFileExists(kMarkerDisableOverlays);
    const QelRenderSettings& settings = fBound.state->currentRenderSettings;
    if (settings.face_style == k3DRenderMaterialPreview)
        return QelMagicFileExists(kMarkerDisableMaterialPreview);
    return settings.face_style == k3DStyleGeometryPreview &&
           QelMagicFileExists(kMarkerDisableGeometryPreview);
}

void QelEngine::RequireScreen(const QelBoundRecord& bound) const {
    if (QelGoesToScreen(*bound.record) && !(fOpen->hasContext && fGL.Context().HasScreen()))
        QelRefuse("The host lends no OpenGL context that shows the picture");
}

void QelEngine::RenderFrame(const QelBoundRecord& bound) {
    QelRenderState& state = *bound.state;
    if (fGLStatus == GLStatus::kFailed)
        QelRefuse("ERROR: Engine threw an exception earlier, rendering will be canceled!");
    const QelFramePlan plan = QelPlanFrame(bound, AskGL());
    if (!QelCanRender(bound, AskGL())) QelRefuse("The host's scene can't be drawn");
    RequireScreen(bound);
    for (int axis = 0; axis < 3; axis++) {
        float& scale = state.objectPlacement.scales[axis];
        scale = QelAwayFromZero(scale);
    }
    if (!QelValidateCameraPosition(state)) {
        QelLogPrint("Input Camera Validation Failure: BAILING!");
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    }

    const QelOverlayState& overlay = bound.record->overlayState;
    if (!overlay.overlayPass && !QelFitsOffscreenBuffer(plan, bound.record->drawBuffer))
        return RenderInParts(bound, plan);
    if (overlay.currentWidgetRenderSettings.drawAxisWidgetOnly) {
        if (!fOpen->hasContext) return;
        MakeRoomForPicture(bound, plan);
        fControls.DrawAxisWidget(bound);
        fOpen->place = QelPicturePlace::kFramebuffer;
        return;
    }
    QelLogPrint("Setting up MAIN CAMERA\n");
    const QelGLCamera camera = QelMakeMainCamera(bound);
    if (state.currentRenderSettings.face_style == k3DRenderMaterialPreview) {
        QelGLView view;
        view.camera = &camera;
        fRaytracePass.DrawMaterialPreview(bound, view);
        return;
    }
    if (overlay.overlayPass) {
        if (!fOpen->hasContext) return;
        // The picture below may be ray traced.
        UpdateGL(bound);
        fControls.Draw(bound, camera, BeginGLFrame(bound, plan), fGL.Context());
        return;
    }
    if (MixesViews(state.currentRenderSettings) && QelGoesToScreen(*bound.record))
        return ShowViewsOnScreen(bound, plan, camera);
    DrawPicture(bound, plan, camera);
}

void QelEngine::DrawPicture(const QelBoundRecord& bound, const QelFramePlan& plan,
                            const QelGLCamera& camera) {
    std::optional<QelGLFrame> frame;
    if (plan.needsGL && fOpen->hasContext) {
        QEL_ASSERT(bound.displayList, "Without a display list no model is drawn");
        QelLogPrint("DoInitialResourceCaching() call..\n");
        UpdateGL(bound);
        frame.emplace(BeginGLFrame(bound, plan));
        fOpen->postProcessing = frame->postProcessing;
    }
    QelGLFrame* const openFrame = frame ? &*frame : nullptr;
    const bool onScreen = bound.state->currentRenderSettings.projection == QEL_PROJECT_SCREEN;
    QelLogPrint("MAIN RENDERING \n");
    fOpen->place = onScreen ? DrawViews(bound, plan, openFrame, camera)
                            : DrawTextureSpace(bound, openFrame, camera);
    QelLogPrint("MAIN RENDERING FINISHED\n");
    if (onScreen && frame && plan.overlayToScreen && !bound.record->drawBuffer.pixels)
        fControls.DrawGroundPlane(bound, camera, *frame);
    if (fOpen->place == QelPicturePlace::kNowhere) QelFillEmpty(bound.record->drawBuffer);
}

// Passes draw what the caches hold, so the model of an earlier frame must leave them, too.
void QelEngine::UpdateGL(const QelBoundRecord& bound) {
    QelSceneInput scene = DescribeScene(bound);
    if (!QEL_ASSERT(bound.state->appData, "Without appData for its textures no model is drawn"))
        scene.displayList = nullptr;
    fGL.Update(scene, bound.record->drawBuffer);
}

QelSceneInput QelEngine::DescribeScene(const QelBoundRecord& bound) {
    QelSceneInput scene = QelDescribeScene(bound);
    scene.inBetween = &fInterpolator;

    fPreviewLights.clear();
    const QelLight* light = nullptr;
    if (bound.state->printPreview)
        light = fDefaultLights.ForPrintPreview();
    else if (QelRenderStatePreviewsMesh(*bound.state))
        light = fDefaultLights.ForScene();
    for (; light; light = light->next)
        fPreviewLights.push_back(light);
    scene.lights = fPreviewLights;
    return scene;
}

void QelEngine::MakeRoomForPicture(const QelBoundRecord& bound, const QelFramePlan& plan) {
    const QelDrawBuffer& buffer = bound.record->drawBuffer;
    if (!buffer.pixels) return;
    const auto [height, width] = QelGetOffscreenSize(plan, buffer);
    fGL.Context().BindOffscreenBuffers(width, height);
}

QelGLFrame QelEngine::BeginGLFrame(const QelBoundRecord& bound, const QelFramePlan& plan) {
    MakeRoomForPicture(bound, plan);
    const uint32_t postProcessing = QelPlanPostProcessing(bound, plan, AskGL().hasGlass);
    const QelGLTarget target =
        QelDescribeTarget(*bound.record, postProcessing, fGL.Context().ContextSupports());
    QelLogPrint("Setting up and clearing viewport...\n");
    QelClearView(*bound.record, target);
    QelGLFrame frame = {DescribeScene(bound), target, postProcessing, fGL.Caches(), fGL.Renderer()};
    frame.scene.withoutShadows = plan.overlayToScreen;
    return frame;
}

QelPicturePlace QelEngine::DrawViews(const QelBoundRecord& bound, const QelFramePlan& plan,
                                     QelGLFrame* frame, const QelGLCamera& camera) {
    QelRenderState& state = *bound.state;
    const QelRenderSettings& settings = state.currentRenderSettings;
    QelDrawBuffer& buffer = bound.record->drawBuffer;
    QelGLReadiness gl = AskGL();
    gl.spared = gl.usable && !frame;
    gl.usable = frame;
    QelGLView view;
    view.camera = &camera;
    if (frame) {
        frame->renderer.DrawShadowMaps(frame->PassFor(view));
        if (ShadesFaces(state)) gl.shadersCompiled = QelHasSurfacePrograms(frame->PassFor(view));
        bound.record->shadersCompiled = gl.shadersCompiled;
        if (!gl.shadersCompiled)
            QelLogPrint(
                "--- WARNING: Cg shaders were earlier detected to be usable, but "
                "compilation/loading failed! (Instruction Limit exceeded?)\n--- Will fall into "
                "raytracer for offscreen, or use smaller shaders for direct-to-screen...\n");
    }

    QelCameraView cameraView(bound, plan, gl, frame, fRaytracePass, fDrawnStyles);
    QelPicturePlace place;
    if (settings.stereoEnabled && !MixesViews(settings))
        place = DrawNamedView(bound, cameraView, camera);
    else if (settings.stereoEnabled && (frame || NeedsViewsApart(state)))
        place = QelViewComposer(bound, plan, frame, cameraView).Draw(camera, buffer);
    else
        place = DrawSingleView(bound, cameraView, frame, view);
    if (cameraView.IsFinishedEarly()) { // the host needn't call for further passes
        state.renderQuality = kRenderQualityLow;
        state.progressivePass = 0;
        QelClearActiveTiles(&state.zuzTileStats); // those of an earlier picture, left unfinished
    }
    return place;
}

QelPicturePlace QelEngine::DrawNamedView(const QelBoundRecord& bound, QelCameraView& cameraView,
                                         const QelGLCamera& camera) {
    const QelRenderSettings& settings = bound.state->currentRenderSettings;
    const auto number =
        QelViewNumber::FromHost(settings.stereoViewIndex, CountSingleViews(*bound.state));
    if (!QEL_ASSERT(number.Exists(), "The render state names a view that doesn't exist",
                    settings.stereoViewIndex))
        return QelPicturePlace::kNowhere;
    const QelGLCamera eye = QelMakeEyeCamera(camera, number, settings);
    QelGLView view;
    view.camera = &eye;
    view.number = number;
    return cameraView.Draw(view, bound.record->drawBuffer);
}
