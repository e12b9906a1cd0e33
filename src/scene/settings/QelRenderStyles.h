// What a render state asks for: which styles, which renderer, which way through the engine.
//
// A side of the frame "draws faces in a style" when its faces are on and have that style. The far
// side is the context block while the clip plane is enabled, and the near one otherwise.
#pragma once

#include "records/QelRenderState.h"

// Whether each side draws anything and has `style` for its faces.
void QelRenderStateTestFaceStyle(bool* nearOut, bool* farOut, const QelRenderState& state,
                                 uint64_t style);

// Ray-traced faces on either side, or a material preview.
bool QelRenderStateIsRaytraced(const QelRenderState& state);
bool QelRenderStateUsesSmoothOrRaytraced(const QelRenderState& state);

// True when the frame needs both renderers. The outputs may be NULL.
bool QelRenderStateCheckRaytraceMix(const QelRenderState& state, bool* needsGL = nullptr,
                                    bool* needsRaytrace = nullptr);

// True when nothing but shaded or depth faces is to be seen. `shaded` tells whether a side has
// smooth or ray-traced faces.
bool QelRenderStateHasOnlyShadedFaces(const QelRenderState& state, bool* shaded);

// No stereo, no cross-section, no depth of field.
bool QelRenderStateIsPlainView(const QelRenderState& state);

// Cartoon and sketch go through the multipass graph.
bool QelRenderStateUsesMultiPassGraph(const QelRenderState& state);
// Looks only at the style of the current settings, drawn or not.
bool QelRenderStateCurrentStyleUsesMultiPassGraph(const QelRenderState& state);

// Three styles: sketch, cartoon, depth.
const uint64_t* QelGetGraphAndDepthStyles();
bool QelRenderStateUsesGraphOrDepthStyle(const QelRenderState& state);
