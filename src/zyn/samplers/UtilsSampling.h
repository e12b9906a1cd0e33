// Directions around a normal or a highlight's axis, from two uniform numbers between 0 and 1, both
// included.
#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// Spread evenly over the hemisphere.
float4Result PointOnHemisphere(float u, float v, const float4& normal);

// Distributed like the light that a matt surface reflects.
float4Result PointOnHemisphereCosineWeighted(float u, float v, const float4& normal);

// Distributed like a highlight with that exponent around `axis`. Directions into the surface are
// mirrored out of it.
float4Result PointOnHemispherePhongWeighted(float u, float v, const float4& axis, float exponent,
                                            const float4& normal);

// A highlight's brightness at a cosine to its axis. The total light is about the same for every
// exponent.
float PhongLobe(float cosine, float exponent);

// Keeps a uniform number away from 0 and 1, where directions are at a pole or the horizon and the
// formulas fail. NaN gives the lower end.
float InsideUnit(float x);

} // namespace ZYN
