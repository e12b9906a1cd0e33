// What rough surfaces show of a bright sky.
//
// A ray that the roughness bends brings only so much light (see Ray::limitSource). What the sky has
// above that comes from rays that are drawn towards it.
#pragma once

#include "zyn/shaders/uber/ShadingFrame.h"

namespace ZYN {

// What a surface shows of the light above the limit, as a mirror and as glass; alpha is 0. Smooth
// ones have shown all of it. The scene may hide it, unless a mirror shows the sky alone. `axis` is
// where rays would go without the roughness, which bends them by about `deviation` radians.
float4 gatherMirroredSun(const ShadingFrame& frame, const Sky& sky, bool behindScene);
float4 gatherSunThroughGlass(const ShadingFrame& frame, const Sky& sky, const float4& axis,
                             float deviation);

} // namespace ZYN
