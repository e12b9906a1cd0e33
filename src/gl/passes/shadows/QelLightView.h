// The scene as seen from a light, for its shadow map.
#pragma once

#include <optional>

#include "gl/camera/QelShadowBounds.h"
#include "gl/surface/QelGLCachedLight.h"

struct QelLightView {
    QelSSEMatrix worldToLight;
    QelSSEMatrix projection;
    float nearDistance = 0, farDistance = 0;
    // Depths are drawn this much too far, as a part of the depth range: a surface must not shadow
    // itself.
    float bias = 0;
    // By how much rounding moves the depths of a lamp's map, most where the scene lies far from the
    // origin.
    float rounding = 0;
    float width = 0; // of what an infinite light's map shows, in scene units
};

// `face` is one of the cube's, in the order of QelGLLightShadowMap; other lights have the first
// alone. Nothing when no shadow can fall on what the camera sees.
std::optional<QelLightView> QelLookFromLight(const QelGLCachedLight& light, int face,
                                             const QelShadowBounds& bounds);
