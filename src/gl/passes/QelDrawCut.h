// The plane of the cross-section, and the outline where it meets the meshes.
#pragma once

#include "gl/frame/QelGLPass.h"

// Between the two sides of a cut scene.
void QelDrawCut(const QelGLPass& pass);
