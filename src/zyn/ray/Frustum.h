#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

// The volume covered by the rays of a screen region, for tests of whole boxes. A point p is inside
// if every plane gives dot(plane, p) < 0.
class Frustum {
public:
    static constexpr int kMaxPlanes = 8;
    static constexpr int32_t INCOHERENT = -1; // the rays' directions don't share their signs

    void addPlane(const float4& point, const float4& normal);
    void setRaySignMask(int32_t mask);

    // Bits 0 to 2 for negative x, y, z; INCOHERENT if several directions differ.
    static int32_t signsOf(const float4& direction) { return _mm_movemask_ps(direction) & 7; }
    static int32_t sharedSigns(const float4 directions[4]);

    // Four side planes and four that cut the corners. The corners are directions from the apex.
    void build(const float4& apex, const float4 corners[4]);

    float4 mCentralDirection = float4(0.0f);
    float4 mPlanes[kMaxPlanes];
    float4 mApex = {0, 0, 0, 1};
    int32_t mnPlanes = 0;

    int32_t mnRaySignMask = INCOHERENT;
};

} // namespace ZYN
