#include "scene/settings/QelRenderStyles.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

constexpr uint64_t kGraphAndDepthStyles[] = {k3DStyleSketched, k3DStyleCartoon, k3DStyleDepth};
constexpr std::span<const uint64_t> kGraphStyles(kGraphAndDepthStyles, 2);

bool DrawsLines(const QelRenderSettings& settings) {
    return settings.render_edges || settings.render_points;
}

bool DrawsFacesIn(const QelRenderSettings& settings, std::span<const uint64_t> styles) {
    return settings.render_faces &&
           std::find(styles.begin(), styles.end(), settings.face_style) != styles.end();
}

bool EitherSideDrawsFacesIn(const QelRenderState& state, std::span<const uint64_t> styles) {
    return DrawsFacesIn(state.currentRenderSettings, styles) ||
           (state.clipPlane.enabled && DrawsFacesIn(state.contextRenderSettings, styles));
}

bool ShowsClipPlane(const QelRenderState& state) {
    return state.clipPlane.drawPlane && state.clipPlane.planeOpacity > 0;
}

// The ray tracer draws the lines of its style itself.
bool NeedsGL(const QelRenderSettings& settings) {
    return settings.face_style != k3DStyleRayTraced &&
           (DrawsLines(settings) ||
            (settings.render_faces && settings.face_style != k3DProjectScreenCoords));
}

bool NeedsGL(const QelRenderState& state) {
    const QelRenderSettings& context = state.contextRenderSettings;
    if (NeedsGL(state.currentRenderSettings)) return true;
    // Faces count even without a cross-section: the host leaves the context block empty then.
    if (!state.clipPlane.enabled) return context.render_faces && NeedsGL(context);
    return NeedsGL(context) || state.clipPlane.drawIntersection || ShowsClipPlane(state);
}

} // namespace

bool QelIsHalfScan(const QelRenderState& state) {
    const QelRenderSettings& current = state.currentRenderSettings;
    const QelRenderSettings& context = state.contextRenderSettings;
    return state.clipPlane.enabled && current.render_faces && context.render_faces &&
           QelDrawsFacesIn(current, k3DStyleVolumeFromSurface) !=
               QelDrawsFacesIn(context, k3DStyleVolumeFromSurface);
}

QelSideAnswers QelRenderStateTestFaceStyle(const QelRenderState& state, uint64_t style) {
    const auto test = [style](const QelRenderSettings& settings) {
        return (settings.render_faces || DrawsLines(settings)) && settings.face_style == style;
    };
    const bool positive = test(state.currentRenderSettings);
    return {positive, state.clipPlane.enabled ? test(state.contextRenderSettings) : positive};
}

bool QelRenderStateIsRaytraced(const QelRenderState& state) {
    constexpr uint64_t kRayTraced[] = {k3DStyleRayTraced};
    constexpr uint64_t kPreview[] = {k3DRenderMaterialPreview};
    return EitherSideDrawsFacesIn(state, kRayTraced) ||
           DrawsFacesIn(state.currentRenderSettings, kPreview);
}

bool QelRenderStateUsesSmoothOrRaytraced(const QelRenderState& state) {
    constexpr uint64_t kStyles[] = {k3DStyleSmooth, k3DStyleRayTraced};
    return EitherSideDrawsFacesIn(state, kStyles);
}

QelNeededRenderers QelRenderStateCheckRaytraceMix(const QelRenderState& state) {
    const auto rayTraced = QelRenderStateTestFaceStyle(state, k3DStyleRayTraced);
    const auto projection = QelRenderStateTestFaceStyle(state, k3DProjectScreenCoords);
    return {NeedsGL(state), rayTraced.Either() || projection.positive};
}

QelShadedFaces QelRenderStateCheckShadedFaces(const QelRenderState& state) {
    const QelRenderSettings& current = state.currentRenderSettings;
    const QelRenderSettings& context = state.contextRenderSettings;
    const bool clipped = state.clipPlane.enabled;

    const auto smooth = QelRenderStateTestFaceStyle(state, k3DStyleSmooth);
    const auto rayTraced = QelRenderStateTestFaceStyle(state, k3DStyleRayTraced);
    const auto depth = QelRenderStateTestFaceStyle(state, k3DStyleDepth);
    const QelSideAnswers shaded = {smooth.positive || rayTraced.positive,
                                   smooth.negative || rayTraced.negative};

    const auto showsNothingElse = [&] {
        if (DrawsLines(current) || current.renderVolume) return false;
        if (clipped && (DrawsLines(context) || context.renderVolume)) return false;
        if (clipped && !current.render_faces && !context.render_faces) return false;
        if (current.render_faces && !shaded.positive && !depth.positive) return false;
        if (!shaded.negative && !depth.negative) return false;
        return !(clipped && ShowsClipPlane(state));
    };
    const bool hasLinesInSection = clipped && (DrawsLines(current) || DrawsLines(context));
    return {shaded.Either() && !hasLinesInSection, showsNothingElse()};
}

bool QelRenderStatePreviewsMesh(const QelRenderState& state) {
    return state.currentRenderSettings.face_style == k3DStyleGeometryPreview &&
           state.geometryPreview[0] && !state.printPreview;
}

bool QelRenderStateIsBlurred(const QelRenderState& state) {
    return std::fabs(state.focalBlur) > 1e-7f;
}

bool QelRenderStateIsPlainView(const QelRenderState& state) {
    return !state.currentRenderSettings.stereoEnabled && !state.clipPlane.enabled &&
           !QelRenderStateIsBlurred(state);
}

bool QelRenderStateUsesMultiPassGraph(const QelRenderState& state) {
    return EitherSideDrawsFacesIn(state, kGraphStyles);
}

bool QelRenderStateCurrentStyleUsesMultiPassGraph(const QelRenderState& state) {
    const uint64_t style = state.currentRenderSettings.face_style;
    return style == k3DStyleSketched || style == k3DStyleCartoon;
}

std::span<const uint64_t> QelGetGraphAndDepthStyles() { return kGraphAndDepthStyles; }

bool QelRenderStateUsesGraphOrDepthStyle(const QelRenderState& state) {
    return EitherSideDrawsFacesIn(state, kGraphAndDepthStyles);
}
