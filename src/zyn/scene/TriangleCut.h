#pragma once

#include "zyn/rayquery/TriangleRef.h"

namespace ZYN {

// Splits a part of the triangle at a plane. Returns false when it lies on one side only; *lower is
// then all of it, whichever side that is.
bool cutTriangle(const Triangle& triangle, int axis, float position, TriangleRef* lower,
                 TriangleRef* upper);

} // namespace ZYN
