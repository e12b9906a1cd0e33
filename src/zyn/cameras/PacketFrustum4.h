#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// The space of four rays, as four planes side by side: one lane for each plane. The components of
// the normals are split by sign, so that a box test picks the nearest corner without a branch.
struct PacketFrustum4 {
    float4 mNormalPositive[3]; // x, y, z where above 0, else 0
    float4 mNormalNegative[3];
    float4 mDistance;

    // The rows of four directions from an apex. `flip` turns the planes around, `margin` moves them
    // outwards.
    void build(const float4& apex, const float4 directions[3], bool flip, float margin);
    void build(const float4 points[4], const float4 normals[4], bool flip, float margin);
};

} // namespace ZYN
