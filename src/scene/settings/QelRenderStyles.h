// What a render state asks for: styles, renderers and the path through the engine.
//
// The cross-section has two sides: the current settings hold on its positive one, the context
// settings on its negative one. Without a cross-section the current settings hold everywhere. A
// side "draws faces in a style" if its faces are on and have that style. What the library doesn't
// call is for clients.
#pragma once

#include <span>

#include "records/QelRenderState.h"

// Whether the block draws its faces in that style.
inline bool QelDrawsFacesIn(const QelRenderSettings& settings, uint64_t style) {
    return settings.render_faces && settings.face_style == style;
}
// Whether the pixels are to be read as numbers: ids, or texels as they are.
inline bool QelShowsExactColors(const QelRenderSettings& settings) {
    return QelDrawsFacesIn(settings, k3DStyleFaceIDs) ||
           (QelDrawsFacesIn(settings, k3DStyleUnlitTexture) && !settings.unlitOverride);
}
// Whether there is anything to draw but a volume.
inline bool QelDrawsSurfaces(const QelRenderSettings& settings) {
    return settings.render_faces || settings.render_edges || settings.render_points;
}

// In these styles the ground shows neither shadows nor mirror images.
constexpr uint64_t kQelStylesWithoutGround = k3DStyleBoundingBox | k3DStyleUnlitTexture |
                                             k3DStyleDepth | k3DStyleNormals | k3DStylePaintMask |
                                             k3DStyleRaytraceOverlay | k3DStyleDepthNoColor;
// All others show what stands behind glass, also those that mean nothing for faces.
constexpr uint64_t kQelStylesWithoutGlass =
    k3DStyleConstant | k3DStyleBoundingBox | k3DStyleFaceIDs | k3DStyleDepth | k3DStyleNormals |
    k3DStyleAllWhite | k3DStyleDepthNoColor | k3DStylePaintMask | k3DStyleRaytraceOverlay;

// Whether a cut scene is a scan on one side only, and has faces on the other.
bool QelIsHalfScan(const QelRenderState& state);

// For each side, whether it draws anything and uses `style` for its faces.
struct QelSideAnswers {
    bool positive, negative;
    bool Either() const { return positive || negative; }
};
QelSideAnswers QelRenderStateTestFaceStyle(const QelRenderState& state, uint64_t style);

// Whether a side has ray-traced faces, or there is a material preview.
bool QelRenderStateIsRaytraced(const QelRenderState& state);
bool QelRenderStateUsesSmoothOrRaytraced(const QelRenderState& state);

// The renderers that the frame needs.
struct QelNeededRenderers {
    bool gl, raytrace;
    bool Both() const { return gl && raytrace; }
};
// What the styles ask for. For clients: the engine also knows what OpenGL can draw, and plans its
// frames by that.
QelNeededRenderers QelRenderStateCheckRaytraceMix(const QelRenderState& state);

// Whether a side has smooth or ray-traced faces, and whether only these or depth faces are visible.
struct QelShadedFaces {
    bool some, only;
};
QelShadedFaces QelRenderStateCheckShadedFaces(const QelRenderState& state);

// A preview of one mesh's shape, in light of its own. Not of a print.
bool QelRenderStatePreviewsMesh(const QelRenderState& state);

// Depth of field.
bool QelRenderStateIsBlurred(const QelRenderState& state);

// No stereo, no cross-section, no depth of field.
bool QelRenderStateIsPlainView(const QelRenderState& state);

// Cartoon and sketch use the multipass graph.
bool QelRenderStateUsesMultiPassGraph(const QelRenderState& state);
// Only checks the style of the current settings, drawn or not.
bool QelRenderStateCurrentStyleUsesMultiPassGraph(const QelRenderState& state);

// Three styles: sketch, cartoon, depth.
std::span<const uint64_t> QelGetGraphAndDepthStyles();
bool QelRenderStateUsesGraphOrDepthStyle(const QelRenderState& state);
