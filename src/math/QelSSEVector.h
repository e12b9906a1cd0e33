// Directions and points as float4. Lengths and dot products run over all four lanes, so that a
// direction (w = 0) behaves like its first three.
#pragma once

#include "math/float4.h"

constexpr float kQelShortestSquaredLength = 1e-6f;

// Reciprocal square root: the processor's estimate and one Newton step, 22 bits or better.
inline float4 QelSSEInverseSqrt(const float4& v) {
    const float4 r = _mm_rsqrt_ps(v);
    return r * float4(0.5f) * (float4(3.0f) - v * r * r);
}

// False when `v` is shorter than the threshold (a squared length): `out` is then the fallback, or
// `v` itself without one.
inline bool QelSSENormalize(const float4& v, float4* out, const float4* fallback = nullptr,
                            float threshold = kQelShortestSquaredLength) {
    const float squaredLength = Dot4(v, v);
    if (!(squaredLength >= threshold)) {
        *out = fallback ? *fallback : v;
        return false;
    }
    *out = v * QelSSEInverseSqrt(float4(squaredLength));
    return true;
}

// The unit vector, or zero when `v` is shorter than the threshold.
inline float4 QelSSENormalizedOrZero(const float4& v, float threshold = kQelShortestSquaredLength) {
    const float4 zero(0.0f);
    float4 unit;
    QelSSENormalize(v, &unit, &zero, threshold);
    return unit;
}

// Two unit directions that are perpendicular to `n` and to each other: v = u x n.
// A zero `n` gives the x and the y axis.
void QelSSEPerpendicularBasis(const float4& n, float4* u, float4* v);
