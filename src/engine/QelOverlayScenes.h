// What the controls need to know of the scene, drawn with the scene's own renderer.
#pragma once

#include "overlay/QelOverlayInput.h"

struct QelGLFrame;

// Frame and camera must outlive the answer, and the caches must be as a frame of the same scene
// left them.
QelOverlayScenery QelMakeOverlayScenery(const QelGLFrame& frame, const QelGLCamera& camera);
