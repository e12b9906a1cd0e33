/*
 * Builds four planes at once, one per lane, either between neighbouring rays from a common apex or
 * from given points and normals. Both ways bring their input into rows of x, y and z and end in
 * SetPlanes(), which splits the normals by sign and computes the distances.
 */
#include "zyn/cameras/PacketFrustum4.h"

#include "zyn/math/Matrix4.h"

namespace ZYN {

// Lane i of the result is lane i + 1 of the input.
static float4 NextLane(const float4& v) { return _mm_shuffle_ps(v, v, _MM_SHUFFLE(0, 3, 2, 1)); }

// The planes with these normals, through points given as rows of x, y and z.
static void SetPlanes(PacketFrustum4* out, const float4 points[3], const float4 normals[3],
                      bool flip, float margin) {
    const float sign = flip ? -1.0f : 1.0f;
    float4 squared(0.0f);
    float4 distance(0.0f);
    for (int axis = 0; axis < 3; ++axis) {
        const float4 normal = normals[axis] * sign;
        squared += normal * normal;
        distance += normal * points[axis];
        out->mNormalPositive[axis] = Max(normal, float4(0.0f));
        out->mNormalNegative[axis] = Min(normal, float4(0.0f));
    }
    // The normals keep their length, so the margin is multiplied by it. For the normal (0, 0, 2),
    // a point at z = 3 and a margin of 0.5 this is -(6 + 1) = -7, a plane at z = 3.5.
    out->mDistance = -(distance + float4(_mm_sqrt_ps(squared)) * margin);
}

void PacketFrustum4::build(const float4& apex, const float4 directions[3], bool flip,
                           float margin) {
    const float4 points[3] = {float4(apex.x), float4(apex.y), float4(apex.z)};
    float4 normals[3];
    for (int axis = 0; axis < 3; ++axis) {
        const float4& a = directions[(axis + 1) % 3];
        const float4& b = directions[(axis + 2) % 3];
        // Lane i is the cross product of directions i and i + 1, and lane 3 pairs with lane 0 to
        // close the frustum. The directions must therefore be in order around it.
        normals[axis] = a * NextLane(b) - NextLane(a) * b;
    }
    SetPlanes(this, points, normals, flip, margin);
}

void PacketFrustum4::build(const float4 points[4], const float4 normals[4], bool flip,
                           float margin) {
    const Matrix4 pointRows = Transposed({{points[0], points[1], points[2], points[3]}});
    const Matrix4 normalRows = Transposed({{normals[0], normals[1], normals[2], normals[3]}});
    SetPlanes(this, pointRows.columns, normalRows.columns, flip, margin);
}

} // namespace ZYN
