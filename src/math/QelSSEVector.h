// Directions and points as float4. Lengths and dot products run over all four lanes, so that a
// direction (w = 0) behaves like its first three.
#pragma once

#include <cmath>
#include <optional>
#include <utility>

#include "math/float4.h"

constexpr float kQelShortestSquaredLength = 1e-6f;

inline float Length(const float4& v) { return std::sqrt(Dot4(v, v)); }

// The unit vector; none when the squared length is below `shortest` or isn't a number.
inline std::optional<float4> TryNormalize(const float4& v,
                                          float shortest = kQelShortestSquaredLength) {
    const float squaredLength = Dot4(v, v);
    if (!(squaredLength >= shortest)) return std::nullopt;
    // The processor's estimate and one Newton step: 22 bits or better.
    const float4 q(squaredLength), r = _mm_rsqrt_ps(q);
    return v * (r * float4(0.5f) * (float4(3.0f) - q * r * r));
}

// The unit vector; zero where TryNormalize has none.
inline float4 Normalized(const float4& v, float shortest = kQelShortestSquaredLength) {
    return TryNormalize(v, shortest).value_or(float4(0.0f));
}

// Two unit directions that are perpendicular to `n` and to each other: second = first x n.
// A zero `n` gives the x and the y axis.
std::pair<float4, float4> PerpendicularBasis(const float4& n);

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
