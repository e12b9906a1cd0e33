#pragma once

#include "zyn/math/Matrix4.h"

namespace ZYN {

// An axis-aligned box. A new one is empty: its minimum is above its maximum, so that the first
// point or box sets it.
struct BBox {
    float4 mvMin = float4(kBigValuef);
    float4 mvMax = float4(-kBigValuef);

    // Ignores NaN lanes.
    void extend(const float4& point) {
        mvMin = Min(point, mvMin);
        mvMax = Max(point, mvMax);
    }
    void extend(const BBox& box) {
        mvMin = Min(box.mvMin, mvMin);
        mvMax = Max(box.mvMax, mvMax);
    }

    // The common part of both boxes; empty if they don't overlap.
    BBox intersect(const BBox& other) const {
        return {Max(mvMin, other.mvMin), Min(mvMax, other.mvMax)};
    }

    float4 extent() const { return mvMax - mvMin; }

    // Half the surface area.
    float halfSurface() const {
        const float4 e = extent();
        return e.x * e.y + e.y * e.z + e.z * e.x;
    }

    // Whether the box contains no point.
    bool isEmpty() const { return (_mm_movemask_ps(_mm_cmple_ps(mvMin, mvMax)) & 7) != 7; }

    bool isInside(const BBox& outer) const {
        const __m128 inside =
            _mm_and_ps(_mm_cmple_ps(outer.mvMin, mvMin), _mm_cmple_ps(mvMax, outer.mvMax));
        return (_mm_movemask_ps(inside) & 7) == 7;
    }
};

// The box around the eight transformed corners, also for an inverted input.
inline BBox transformBox(const Matrix4& matrix, const BBox& box) {
    BBox transformed;
    for (int corner = 0; corner < 8; ++corner) {
        const float4 p((corner & 1 ? box.mvMax : box.mvMin).x,
                       (corner & 2 ? box.mvMax : box.mvMin).y,
                       (corner & 4 ? box.mvMax : box.mvMin).z, 1);
        transformed.extend(TransformPoint(matrix, p));
    }
    return transformed;
}

} // namespace ZYN
