// What rough surfaces show of a bright sky.
//
// A ray that the roughness bends rarely meets the sun, and leaves a white dot in the picture when
// it does. So such a ray brings only so much light. What the sky has above that comes from rays
// that are drawn towards it.
#pragma once

#include "zyn/shaders/uber/ShadingFrame.h"

namespace ZYN {

// What a bent ray brings at most: a sunlit wall is darker.
constexpr float kBrightestBent = 4;

// The light of a ray that the surface bent, without more than that. Smooth surfaces keep all.
inline float4 limitBent(const ShadingFrame& frame, const float4& color) {
    return frame.mfRoughness > 0 ? Min(color, float4(kBrightestBent)) : color;
}

// What a rough surface shows of the light above the limit, as a mirror and as glass; alpha is 0.
// The scene may hide it, unless a mirror shows the sky alone. `axis` is where rays would go without
// the roughness, which bends them by about `deviation` radians.
float4 gatherMirroredSun(const ShadingFrame& frame, const Sky& sky, bool behindScene);
float4 gatherSunThroughGlass(const ShadingFrame& frame, const Sky& sky, const float4& axis,
                             float deviation);

} // namespace ZYN
