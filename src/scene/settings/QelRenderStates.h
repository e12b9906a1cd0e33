// Whole render states: defaults, the split between OpenGL and the ray tracer, comparison, blending.
#pragma once

#include "records/QelRenderState.h"

// The host initialises its own state; this is for hosts and tests. Both settings blocks draw
// nothing, and a render refuses the pixel aspect ratio of 0 until it is set.
void QelInitRenderState(QelRenderState* state);
void QelRenderStateInitDocumentScale(QelRenderState* state);

// When the frame needs both renderers: 1, with one state that draws only what lies over the
// ray-traced image, and one that draws only what the ray tracer can. Otherwise 0, with two copies.
int32_t QelRenderStateSplitRaytraceMix(const QelRenderState& state, QelRenderState* glState,
                                       QelRenderState* raytraceState);

// Puts `settings`, with faces only, in place of those beyond the clip plane, for a pass that
// replaces the look of the faces. Where the near side has faces, too, the clip plane is off
// meanwhile; where it has none, `settings` loses its faces, so that the pass leaves that side
// alone. Nothing changes when no faces are drawn beyond the plane. The Restore call puts everything
// back; it must follow before the next Override, as the process keeps one saved copy.
void QelRenderStateOverrideContextSettings(QelRenderSettings* settings, QelRenderState* state);
void QelRenderStateRestoreContextSettings(QelRenderState* state);

// The face styles on both sides of the clip plane, for a caller that changes them for a while. With
// `switches`, which may be NULL, also whether each side has shadows, reflections and refractions.
// The Restore call does nothing until it is armed, which holds for the whole process.
struct QelFaceStyles {
    uint64_t current;
    uint64_t context;
};
constexpr int kQelFaceSwitches = 6; // three of the current settings, three of the context's
void QelRenderStateSaveFaceStyles(const QelRenderState& state, QelFaceStyles* styles,
                                  uint8_t* switches);
void QelRenderStateRestoreFaceStyles(const QelFaceStyles& styles, const uint8_t* switches,
                                     QelRenderState* state);
void QelArmFaceStyleRestore(bool armed);

// Camera, placement, cross-section and the current settings.
bool QelRenderStateEqual(const QelRenderState& a, const QelRenderState& b);
// Camera and depth of field.
bool QelRenderStateCameraEqual(const QelRenderState& a, const QelRenderState& b);

// These blend what their names say; the rest is a's. `out` may be a, not b.
void QelInterpolateRenderStateCamera(const QelRenderState& a, const QelRenderState& b, double t,
                                     QelRenderState* out);
// The camera's position follows the arc between the two directions of view, about the object.
void QelInterpolateRenderStateCameraOrbit(const QelRenderState& a, const QelRenderState& b,
                                          double t, QelRenderState* out);
// With the settings beyond the plane.
void QelInterpolateRenderStateClipPlane(const QelRenderState& a, const QelRenderState& b, double t,
                                        QelRenderState* out);
