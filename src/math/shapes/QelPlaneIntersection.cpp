#include "math/shapes/QelPlaneIntersection.h"

#include <cmath>

bool QelIntersectRayWithPlane(const float4& planePoint, const float4& planeNormal,
                              const float4& origin, const float4& direction, float4* hit,
                              bool allowBehind, float* t) {
    constexpr float kParallel = 1e-12f;
    const float approach = Dot3(direction, planeNormal);
    if (!(std::fabs(approach) > kParallel)) return false;
    const float distance = Dot3(planeNormal, planePoint - origin) / approach;
    if (!allowBehind && distance <= 0) return false;
    *hit = origin + direction * distance;
    if (t) *t = distance;
    return true;
}

bool QelIntersectSegmentWithPlane(const float4& planePoint, const float4& planeNormal,
                                  const float4& start, const float4& end, float4* hit) {
    float t;
    return QelIntersectRayWithPlane(planePoint, planeNormal, start, end - start, hit, true, &t) &&
           t >= 0 && t <= 1;
}

bool QelIntersectSegments2D(float4* hit, const float4 segmentA[2], const float4 segmentB[2],
                            float4* toSegmentB) {
    constexpr float kParallel = 1e-25f;
    const float4 a0 = segmentA[0], b0 = segmentB[0], b1 = segmentB[1];
    const float4 alongA = segmentA[1] - a0, alongB = b1 - b0, between = a0 - b0;
    const float determinant = alongB.x * alongA.y - alongB.y * alongA.x;
    if (!(std::fabs(determinant) >= kParallel)) return false;

    const float onB = (between.x * alongA.y - between.y * alongA.x) / determinant;
    const float onA = (between.x * alongB.y - between.y * alongB.x) / determinant;
    if (!(onA >= 0 && onA <= 1 && onB >= 0 && onB <= 1)) return false;

    *hit = float4(a0.x + onA * alongA.x, a0.y + onA * alongA.y, 0, 1);
    if (toSegmentB) {
        toSegmentB[0] = b0 - *hit;
        toSegmentB[1] = b1 - *hit;
    }
    return true;
}
