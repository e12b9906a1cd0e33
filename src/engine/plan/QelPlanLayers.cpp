#include "engine/plan/QelPlanLayers.h"

#include <algorithm>

#include "engine/plan/QelSideLook.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/cut/QelCutSides.h"
#include "gl/passes/QelGLDepthOfField.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelScenePlacement.h"
#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelRenderState.h"
#include "scene/settings/QelCrossSection.h"

namespace {

// Null if OpenGL can draw the half.
const char* FindFallbackReason(const QelRenderSettings& settings, int renderQuality,
                               const QelGLReadiness& gl, bool floatPixels) {
    const bool shaded =
        QelDrawsFacesIn(settings, k3DStyleFlat) || QelDrawsFacesIn(settings, k3DStyleSmooth);
    const struct {
        bool applies;
        const char* reason;
    } cases[] = {
        {!gl.usable && !gl.spared, "OpenGL is set to DISABLED !"},
        {(gl.minimal || !gl.shaders) &&
             (shaded || QelDrawsFacesIn(settings, k3DStyleUnlitTexture) ||
              QelDrawsFacesIn(settings, k3DStyleFaceIDs)),
         "OpenGL is set to MINIMAL or Cg shaders are not supported!"},
        {settings.face_style == k3DStyleUnlitTexture && floatPixels,
         "The mode is k3DStyleUnlitTexture and bits per pixel is 32!"},
        {shaded && !gl.shadersCompiled,
         "Cg Shaders are reported as supported, but they did not compile!"},
        {renderQuality < kRenderQualityFinal && QelDrawsFacesIn(settings, k3DStyleRayTraced),
         "We are in interactive mode, but the User has switched the pref 'Raytracing for "
         "everything!'"},
        {!gl.usable, "The frame is drawn without OpenGL!"},
    };
    for (const auto& fallback : cases)
        if (fallback.applies) return fallback.reason;
    return nullptr;
}

bool ShowsLitFaces(const QelRenderSettings& settings) {
    return settings.render_faces && !settings.unlitOverride &&
           (settings.face_style == k3DStyleSmooth || settings.face_style == k3DStyleRayTraced);
}

// Whether the far half may show the near one, too, since that covers itself. The borders of the two
// renderers differ by parts of a pixel, through which one would see what is behind: the far half
// from within, or the dark ground below the near one.
bool MayFillBelow(const QelRenderSettings& far, const QelRenderSettings& near) {
    return ShowsLitFaces(far) && ShowsLitFaces(near) && !far.render_edges && !far.render_points &&
           far.passFlag == near.passFlag;
}

// OpenGL knows better, but it loads the materials only for frames in which it draws.
bool HasGlass(const QelBoundRecord& bound, const QelGLReadiness& gl) {
    if (gl.usable || !bound.displayList) return gl.hasGlass;
    return std::ranges::any_of(bound.displayList->materials, [](const QelMaterial* material) {
        return material && !material->isGroundPlaneMaterial &&
               (material->transparency > 0 || material->maps[QelOpacityMap].map[0]);
    });
}

// The near half has a soft border, and the far one goes on below it. Not below glass, where one
// would see it.
void GrowBelow(const QelBoundRecord& bound, const QelGLCamera& camera,
               const QelRenderSettings& near, QelLayer* far) {
    constexpr float kSteepest = 4; // of the surfaces that are cut, against the picture
    if (!near.render_faces) return;
    if (MayFillBelow(*far->settings, near)) return far->view.cut.reset();
    const float blur = camera.IsOrthographic() ? 0 : QelGetLargestBlur(camera, *bound.state);
    far->view.cut->w += (kSteepest + blur) * camera.GetPixelHeight(camera.GetSceneRange().distance);
}

// The ground lies over what the cut's plane has below it, and under the rest.
void PutGroundIntoCut(const QelBoundRecord& bound, const QelGLCamera& camera,
                      std::vector<QelLayer>* layers) {
    const auto above = std::ranges::find(*layers, QelLayer::kCut, &QelLayer::kind);
    if (above == layers->end() || !bound.groundPlane) return;
    const QelGroundPlane ground = QelGetGroundPlane(*bound.state, *bound.scene, true);
    const float4 plane =
        QelTransformPlane(PlaneAt(ground.point, ground.normal), camera.GetCameraTransform());
    above->view.cut = plane;
    QelLayer below = *above;
    below.view.cut = -plane;
    layers->insert(layers->begin(), below);
}

// A traced picture has no depth, and through lines and glass one sees what is behind them. So the
// ground has to lie below both halves, or above them for an eye that looks up through it.
void PutGroundBelow(const QelBoundRecord& bound, const QelGLView& view, bool hasGL,
                    std::vector<QelLayer>* layers) {
    const QelRenderState& state = *bound.state;
    const QelRenderSettings& current = state.currentRenderSettings;
    const bool looksUp = QelIsCameraBelowGroundPlane(state, *bound.scene, false);
    QelLayer& lowest = looksUp ? layers->back() : layers->front();
    const bool canTrace = lowest.IsTraced() && lowest.settings->render_faces;
    if (!canTrace && !hasGL) return;
    for (QelLayer& layer : *layers)
        layer.view.showsGround = false;
    if (!current.render_faces || QelShowsExactColors(current) ||
        current.face_style & kQelStylesWithoutGround)
        return;
    // A quick half has no shadows, and its ground would have none either.
    const auto shadowed = std::ranges::find_if(*layers, [](const QelLayer& layer) {
        return layer.IsTraced() && layer.settings->render_faces &&
               layer.settings->face_style == k3DStyleRayTraced;
    });
    const bool hasNone = shadowed != layers->end() && &*shadowed != &lowest;
    if (canTrace && !hasGL && !looksUp && hasNone) {
        constexpr float kFarAway = 1e6f; // distances of the scene: no surface is left
        QelLayer ground = *shadowed;
        ground.view.cut = layers->back().view.cut; // the far half may have none
        ground.view.cut->w -= kFarAway * view.camera->GetSceneRange().distance;
        ground.marksCut = false;
        ground.view.showsGround = true;
        layers->insert(layers->begin(), ground);
    } else if (canTrace) {
        lowest.view.showsGround = true;
    } else {
        layers->insert(looksUp ? layers->end() : layers->begin(),
                       {QelLayer::kGround, &current, view});
    }
    if (!looksUp) PutGroundIntoCut(bound, *view.camera, layers);
}

// The surfaces of the scene, or of both halves, and the cut between them.
std::vector<QelLayer> PlanSurfaces(const QelBoundRecord& bound, const QelGLView& view,
                                   const QelGLReadiness& gl, bool showsCut, bool floatPixels) {
    const QelRenderState& state = *bound.state;
    const QelRenderSettings* const current = &state.currentRenderSettings;
    const bool tracesAllFaces = QelDrawsFacesIn(*current, k3DStyleRayTraced) &&
                                QelDrawsFacesIn(state.contextRenderSettings, k3DStyleRayTraced);
    std::vector<QelLayer> layers;
    for (const QelCutSide& side : QelGetSurfaceSides(state, *view.camera)) {
        if (side.cut && !side.isFar && showsCut) layers.push_back({QelLayer::kCut, current, view});
        // A ray tracer that works on its own leaves out what OpenGL would draw.
        if (side.cut && state.useRaytracer && side.settings->face_style != k3DStyleRayTraced)
            continue;
        const auto planned = QelPlanHalf(*side.settings, state.renderQuality, gl, floatPixels);
        if (!planned) continue;
        QelLayer& layer = layers.emplace_back(*planned);
        layer.view = view;
        layer.view.cut = side.cut;
        layer.view.showsGround = side.settings == current;
        layer.marksCut = !side.cut || (!gl.usable && (!state.useRaytracer || tracesAllFaces));
    }
    // The far half would show the plane a second time, below the near one's.
    if (layers.size() == 2 && layers.back().settings->render_faces) layers.front().marksCut = false;
    return layers;
}

// Two halves of which at least one is traced.
void JoinHalves(const QelBoundRecord& bound, const QelGLCamera& camera, bool hasGlass,
                std::vector<QelLayer>* layers) {
    QelLayer &far = layers->front(), &near = layers->back();
    // After a stand-in the frame is at interactive quality.
    const bool isQuick = std::ranges::count(*layers, QelLayer::kStandIn, &QelLayer::kind) > 0;
    for (QelLayer& layer : *layers)
        if (isQuick && layer.IsTraced()) layer.kind = QelLayer::kStandIn;
    if (far.IsTraced() && near.IsTraced()) {
        far.half = {0, 2};
        near.half = {1, 2};
    }
    if (!hasGlass) GrowBelow(bound, camera, *near.settings, &far);
}

} // namespace

std::optional<QelLayer> QelPlanHalf(const QelRenderSettings& half, int renderQuality,
                                    const QelGLReadiness& gl, bool floatPixels) {
    if (!QelDrawsSurfaces(half)) return std::nullopt;
    QelLayer layer = {QelLayer::kDrawn, &half};
    layer.fallbackReason = FindFallbackReason(half, renderQuality, gl, floatPixels);
    if (gl.usable && QelDrawsFacesIn(half, k3DStyleVolumeFromSurface))
        layer.kind = QelLayer::kScan;
    else if (renderQuality == kRenderQualityFinal && half.face_style == k3DStyleRayTraced)
        layer.kind = QelLayer::kTraced; // lines alone, too; while one works, OpenGL draws these
    else if (layer.fallbackReason)
        layer.kind = QelLayer::kStandIn;
    return layer;
}

std::vector<QelLayer> QelPlanLayers(const QelBoundRecord& bound, const QelGLView& view,
                                    const QelGLReadiness& gl, bool floatPixels) {
    const QelClipPlaneSettings& cut = bound.state->clipPlane;
    const bool showsCut =
        gl.usable && (cut.drawPlane || cut.drawIntersection) && !QelIsHalfScan(*bound.state);
    std::vector<QelLayer> layers = PlanSurfaces(bound, view, gl, showsCut, floatPixels);
    const auto halves = std::ranges::count_if(
        layers, [](const QelLayer& layer) { return layer.kind != QelLayer::kCut; });
    const bool isMixed = std::ranges::any_of(layers, &QelLayer::IsTraced);
    const bool hasGlass = HasGlass(bound, gl);
    std::optional<QelLayer> outline;
    if (layers.size() > 1 && layers.end()[-2].kind == QelLayer::kCut && isMixed &&
        cut.drawIntersection)
        outline = {QelLayer::kOutline, layers.back().settings, layers.back().view};
    if (halves == 2 && isMixed) JoinHalves(bound, *view.camera, hasGlass, &layers);
    const bool showsPlane = layers.size() > 1 && showsCut && cut.drawPlane;
    if (showsPlane ||
        (halves == 2 && (isMixed || hasGlass || !layers.front().settings->render_faces)))
        PutGroundBelow(bound, view, gl.usable, &layers);
    if (outline) layers.push_back(*outline);
    return layers;
}
