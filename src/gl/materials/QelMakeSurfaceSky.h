// The environment of a surface: what it reflects, and the light that reaches it from all sides.
#pragma once

#include "gl/frame/QelPassInput.h"
#include "gl/surface/QelSurfaceValues.h"

struct QelGLCachedMaterial;

// `material` may have surroundings of its own. Null: those of the scene.
QelSurfaceSky QelMakeSurfaceSky(const QelPassInput& pass,
                                const QelGLCachedMaterial* material = nullptr);

QelSurfaceBackdrop QelMakeSurfaceBackdrop(const QelPassInput& pass);
