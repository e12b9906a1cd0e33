#pragma once

#include <optional>

#include "math/float4.h"

struct QelRenderState;

// What a cut leaves of the scene, whichever look the two sides have: only that throws shadows and
// stands before the mirror. The plane is in world space and keeps its positive side; nothing while
// all is there.
std::optional<float4> QelGetShownHalf(const QelRenderState& state);
