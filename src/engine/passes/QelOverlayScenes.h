// Draws what the controls need of the scene, such as its depth, with the scene's own renderer.
#pragma once

#include "overlay/QelOverlayInput.h"

struct QelGLFrame;

// Frame and camera must outlive the result, and the caches must be up to date with the scene.
QelOverlayScenery QelMakeOverlayScenery(const QelGLFrame& frame, const QelGLCamera& camera);
