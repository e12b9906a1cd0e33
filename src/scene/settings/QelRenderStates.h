// Render states as a whole: defaults, the split between OpenGL and the ray tracer, comparison,
// blending. For clients; nothing in the library calls it.
#pragma once

#include <optional>
#include <vector>

#include "records/QelRenderState.h"

// The host initialises its own state. Both settings blocks draw nothing, and a render refuses the
// pixel aspect ratio of 0.
void QelInitRenderState(QelRenderState* state);
void QelRenderStateInitDocumentScale(QelRenderState* state);

// For a frame that needs both renderers: a state that only draws what is over the ray-traced image,
// and one that only draws what the ray tracer can. None for other frames.
struct QelRaytraceSplit {
    QelRenderState gl, raytrace;
};
std::optional<QelRaytraceSplit> QelRenderStateSplitRaytraceMix(const QelRenderState& state);

// For a pass that replaces the look of the faces: uses `settings`, reduced to faces, on the
// negative side of the clip plane. If the positive side has faces too, the clip plane is off
// meanwhile; if not, `settings` loses its faces, so that the pass leaves that side alone. Changes
// nothing if the negative side has no faces. The destructor restores the state.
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

// Restores, at the end of the scope, the face styles on both sides of the clip plane, and whether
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

// Compares camera, placement, cross-section and the current settings.
bool QelRenderStateEqual(const QelRenderState& a, const QelRenderState& b);
// Camera and depth of field.
bool QelRenderStateCameraEqual(const QelRenderState& a, const QelRenderState& b);

// These blend what their names say and take the rest from a.
QelRenderState QelInterpolateRenderStateCamera(const QelRenderState& a, const QelRenderState& b,
                                               double t);
// The camera moves around the object, along the arc between the two viewing directions.
QelRenderState QelInterpolateRenderStateCameraOrbit(const QelRenderState& a,
                                                    const QelRenderState& b, double t);
// Includes the context settings.
QelRenderState QelInterpolateRenderStateClipPlane(const QelRenderState& a, const QelRenderState& b,
                                                  double t);
