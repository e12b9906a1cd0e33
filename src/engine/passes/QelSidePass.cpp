#include "engine/passes/QelSidePass.h"

#include <algorithm>

#include "base/QelLog.h"
#include "base/QelTemporarily.h"
#include "engine/plan/QelSideLook.h"
#include "gl/camera/QelGLCamera.h"
#include "records/RenderRecord.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

bool AsksForRaytracer(const QelRenderSettings& settings, int renderQuality) {
    return renderQuality == kRenderQualityFinal && settings.projection != QEL_PROJECT_UV &&
           settings.face_style == k3DStyleRayTraced;
}

// The same look as the ray tracer can give it quickly.
QelRenderSettings MakeFallbackSettings(const QelRenderSettings& settings) {
    QelRenderSettings fallback = settings;
    if (settings.face_style == k3DStyleRayTraced) {
        fallback.progressiveInterreflection = 1;
    } else {
        fallback.trueReflections = fallback.trueRefractions = 0;
        fallback.render_shadows = fallback.progressiveInterreflection = 0;
    }
    fallback.qualityFactor = 1;
    if (settings.face_style != k3DStyleUnlitTexture && settings.face_style != k3DStyleFaceIDs)
        fallback.face_style = k3DStyleRayTraced;
    return fallback;
}

} // namespace

bool QelSidePass::UsesGL(const QelRenderSettings& settings, const QelDrawBuffer& into) const {
    return fFrame && !AsksForRaytracer(settings, Quality()) &&
           !QelNeedsRaytraceFallback(settings, into.bitsPerPixel == 32, Quality(), fGL);
}

int QelSidePass::Quality() const {
    return fIsFinishedEarly ? int{kRenderQualityLow} : fBound.state->renderQuality;
}

QelPicturePlace QelSidePass::Draw(const QelGLView& view, const QelRenderSettings& settings,
                                  QelDrawBuffer& into) {
    QelRenderState& state = *fBound.state;
    state.focusDepth = view.camera->GetDepthAtFraction(state.focusFraction);
    if (!QelDrawsSurfaces(settings)) return QelPicturePlace::kNowhere;

    if (AsksForRaytracer(settings, Quality())) {
        QelLogPrint("Engaging raytrace, as requested by the user...\n");
        return Trace(view, settings, into);
    }
    if (QelNeedsRaytraceFallback(settings, into.bitsPerPixel == 32, Quality(), fGL))
        return StandInForGL(view, settings, into);
    if (!fFrame) {
        QelLogPrint("OpenGL can't be used, and the ray tracer doesn't draw this style.\n");
        return QelPicturePlace::kNowhere;
    }
    QelSideLook passes = QelCollectSideLook(settings, state.currentRenderSettings.passParameter,
                                            into.bitsPerPixel == 32, Quality(), fGL);
    const float wireframe = fBound.record->overlayState.wireframeOpacity;
    if (passes.lines && passes.lines->shading == k3DStyleUnlitLines && wireframe > 0)
        passes.lines->opacity = std::min(wireframe, 1.0f);
    fFrame->renderer.DrawSide(fFrame->PassFor(view), passes);
    return QelPicturePlace::kFramebuffer;
}

QelPicturePlace QelSidePass::StandInForGL(const QelGLView& view, const QelRenderSettings& settings,
                                          QelDrawBuffer& into) {
    QelLogPrint("Raytracer fallback (faceStyle '%s') (reason should be stated above)\n",
                QelGetRenderStyleName(settings.face_style).c_str());
    const QelRenderSettings fallback = MakeFallbackSettings(settings);
    QelLogPrint("(FaceStyle passed to raytracer is '%s')\n",
                QelGetRenderStyleName(fallback.face_style).c_str());
    fIsFinishedEarly = true;
    QelRenderState& state = *fBound.state;
    const QelTemporarily<int16_t> quick(state.renderQuality, kRenderQualityLow);
    const QelTemporarily<int32_t> onlyPass(state.progressivePass, 0);
    return Trace(view, fallback, into);
}

QelPicturePlace QelSidePass::Trace(const QelGLView& view, const QelRenderSettings& settings,
                                   QelDrawBuffer& into) {
    const QelTraceEnd end = fRaytracePass.Draw(fBound, fPlan, view, settings, into);
    return end == QelTraceEnd::kDone ? QelPicturePlace::kMemory : QelPicturePlace::kUnfinished;
}
