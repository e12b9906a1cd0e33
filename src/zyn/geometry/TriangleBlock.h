// The ray/triangle test, for single rays and for packets of four.
//
// A triangle is projected along the axis on which its normal is longest, and scaled so that one
// division finds the ray's distance. Barycentric coordinates come out times the triangle's doubled
// area, and are compared with that instead of being divided.
#pragma once

#include <type_traits>

#include "zyn/core/Trace.h"
#include "zyn/geometry/Triangle.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/RayPacket4.h"

namespace ZYN {

// What the test reads of a triangle: one cache line. The leaves of a tree hold these side by side.
struct alignas(64) TriangleBlock {
    float mfNormalU, mfNormalV; // the normal, divided by its component along the axis
    float mfVertexK;            // the first vertex along the axis
    float mfSide;               // +1 or -1: the sign of the normal's component along the axis
    float mEdges[4];            // second vertex's weight: U, V; third vertex's: U, V
    float mfVertexU, mfVertexV; // the first vertex across the axis
    float mfArea, mfInvArea;    // doubled, in the projection; positive
    uint32_t mFlags;            // FACE_FLAG
    int32_t mnAxis;             // 0 to 2
    const Triangle* mpTriangle;

    TriangleBlock() = default;
    explicit TriangleBlock(const Triangle& triangle);
};

// Which side of a triangle rays pass through. The front side is the one on which the vertices run
// counter-clockwise.
enum CULLING { CULL_NONE, CULL_BACK, CULL_FRONT };

// The axes that follow the projection axis.
constexpr int32_t TRI_INTERSECT_TABLE[5] = {0, 1, 2, 0, 1};

// The faces that a kind of ray meets: those whose flags, with the wanted ones inverted, have none
// of the tested.
struct FaceVisibility {
    uint32_t mnWanted;
    uint32_t mnTested;

    static FaceVisibility forRay(const Ray& ray) {
        if (ray.getKind() == RAY_SHADOW) return {FACE_CASTS_SHADOWS, FACE_CASTS_SHADOWS};
        return {0, FACE_HIDDEN};
    }
    bool sees(uint32_t flags) const { return ((flags ^ mnWanted) & mnTested) == 0; }
};

// A hit of one ray (T = float) or of four (T = float4), with a bit set for each ray that hits.
template <class T>
struct TriangleHit {
    int mnMask;
    T mDistance;
    T mU, mV; // the weights of the second and the third vertex
};

// Rays as the test and the tree walks take them: single rays and packets run through the same code.
template <class T>
struct RayLines {
    T mOrigin[3];
    T mDirection[3];

    explicit RayLines(const Ray& ray)
        : mOrigin{ray.mOrigin.x, ray.mOrigin.y, ray.mOrigin.z},
          mDirection{ray.mDirection.x, ray.mDirection.y, ray.mDirection.z} {}
    explicit RayLines(const RayPacket4& packet)
        : mOrigin{packet.mOrigin[0], packet.mOrigin[1], packet.mOrigin[2]},
          mDirection{packet.mDirection[0], packet.mDirection[1], packet.mDirection[2]} {}
};

inline int maskLessEqual(float a, float b) { return a <= b; }
inline int maskLessEqual(const float4& a, const float4& b) {
    return _mm_movemask_ps(_mm_cmple_ps(a, b));
}
inline int maskLess(float a, float b) { return a < b; }
inline int maskLess(const float4& a, const float4& b) {
    return _mm_movemask_ps(_mm_cmplt_ps(a, b));
}

// The test itself. `tolerance` widens the triangle by that share of itself, so that packets find no
// gap between neighbours. Distances count from tNear to tFar: both ends included for a single ray,
// both left out for packets.
template <CULLING kCulling, class T>
inline TriangleHit<T> intersectTriangleLines(const TriangleBlock& triangle, const RayLines<T>& rays,
                                             const T& tNear, const T& tFar, float tolerance) {
    const int k = triangle.mnAxis;
    const int u = TRI_INTERSECT_TABLE[k + 1], v = TRI_INTERSECT_TABLE[k + 2];
    const T& directionU = rays.mDirection[u];
    const T& directionV = rays.mDirection[v];
    const T offsetU = T(triangle.mfVertexU) - rays.mOrigin[u];
    const T offsetV = T(triangle.mfVertexV) - rays.mOrigin[v];
    const T offsetK = T(triangle.mfVertexK) - rays.mOrigin[k];

    TriangleHit<T> hit;
    hit.mnMask = ~0;
    const T along =
        triangle.mfNormalU * directionU + rays.mDirection[k] + triangle.mfNormalV * directionV;
    if constexpr (kCulling == CULL_BACK) hit.mnMask = maskLess(along * triangle.mfSide, T(0.0f));
    if constexpr (kCulling == CULL_FRONT) hit.mnMask = maskLess(T(0.0f), along * triangle.mfSide);
    if (hit.mnMask == 0) return hit;

    const T distanceTimes = offsetU * triangle.mfNormalU + offsetK + offsetV * triangle.mfNormalV;
    if constexpr (std::is_same_v<T, float>) {
        hit.mDistance = distanceTimes / along;
        hit.mnMask = maskLessEqual(tNear, hit.mDistance) & maskLessEqual(hit.mDistance, tFar);
    } else {
        hit.mDistance = distanceTimes * reciprocal(along);
        hit.mnMask &= maskLess(tNear, hit.mDistance) & maskLess(hit.mDistance, tFar);
    }
    if (hit.mnMask == 0) return hit;

    const T hitU = hit.mDistance * directionU - offsetU;
    const T hitV = hit.mDistance * directionV - offsetV;
    hit.mU = hitU * triangle.mEdges[0] + hitV * triangle.mEdges[1];
    hit.mV = hitU * triangle.mEdges[2] + hitV * triangle.mEdges[3];
    const float margin = tolerance * triangle.mfArea;
    hit.mnMask &= maskLessEqual(T(-margin), hit.mU) & maskLessEqual(T(-margin), hit.mV) &
                  maskLessEqual(hit.mU + hit.mV, T(triangle.mfArea + margin));
    return hit;
}

// The test of one ray. A hit moves the ray's far end to itself, and notes the weights and the
// triangle. Which faces the ray sees and which one it leaves is the caller's business.
template <CULLING kCulling>
inline bool intersectTriangle(const TriangleBlock& triangle, const RayLines<float>& line,
                              Ray* ray) {
    const TriangleHit<float> hit =
        intersectTriangleLines<kCulling>(triangle, line, ray->mfTMin, ray->mfTMax, 0);
    if (!hit.mnMask) return false;
    ray->mfTMax = hit.mDistance;
    ray->mBarycentric.y = hit.mU * triangle.mfInvArea;
    ray->mBarycentric.z = hit.mV * triangle.mfInvArea;
    ray->mpHit = triangle.mpTriangle;
    return true;
}

} // namespace ZYN
