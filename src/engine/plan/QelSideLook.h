// What a block of render settings asks to be drawn, one pass for each kind of primitive.
#pragma once

#include "engine/plan/QelGLReadiness.h"
#include "gl/frame/QelRenderMode.h"
#include "records/QelRenderSettings.h"
#include "scene/frame/QelBoundRecord.h"
#include "scene/settings/QelRenderStyles.h"

// The passes for OpenGL: faces that the ray tracer draws are left out. `floatPixels` tells of
// the host's buffer, `mapSlot` is the map that the unlit-texture style shows.
QelSideLook QelCollectSideLook(const QelRenderSettings& settings, int32_t mapSlot, bool floatPixels,
                               int renderQuality, const QelGLReadiness& gl);

// Whether the ray tracer has to stand in for OpenGL. The reason goes to the log.
bool QelNeedsRaytraceFallback(const QelRenderSettings& settings, bool floatPixels,
                              int renderQuality, const QelGLReadiness& gl);

// Whether the frame shows volumes, in place of everything else.
bool QelShowsVolume(const QelBoundRecord& bound);
