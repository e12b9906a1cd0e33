#include "math/shapes/QelSSEBoundingBox.h"

#include <cmath>

#include "base/QelAssert.h"
#include "math/shapes/QelFrustum.h"
#include "math/shapes/QelPlaneIntersection.h"

QelSSEBoundingBox::QelSSEBoundingBox() {
    for (float4& corner : corners)
        corner = float4(0, 0, 0, 1);
    Reset();
}

void QelSSEBoundingBox::Reset() {
    min = float4(1e7f, 1e7f, 1e7f, 1e6f);
    max = -min;
    centre = (min + max) * 0.5f;
}

void QelSSEBoundingBox::ResetToOrigin() {
    min = max = float4(0, 0, 0, 1);
    UpdateCorners();
}

void QelSSEBoundingBox::UpdateCorners() {
    for (int i = 0; i < 8; ++i)
        corners[i] = float4(i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z, 1);
    centre = (min + max) * 0.5f;
}

void QelSSEBoundingBox::SetFromBBox9(const QelBoundingBox9& box) {
    min = float4(box.xMin, box.yMin, box.zMin, 1);
    max = float4(box.xMax, box.yMax, box.zMax, 1);
    UpdateCorners();
}

void QelSSEBoundingBox::SetFromPoints(std::span<const float4> points) {
    Reset();
    for (const float4& point : points)
        ExtendByPoint(point);
    UpdateCorners();
}

void QelSSEBoundingBox::ToBBox9(QelBoundingBox9* box) const {
    *box = {min.x, max.x, centre.x, min.y, max.y, centre.y, min.z, max.z, centre.z};
}

bool QelSSEBoundingBox::IsValid() const {
    return max.x >= min.x && max.y >= min.y && max.z >= min.z;
}

void QelSSEBoundingBox::ExtendByPoint(const float4& point) {
    // In this order a NaN leaves the box as it is.
    min = Min(point, min);
    max = Max(point, max);
}

void QelSSEBoundingBox::ExtendByTransformedBox(const QelSSEMatrix& m,
                                               const QelSSEBoundingBox& other) {
    for (const float4& corner : other.corners)
        ExtendByPoint(m * corner);
}

void QelSSEBoundingBox::ClipAgainstPlane(const float4& plane) {
    constexpr float kOnPlane = 1e-20f;

    float distances[8];
    for (int i = 0; i < 8; ++i)
        distances[i] = QelPlaneDistance(plane, corners[i]);

    // Every corner has three edges, so the corners that stay are those on the positive side.
    Reset();
    for (int i = 0; i < 8; ++i)
        if (distances[i] >= 0) ExtendByPoint(corners[i]);

    for (const auto& [start, end] : kEdges) {
        const float d0 = distances[start], d1 = distances[end];
        if ((d0 >= 0) == (d1 >= 0)) continue;
        const float size0 = std::fabs(d0), size1 = std::fabs(d1);
        const float t = size0 > kOnPlane ? 1 / (size1 / size0 + 1) : 0;
        ExtendByPoint(corners[start] + (corners[end] - corners[start]) * t);
    }
}

float QelSSEBoundingBox::DistanceToMiddleAlongRay(const float4& origin,
                                                  const float4& direction) const {
    float4 sum(0.0f);
    int hits = 0;
    for (int face = 0; face < 6; ++face) {
        const int axis = face / 2, other1 = (axis + 1) % 3, other2 = (axis + 2) % 3;
        const bool high = face & 1;
        float4 normal(0.0f);
        normal[axis] = high ? 1 : -1;

        float4 hit;
        if (!QelIntersectRayWithPlane(corners[high ? 7 : 0], normal, origin, direction, &hit,
                                      false))
            continue;
        if (hit[other1] < min[other1] || hit[other1] > max[other1] || hit[other2] < min[other2] ||
            hit[other2] > max[other2])
            continue;
        sum += hit;
        ++hits;
    }

    float4 middle = sum * (1.0f / static_cast<float>(hits));
    if (hits == 0 &&
        !QelIntersectRayWithPlane(centre, direction, origin, direction, &middle, true)) {
        QEL_ASSERT(false, "Should not happen! Bad Camera Ray Intersection math!");
        return 0;
    }
    const float4 way = middle - origin;
    return std::sqrt(Dot3(way, way));
}
