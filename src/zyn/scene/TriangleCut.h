#pragma once

#include "zyn/rayquery/TriangleRef.h"

namespace ZYN {

// Cuts what is meant of a triangle that reaches across a plane. True when there is something on
// both sides; else *lower is all of it, on whichever side it lies.
bool cutTriangle(int axis, float position, TriangleRef* lower, TriangleRef* upper);

} // namespace ZYN
