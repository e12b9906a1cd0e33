// Draws the layers of a view over each other, as they were planned: where OpenGL draws, or in
// memory when it draws none of them.
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <ranges>

#include "base/QelLog.h"
#include "base/QelTemporarily.h"
#include "engine/pixels/QelFrameTarget.h"
#include "engine/pixels/QelShowPicture.h"
#include "engine/plan/QelSideLook.h"
#include "engine/views/QelCameraView.h"
#include "gl/camera/QelGLCamera.h"
#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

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

bool HasLens(const QelRenderState& state, const QelGLCamera& camera) {
    const QelRenderSettings& settings = state.currentRenderSettings;
    return QelRenderStateIsBlurred(state) && !camera.IsOrthographic() &&
           !QelShowsExactColors(settings) && !QelDrawsFacesIn(settings, k3DStyleDepth) &&
           !QelRenderStateUsesMultiPassGraph(state);
}

} // namespace

void QelCameraView::DrawThroughLens(const QelGLView& view,
                                    const std::function<void(const QelGLView&)>& draw) {
    if (!fFrame || fPlan.overlayToScreen || !HasLens(*fBound.state, *view.camera))
        return draw(view);
    fFrame->renderer.DrawThroughLens(
        fFrame->PassFor(view), [&](const QelGLView& wider, const QelGLTarget& target) {
            const QelTemporarily<QelGLTarget> larger(fFrame->target, target);
            draw(wider);
        });
}

QelPicturePlace QelCameraView::DrawLayers(const Layers& layers, const QelGLView& view,
                                          QelDrawBuffer& into) {
    if (layers.empty()) return QelPicturePlace::kNowhere;
    const bool inFrame =
        fFrame && (!into.pixels || !std::ranges::all_of(layers, &QelLayer::IsTraced));
    for (auto layer = layers.begin(); layer != layers.end();) {
        if (layer->IsTraced()) {
            const bool isLowest = !inFrame && layer == layers.begin();
            isLowest ? Trace(*layer, into) : TraceOver(*layer, inFrame, into);
            ++layer;
        } else {
            // The ray tracer has a lens of its own. What is drawn between its pictures is blurred
            // at once.
            const auto end = std::find_if(layer, layers.end(), std::mem_fn(&QelLayer::IsTraced));
            DrawThroughLens(view, [&](const QelGLView& wider) {
                for (const QelLayer& drawn : std::ranges::subrange(layer, end)) {
                    QelGLView seen = drawn.view;
                    seen.camera = wider.camera;
                    DrawWithGL(drawn, seen);
                }
            });
            layer = end;
        }
    }
    return inFrame ? QelPicturePlace::kFramebuffer : QelPicturePlace::kMemory;
}

void QelCameraView::DrawWithGL(const QelLayer& layer, const QelGLView& view) {
    const QelPassInput pass = fFrame->PassFor(view);
    if (layer.kind == QelLayer::kCut) return fFrame->renderer.DrawCut(pass);
    if (layer.kind == QelLayer::kOutline) return DrawOutline(layer, pass);
    if (layer.kind == QelLayer::kScan) return fFrame->renderer.DrawVolumes(pass);
    const QelRenderState& state = *fBound.state;
    QelSideLook look = QelCollectSideLook(
        *layer.settings, state.currentRenderSettings.passParameter, state.renderQuality);
    // A half beside another look is seen, not read as numbers.
    if (look.faces && !QelShowsExactColors(state.currentRenderSettings))
        look.faces->exactColors = false;
    const float wireframe = fBound.record->overlayState.wireframeOpacity;
    if (look.lines && look.lines->shading == k3DStyleUnlitLines && wireframe > 0)
        look.lines->opacity = std::min(wireframe, 1.0f);
    if (layer.kind == QelLayer::kGround)
        return fFrame->renderer.DrawCatchers(pass, look.faces.value_or(QelRenderMode()));
    fFrame->renderer.DrawSide(pass, look);
}

void QelCameraView::DrawOutline(const QelLayer& layer, const QelPassInput& pass) {
    QelRenderSettings depth = *layer.settings;
    const bool hidesLines = depth.render_faces || (depth.render_edges && depth.edgeFlag) ||
                            (depth.render_points && depth.pointFlag);
    if (hidesLines) {
        depth.render_faces = 1;
        depth.render_edges = depth.render_points = 0;
        depth.face_style = k3DStyleDepthNoColor;
        fFrame->renderer.DrawSide(pass, QelCollectSideLook(depth, 0, fBound.state->renderQuality));
    }
    fFrame->renderer.DrawCutOutline(pass);
}

void QelCameraView::Trace(const QelLayer& layer, QelDrawBuffer& into) {
    if (layer.kind == QelLayer::kTraced) {
        QelLogPrint("Engaging raytrace, as requested by the user...\n");
        return fRaytracePass.Draw(fBound, fPlan, layer, into);
    }
    // A half may have none of its own, and be traced quickly since the other one is.
    if (layer.fallbackReason) QelLogPrint("\tFALLBACK: %s\n", layer.fallbackReason);
    QelLogPrint("Raytracer fallback (faceStyle '%s') (reason should be stated above)\n",
                QelGetRenderStyleName(layer.settings->face_style).c_str());
    const QelRenderSettings fallback = MakeFallbackSettings(*layer.settings);
    QelLogPrint("(FaceStyle passed to raytracer is '%s')\n",
                QelGetRenderStyleName(fallback.face_style).c_str());
    fIsFinishedEarly = true;
    QelRenderState& state = *fBound.state;
    const QelTemporarily<int16_t> quick(state.renderQuality, kRenderQualityLow);
    const QelTemporarily<int32_t> onlyPass(state.progressivePass, 0);
    QelLayer quickly = layer;
    quickly.settings = &fallback;
    fRaytracePass.Draw(fBound, fPlan, quickly, into);
}

void QelCameraView::TraceOver(const QelLayer& layer, bool inFrame, QelDrawBuffer& below) {
    if (inFrame)
        QelLogPrint(below.pixels
                        ? ">>>>>> Blending Raytraced & GL rendering in one pass. Warning: this "
                          "will not work for progressive raytracing! <<<<<<<\n"
                        : "+++++!!!Direct-to-screen raytracing!!!!...\n");
    if (inFrame && below.pixels && below.bitsPerPixel > 8)
        QelLogPrint("!!! ERROR: With OpenGL+Raytracing combined, more than 8 BPP are requested!\n");
    QelDrawBuffer picture = below;
    if (inFrame) picture.bitsPerPixel = 8;
    picture.rowBytes = inFrame ? 4 * WidthOf(below.tileRect) : std::abs(below.rowBytes);
    std::vector<uint8_t> pixels(size_t(picture.rowBytes) * size_t(HeightOf(below.tileRect)));
    picture.pixels = pixels.data();
    QelRenderState& state = *fBound.state;
    const QelTemporarily<int32_t> noPicture(state.backgroundImageCount, 0); // it lies below
    const QelTemporarily<uint8_t> noSky(state.backgroundFromIBL, 0);
    Trace(layer, picture);
    inFrame ? QelShowPicture(picture, fFrame->target) : QelLayOver(below, picture);
}
