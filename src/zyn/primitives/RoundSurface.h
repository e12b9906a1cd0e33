// The common part of the analytic shapes: reading the client's points, the extent around a core (a
// sphere's centre, a tube's axis), and the surface.
#pragma once

#include <cmath>

#include "zyn/primitives/PathPoint.h"
#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

struct HitAttributes;

inline float4 PositionOf(const PathPoint& point) {
    return {point.mPosition[0], point.mPosition[1], point.mPosition[2], 1};
}
inline float4 DirectionOf(const PathPoint& point) {
    return {point.mDirection[0], point.mDirection[1], point.mDirection[2], 0};
}

// Boxes are slightly larger than their shapes, so that a shape without a radius has a volume too.
inline float BoundsRadius(float radius) { return radius + 1e-7f; }
inline float4 BoundsMargin(float radius) {
    const float reach = BoundsRadius(radius);
    return {reach, reach, reach, 0};
}

struct RoundSurface {
    float4 mCore; // the core's point below the hit, in the collection's space
    float mfRadius;
    const float4* mpDirection; // the normal that the client gave, in world space, or null

    float distanceFrom(const float4& point) const {
        const float4 away = point - mCore;
        return std::abs(std::sqrt(Dot3(away, away)) - mfRadius);
    }
};

// Computes the position and both normals for a hit at `point`, in the collection's space.
void FillRoundSurface(const RoundSurface& surface, const float4& point,
                      const TransformedGeometry& collection, HitAttributes* out);

} // namespace ZYN
