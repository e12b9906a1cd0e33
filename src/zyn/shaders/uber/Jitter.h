// Random deflection of directions, for rough surfaces.
#pragma once

#include <algorithm>

#include "zyn/tracing/RenderContext.h"

namespace ZYN {

// Two independent normally distributed numbers around 0, from two uniform ones (0 to 1).
inline float2 gaussianPair(float sigma, float u1, float u2) {
    constexpr float kSmallestDraw = 1.0f / 16777215; // a generator's next number above 0
    const float radius = std::sqrt(-2 * std::log(std::max(u1, kSmallestDraw))) * sigma;
    const float angle = 2 * kPi * u2;
    return {radius * std::cos(angle), radius * std::sin(angle)};
}

// The unit direction, deflected along `side` and perpendicular to both.
inline float4 jitterDirection(RenderContext& context, const float4& direction, const float4& side,
                              float roughness) {
    const float2 random = context.nextRandomPair();
    const float2 bend = gaussianPair(roughness * 0.5f, random.x, random.y);
    const float4 otherSide = normalize(Cross(direction, side));
    return normalize(direction + side * bend.x + otherSide * bend.y);
}

} // namespace ZYN
