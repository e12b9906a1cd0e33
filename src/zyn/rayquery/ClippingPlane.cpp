/*
 * Narrows the interval of a ray, or of the four rays of a packet, to the part on the positive side
 * of a plane. A ray that climbs towards that side has its near end raised to the crossing, and one
 * that descends has its far end lowered.
 */
#include "zyn/rayquery/ClippingPlane.h"

#include <algorithm>

#include "zyn/ray/Ray.h"
#include "zyn/ray/RayPacket4.h"

namespace ZYN {

ClippingPlane::ClippingPlane() { addFloatParameter("Plane Equation", &mPlane.x, 4); }

bool ClippingPlane::clipRay(Ray* ray) const {
    const float approach = Dot3(mPlane, ray->mDirection);
    if (approach == 0) return false;
    // For the plane x - 2 = 0 and a ray from x = 0 along (1, 0, 0), this is -(0 - 2) / 1 = 2, so
    // mfTMin becomes at least 2. A plane that isn't normalised gives the same result, since the
    // length of its normal cancels out.
    const float crossing = -(Dot3(mPlane, ray->mOrigin) + mPlane.w) / approach;
    if (approach > 0)
        ray->mfTMin = std::max(ray->mfTMin, crossing);
    else
        ray->mfTMax = std::min(ray->mfTMax, crossing);
    return approach > 0;
}

void ClippingPlane::clipRayPacket4(RayPacket4* packet) const {
    float4 approach(0.0f);
    float4 height(mPlane.w);
    for (int axis = 0; axis < 3; ++axis) {
        approach += packet->mDirection[axis] * mPlane[axis];
        height += packet->mOrigin[axis] * mPlane[axis];
    }
    const float4 crossing = -height * reciprocal(approach);

    // Lanes that don't cross compare false twice, and a NaN crossing changes nothing.
    const __m128 enters = _mm_cmpgt_ps(approach, _mm_setzero_ps());
    const __m128 leaves = _mm_cmplt_ps(approach, _mm_setzero_ps());
    const auto choose = [](__m128 mask, const float4& yes, const float4& no) {
        return float4(_mm_or_ps(_mm_and_ps(mask, yes), _mm_andnot_ps(mask, no)));
    };
    float4& nearest = packet->mMinDistance;
    float4& farthest = packet->mMaxDistance;
    nearest = choose(enters, Max(crossing, nearest), nearest);
    farthest = choose(leaves, Min(crossing, farthest), farthest);
}

uint32_t ClippingPlane::classifyTriangle(const float4& p0, const float4& p1,
                                         const float4& p2) const {
    return isInside(p0) | isInside(p1) << 1 | isInside(p2) << 2;
}

} // namespace ZYN
