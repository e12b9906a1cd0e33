// Directions around a normal or a highlight's axis, from two uniform numbers between 0 and 1, both
// included.
#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// Spread evenly over the hemisphere.
float4 PointOnHemisphere(float u, float v, const float4& normal);

// As dense as a matt surface weighs light.
float4 PointOnHemisphereCosineWeighted(float u, float v, const float4& normal);

// As dense as a highlight with that exponent around `axis`. What would point into the surface is
// mirrored out of it.
float4 PointOnHemispherePhongWeighted(float u, float v, const float4& axis, float exponent,
                                      const float4& normal);

// A highlight's brightness at a cosine to its axis. All directions together get about the same
// light, whatever the exponent.
float PhongLobe(float cosine, float exponent);

// Keeps a uniform number off 0 and 1, where directions are at a pole or the horizon and the
// formulas lose their footing. Not a number gives the lower end.
float InsideUnit(float x);

} // namespace ZYN
