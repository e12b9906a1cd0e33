// What a surface mirrors, and the light that it gets from all sides.
#pragma once

#include "gl/frame/QelPassInput.h"
#include "gl/surface/QelSurfaceValues.h"

struct QelGLCachedMaterial;

QelSurfaceSky QelMakeSurfaceSky(const QelPassInput& pass, const QelGLCachedMaterial& material);
