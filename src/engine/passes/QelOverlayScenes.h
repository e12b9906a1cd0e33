// What the controls need to know of the scene, drawn with the scene's own renderer.
#pragma once

#include "overlay/QelOverlayInput.h"

struct QelGLFrame;

// Frame and camera must outlive the result, and the caches must be up to date with the scene.
QelOverlayScenery QelMakeOverlayScenery(const QelGLFrame& frame, const QelGLCamera& camera);
