#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// Where a direction meets a triangle.
struct TrianglePlace {
    float4 mDirection; // unit
    float mfDistance;
    float2 mWeights; // of the first two vertices
};

// Picks a uniformly distributed direction from `point` to a triangle. u and v are between 0 and 1,
// both excluded. Returns the fraction of a hemisphere that the triangle covers, or 0 if it is too
// small. Only x, y and z of the points are used.
float SampleSphericalTriangle(const float4* const vertices[3], const float4& point, float u,
                              float v, TrianglePlace* out);

} // namespace ZYN
