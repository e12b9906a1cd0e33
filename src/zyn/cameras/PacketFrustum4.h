#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// The frustum of four rays as four planes, one per lane. The components of the normals are split by
// sign, so that a box test finds the nearest corner without a branch.
struct PacketFrustum4 {
    float4 mNormalPositive[3]; // x, y, z where above 0, else 0
    float4 mNormalNegative[3];
    float4 mDistance;

    // From the rows of four directions and their apex. `flip` reverses the planes, `margin` moves
    // them outwards.
    void build(const float4& apex, const float4 directions[3], bool flip, float margin);
    void build(const float4 points[4], const float4 normals[4], bool flip, float margin);
};

} // namespace ZYN
