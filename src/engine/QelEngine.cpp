#include "engine/QelEngine.h"

#include <cstdio>

#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "base/QelPaths.h"
#include "engine/plan/QelSideLook.h"
#include "gl/cache/QelShaderStore.h"
#include "records/RenderRecord.h"
#include "records/engine/QelMarkerFiles.h"

namespace {

// Blue, green, red, alpha.
void ReportChannelOrder(QelDrawBuffer& buffer) {
    constexpr uint16_t kPositions[] = {2, 1, 0, 3};
    for (int channel = 0; channel < 4; channel++)
        buffer.channelPositions[channel] = kPositions[channel];
}

bool ShowsMaterials(const QelRenderSettings& settings) {
    return QelDrawsFacesIn(settings, k3DStyleSmooth) ||
           QelDrawsFacesIn(settings, k3DStyleRayTraced) ||
           QelDrawsFacesIn(settings, k3DStyleUnlitTexture);
}

} // namespace

QelEngine::QelEngine() {
    QelLogClearPrefix();
    QelLogInit(kQelLogOff, "");
    if (QelMagicFileExists(kMarkerSaveLog)) QelLogInit(kQelLogToFile, "qelgl");
    QelLogPrint(
        "======================= QelGLEngine() Instantiation Call (DoPrepareU3DRenderer() start) "
        "=======================\n");
}

QelEngine::~QelEngine() {
    QelLogPrint(">>>>>>>>>>> Engine destructor!.. <<<<<<<<<<<<<<\n");
    fControls.Withdraw(fBound.record);
    // The next engine would take it for the host's wish.
    if (fGLStatus == GLStatus::kPutOff && fBound.state) fBound.state->skipGL = 0;
    fGL.Release();
    QelLogPrint(">>>>>>> Destructor finished! <<<<<<<<<<<\n");
}

void QelEngine::SetRenderRecord(RenderRecord* record) {
    fBound = QelBindRecord(record);
    if (!record) return;
    ReportChannelOrder(record->drawBuffer);
    fGL.Bind(*record);
    fInterpolator.SetHost(fBound.state);
}

void QelEngine::ReadGPUMemoryBudget() {
    constexpr int64_t kDefault = 0x8000000, kMost = UINT32_MAX;
    const char* text = fBound.record ? fBound.record->gpuMemoryBudget : nullptr;
    const int64_t bytes = text ? std::strtoll(text, nullptr, 10) : 0;
    fGPUTextureBudget = static_cast<uint32_t>(bytes > 0 ? std::min(bytes, kMost) : kDefault);
}

bool QelEngine::Init(QelErrorCode* error) {
    *error = QEL_ERROR_NONE;
    if (!fBound.state) {
        QelSetMemoryError(error);
        return false;
    }
    QelRenderState& state = *fBound.state;
    if (state.useRaytracer && !state.skipGL) {
        fGLStatus = GLStatus::kPutOff;
        state.skipGL = 1;
    }
    if (!state.skipGL) StartGL();
    QelLogPrint("+++ End of Engine Initialization.\n");
    return true;
}

void QelEngine::StartGL() {
    if (fGLStatus == GLStatus::kPutOff) fBound.state->skipGL = 0;
    fGLStatus = GLStatus::kNotStarted;

    RenderRecord* record = fBound.record;
    fGL.Start(*record);
    const QelGLReadiness gl = AskGL();
    record->glUsable = gl.usable;
    record->shadersUsable = record->shadersCompiled = gl.shaders;
    // A card that lacks nothing but programs offers more than none.
    fRenderModes.Report(record, gl.minimal  ? QelRenderModeSet::kMinimalGL
                                : gl.usable ? QelRenderModeSet::kAll
                                            : QelRenderModeSet::kWithoutGL);
    QelLogPrint(gl.usable ? "+++ GPU hardware reported as USABLE!\n"
                          : "!!! WARNING: GPU hardware reported as UNUSABLE!\n");
    if (gl.shaders)
        QelLogPrint(QelWantsCgSurfaces(*fBound.state, fGL.Context().ContextSupports())
                        ? "NOTE: Old Cg shaders will be used for surface shading!\n"
                        : "NOTE: New GLSL shaders will be used for surface shading!\n");
    fGLStatus = GLStatus::kStarted; // only now: after a lack of memory the next frame tries again
}

void QelEngine::StartGLWhenWanted() {
    const QelRenderState& state = *fBound.state;
    const bool isWanted =
        fGLStatus == GLStatus::kPutOff || (fGLStatus == GLStatus::kNotStarted && !state.skipGL);
    if (isWanted && !state.useRaytracer) StartGL();
}

QelGLReadiness QelEngine::AskGL() const {
    QelGLReadiness gl;
    const QelGLSupports& supports = fGL.Context().ContextSupports();
    gl.minimal = supports.fMinimalGLMode;
    if (!fGL.IsUsable()) return gl;
    gl.usable = true;
    gl.shaders = gl.shadersCompiled = supports.fProgrammableShading;
    gl.hasGlass = fGL.Caches().Materials().AnySeeThrough();
    return gl;
}

void QelEngine::PrepareRenderer(QelErrorCode* error) {
    *error = QEL_ERROR_NONE;
    fGL.CutChanged();
}

void QelEngine::UpdateTexture(QelErrorCode* error, const QelTextureKey& key) {
    *error = QEL_ERROR_NONE;
    if (!fBound.state) return;
    QelLogPrint(" ============== UPDATE TEXTURE CALL #%d STARTS ==================\n",
                fTextureUpdates);
    fGL.TextureChanged(key);
    UseGL([&] { fGL.UpdateTextures(DescribeScene(fBound)); });
    fRaytracePass.UpdateTexture(fBound, key);
    fTextureSpacePass.UpdateTexture(key);
    fInterpolator.SourceImagesChanged();
    QelLogPrint(" ============== UPDATE TEXTURE CALL #%d ENDS ==================\n",
                fTextureUpdates++);
}

template <class Step>
bool QelEngine::UseGL(Step step) {
    const struct Done { // also after what isn't caught here
        QelGLResources& gl;
        ~Done() { gl.Restore(); }
    } done{fGL};
    try {
        if (!fGL.ActivateContents()) return false;
        step();
        return true;
    } catch (const std::exception& exception) {
        QelLogPrint("ERROR: OpenGL failed between two frames: %s\n", exception.what());
    } catch (const qel_exception& exception) {
        QelLogPrint("ERROR: OpenGL failed between two frames: error %d\n", int(exception.code));
    }
    return false;
}

void QelEngine::ReleaseGPUResources() {
    if (!fBound.state || fBound.state->useRaytracer) return;
    if (fBound.state->partialGPURelease) {
        QelLogPrint("------- Partial release of  GPU Resources -------------\n");
        fGL.ReleaseMaterials();
        fRaytracePass.ReleaseTextures();
    } else {
        QelLogPrint(
            "------- Releasing GPU Resources "
            "----------------------------------------------------------------------\n");
        // The host still expects it at the end of the render.
        if (fOpen && fOpen->place == QelPicturePlace::kFramebuffer &&
            UseGL([this] { ReadBack(fBound); }))
            fOpen->place = QelPicturePlace::kNowhere;
        ReleaseRenderers();
        QelLogPrint(
            "------- GPU Resources Released OK "
            "----------------------------------------------------------------------\n");
    }
}

void QelEngine::ReleaseRenderers() {
    const bool isBroken = fGL.Context().ContextSupports().fDisableOpenGL;
    if (!isBroken && fGLStatus == GLStatus::kStarted) fGLStatus = GLStatus::kNotStarted;
    fGL.Release();
    fRaytracePass.Release();
}

void QelEngine::GiveUp(QelErrorCode* error) {
    QelLogPrint("ERROR! THREW?..\n");
    // When the host has closed its display during the frame, the next one begins anew.
    const bool isLost = fGL.Context().NeedsNewContext();
    fGLStatus = isLost ? GLStatus::kNotStarted : GLStatus::kFailed;
    *error = QEL_ERROR_RENDER_ABORTED;
    try {
        ReleaseRenderers(); // no picture can be finished with what they hold
    } catch (...) {
        QelLogPrint("The graphics card's memory can't be freed.\n");
    }
}

void QelEngine::UpdateStyleStatusFlag() {
    if (!fBound.scene) return;
    const QelRenderState& state = *fBound.state;
    fBound.record->styleStatusFlag =
        !state.currentRenderSettings.stereoEnabled &&
        (ShowsMaterials(state.currentRenderSettings) ||
         (state.clipPlane.enabled && ShowsMaterials(state.contextRenderSettings)));
}

void QelEngine::InvalidateVolumeRenderer() { fGL.VolumeChanged(); }

void QelEngine::SetStatusFlag(QelErrorCode* error) {
    *error = QEL_ERROR_NONE;
    if (fBound.record) fBound.record->engineAnsweredFlag = 1;
}
