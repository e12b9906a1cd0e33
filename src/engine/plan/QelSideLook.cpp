#include "engine/plan/QelSideLook.h"

#include <algorithm>

#include "base/QelLog.h"
#include "records/QelRenderState.h"

namespace {

constexpr uint64_t kUnlitFaceStyles = k3DStyleConstant | k3DStyleUnlitTexture | k3DStyleFaceIDs |
                                      k3DStyleDepth | k3DStyleNormals | k3DStyleRaytraceOverlay;
constexpr uint64_t kUnlitLineStyles = k3DStyleConstant | k3DStyleUnlitLines;

QelRenderMode MakeMode(const QelRenderSettings& settings, QelPrimitive primitive, uint64_t style,
                       uint64_t unlitStyles) {
    QelRenderMode mode;
    mode.primitive = primitive;
    mode.shading = static_cast<QelRenderStyle>(style);
    mode.lit = !(style & unlitStyles);
    mode.cullBackFaces = settings.passFlag != 0;
    return mode;
}

QelRenderMode MakeFaceMode(const QelRenderSettings& settings) {
    QelRenderMode mode =
        MakeMode(settings, QelPrimitive::kTriangles, settings.face_style, kUnlitFaceStyles);
    if (settings.projection == QEL_PROJECT_REVERSE_TEXTURE) mode.lit = false;
    mode.exactColors = QelShowsExactColors(settings);
    mode.color = settings.faceColor;
    mode.pushedBack = settings.render_edges || settings.render_points;
    return mode;
}

// Fills the depth buffer, so that lines and points behind the body are hidden.
QelRenderMode MakeDepthMode() {
    QelRenderMode mode;
    mode.shading = k3DStyleDepthNoColor;
    mode.lit = false;
    mode.pushedBack = true;
    return mode;
}

bool NeedsDepthOnlyPass(const QelRenderSettings& settings) {
    if (settings.render_faces) return settings.render_edges || settings.render_points;
    return (settings.render_edges && settings.edgeFlag) ||
           (settings.render_points && settings.pointFlag);
}

} // namespace

QelSideLook QelCollectSideLook(const QelRenderSettings& settings, int32_t mapSlot,
                               int renderQuality) {
    QelSideLook passes;
    if (settings.renderVolume)
        passes.volume = MakeMode(settings, QelPrimitive::kVolume, settings.volume_style, 0);
    if (QelDrawsFacesIn(settings, k3DStyleRayTraced)) return passes;

    if (settings.render_faces && settings.face_style != k3DProjectScreenCoords) {
        if (settings.face_style == k3DStyleRaytraceOverlay)
            QelLogPrint("Adding RAYTRACE-OVERLAY face shading mode!..\n");
        passes.faces = MakeFaceMode(settings);
    } else if (NeedsDepthOnlyPass(settings)) {
        QelLogPrint("Adding DEPTH-ONLY face mode\n");
        passes.faces = MakeDepthMode();
    }

    if (settings.render_edges) {
        QelLogPrint("Adding EDGES render mode\n");
        QelRenderMode& lines = passes.lines.emplace(
            MakeMode(settings, QelPrimitive::kLines, settings.edge_style, kUnlitLineStyles));
        lines.color = settings.edgeColor;
        lines.size = settings.lineWidth;
        lines.creaseAngle = settings.creaseAngle;
        lines.smoothLines = renderQuality != kRenderQualityLow && !QelShowsExactColors(settings);
    }
    if (settings.render_points) {
        QelLogPrint("Adding VERTICES render mode\n");
        QelRenderMode& points = passes.points.emplace(
            MakeMode(settings, QelPrimitive::kPoints, settings.point_style, kUnlitLineStyles));
        points.color = settings.pointColor;
        points.size = settings.pointSize;
    }
    if (passes.faces) // makes room for what is drawn over it
        passes.faces->size = std::max(
            {passes.lines ? passes.lines->size : 1, passes.points ? passes.points->size : 1, 1.0f});
    for (auto* pass : {&passes.volume, &passes.faces, &passes.lines, &passes.points})
        if (*pass) (*pass)->mapSlot = mapSlot;
    return passes;
}

bool QelShowsVolume(const QelBoundRecord& bound) {
    const QelRenderState& state = *bound.state;
    if (QelIsRenderingVolume(bound)) return true;
    return !QelIsHalfScan(state) &&
           (QelDrawsFacesIn(state.currentRenderSettings, k3DStyleVolumeFromSurface) ||
            (state.clipPlane.enabled &&
             QelDrawsFacesIn(state.contextRenderSettings, k3DStyleVolumeFromSurface)));
}
