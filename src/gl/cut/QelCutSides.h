// The two sides of the cross-section, and the order in which a frame draws them.
//
// The current render settings hold on the positive side of the plane, the context settings on its
// negative side. Which of the two is far and which is near depends on where the eye stands.
#pragma once

#include <optional>
#include <vector>

#include "math/float4.h"

class QelGLCamera;
struct QelRenderSettings;
struct QelRenderState;

struct QelCutSide {
    const QelRenderSettings* settings;
    // The plane, turned so that this side is its positive one. None: the scene isn't cut.
    std::optional<float4> cut;        // in eye space
    std::optional<float4> cutInWorld; // the same plane
    bool isFar = false;               // the eye is on the other side
};

// The far side first, since the near one covers it. The whole scene when it isn't cut.
std::vector<QelCutSide> QelGetCutSides(const QelRenderState& state, const QelGLCamera& camera);

// Whether the scene is cut into halves that are pictures of their own. Those that look alike
// aren't, unless something is to be seen between them.
bool QelIsInHalves(const QelRenderState& state);

// The same for surfaces. Sides that look alike are drawn as one. What lies in the plane itself is
// left out, or rounding would leave shreds of it; but the far side goes on below a near one.
std::vector<QelCutSide> QelGetSurfaceSides(const QelRenderState& state, const QelGLCamera& camera);
