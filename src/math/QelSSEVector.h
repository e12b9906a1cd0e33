// Lengths and unit vectors of float4. They use all four lanes, so that directions (w = 0) behave
// like three-component vectors.
#pragma once

#include <cmath>
#include <optional>
#include <utility>

#include "math/float4.h"

constexpr float kQelShortestSquaredLength = 1e-6f;

inline float Length(const float4& v) { return std::sqrt(Dot4(v, v)); }
inline float DistanceSquared(const float4& a, const float4& b) { return Dot3(a - b, a - b); }

// The unit vector; none if the squared length is below `shortest` or NaN.
inline std::optional<float4> TryNormalize(const float4& v,
                                          float shortest = kQelShortestSquaredLength) {
    const float squaredLength = Dot4(v, v);
    if (!(squaredLength >= shortest)) return std::nullopt;
    // The processor's estimate and one Newton step: 22 bits or better.
    const float4 q(squaredLength), r = _mm_rsqrt_ps(q);
    return v * (r * float4(0.5f) * (float4(3.0f) - q * r * r));
}

// The unit vector, or zero if there is none.
inline float4 Normalized(const float4& v, float shortest = kQelShortestSquaredLength) {
    return TryNormalize(v, shortest).value_or(float4(0.0f));
}

// Two unit vectors perpendicular to `n` and to each other: second = first x n. A zero `n` gives the
// x and y axes.
std::pair<float4, float4> PerpendicularBasis(const float4& n);
