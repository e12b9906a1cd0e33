#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// Where a direction meets a triangle.
struct TrianglePlace {
    float4 mDirection; // unit
    float mfDistance;
    float2 mWeights; // of the first two vertices
};

// Picks a direction from `point` to a triangle, all equally likely among those that meet it. u and
// v lie between 0 and 1, both excluded. The answer is the share of a hemisphere that the triangle
// covers, or 0 when there is too little to aim at. Only x, y and z of the points count.
float SampleSphericalTriangle(const float4* const vertices[3], const float4& point, float u,
                              float v, TrianglePlace* out);

} // namespace ZYN
