// Planes, and intersections with lines. A plane (a, b, c, d) contains the points with a x + b y + c
// z + d = 0; its normal (a, b, c) has unit length. Points have w = 1.
#pragma once

#include <cmath>
#include <optional>

#include "math/QelVectorDouble.h"
#include "math/float4.h"

inline float4 NormalOf(const float4& plane) { return float4(plane.x, plane.y, plane.z, 0); }

// The axis closest to the normal (0 x, 1 y, 2 z). Dropping it projects the plane to two dimensions.
int DominantAxis(const float4& normal);

// Positive on the side of the normal.
inline float DistanceFrom(const float4& plane, const float4& point) { return Dot4(plane, point); }

// The corners run counter-clockwise seen from the side of the normal. None for collinear points.
std::optional<float4> PlaneThrough(const float4& p0, const float4& p1, const float4& p2);
std::optional<QelDouble4> PlaneThrough(const QelDouble3& p0, const QelDouble3& p1,
                                       const QelDouble3& p2);

// A zero normal gives the zero plane.
float4 PlaneAt(const float4& point, const float4& normal);

// Any point of the plane. None if it has no normal.
std::optional<float4> PointOn(const float4& plane); // for clients

// The t for which origin + t * direction lies on the plane, negative behind the origin. None if the
// ray is parallel to it.
inline std::optional<float> IntersectRayWithPlane(const float4& origin, const float4& direction,
                                                  const float4& plane) {
    constexpr float kParallel = 1e-12f;
    const float approach = Dot3(direction, plane);
    if (!(std::fabs(approach) > kParallel)) return std::nullopt;
    return -Dot4(plane, origin) / approach;
}

// The ends belong to the segment.
std::optional<float4> IntersectSegmentWithPlane(const float4& start, const float4& end,
                                                const float4& plane); // for clients

// Where two segments cross, on x and y only, with z = 0.
struct QelCrossing {
    float4 point;
    float4 toEndsOfB[2]; // from the point
};
std::optional<QelCrossing> IntersectSegments2D(const float4 a[2], const float4 b[2]); // for clients
