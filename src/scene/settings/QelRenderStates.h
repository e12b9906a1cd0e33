// Whole render states: defaults, the split between OpenGL and the ray tracer, comparison, blending.
#pragma once

#include <optional>
#include <vector>

#include "records/QelRenderState.h"

// The host initialises its own state; this is for hosts and tests. Both settings blocks draw
// nothing, and a render refuses the pixel aspect ratio of 0 until it is set.
void QelInitRenderState(QelRenderState* state);
void QelRenderStateInitDocumentScale(QelRenderState* state);

// For a frame that needs both renderers: one state that draws only what lies over the ray-traced
// image, and one that draws only what the ray tracer can. None for other frames.
struct QelRaytraceSplit {
    QelRenderState gl, raytrace;
};
std::optional<QelRaytraceSplit> QelRenderStateSplitRaytraceMix(const QelRenderState& state);

// Puts `settings`, with faces only, in place of those beyond the clip plane, for a pass that
// replaces the look of the faces. Where the near side has faces, too, the clip plane is off
// meanwhile; where it has none, `settings` loses its faces, so that the pass leaves that side
// alone. Nothing changes when no faces are drawn beyond the plane. The state is put back at the end
// of the scope.
class QelContextSettingsOverride {
public:
    QelContextSettingsOverride(QelRenderSettings* settings, QelRenderState* state);
    ~QelContextSettingsOverride();
    QelContextSettingsOverride(const QelContextSettingsOverride&) = delete;
    QelContextSettingsOverride& operator=(const QelContextSettingsOverride&) = delete;

private:
    QelRenderState* fState;
    std::vector<uint8_t> fSaved;
};

// Puts back, at the end of the scope, the face styles on both sides of the clip plane, and whether
// each side has shadows, reflections and refractions.
class QelFaceStylesScope {
public:
    explicit QelFaceStylesScope(QelRenderState* state);
    ~QelFaceStylesScope();
    QelFaceStylesScope(const QelFaceStylesScope&) = delete;
    QelFaceStylesScope& operator=(const QelFaceStylesScope&) = delete;

private:
    struct Side {
        uint64_t style;
        uint8_t shadows, reflections, refractions;
    };
    static Side Save(const QelRenderSettings& settings);
    static void Restore(const Side& side, QelRenderSettings* settings);

    QelRenderState* fState;
    Side fCurrent, fContext;
};

// Camera, placement, cross-section and the current settings.
bool QelRenderStateEqual(const QelRenderState& a, const QelRenderState& b);
// Camera and depth of field.
bool QelRenderStateCameraEqual(const QelRenderState& a, const QelRenderState& b);

// These blend what their names say; the rest is a's.
QelRenderState QelInterpolateRenderStateCamera(const QelRenderState& a, const QelRenderState& b,
                                               double t);
// The camera's position follows the arc between the two directions of view, about the object.
QelRenderState QelInterpolateRenderStateCameraOrbit(const QelRenderState& a,
                                                    const QelRenderState& b, double t);
// With the settings beyond the plane.
QelRenderState QelInterpolateRenderStateClipPlane(const QelRenderState& a, const QelRenderState& b,
                                                  double t);
