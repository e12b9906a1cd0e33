// The engine's working box.
#pragma once

#include <cstdint>

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelBoundingBox9.h"

class QelSSEBoundingBox {
public:
    // The twelve edges as pairs of corner indices.
    static constexpr uint8_t kEdges[12][2] = {{0, 1}, {1, 3}, {3, 2}, {2, 0}, {1, 5}, {3, 7},
                                              {2, 6}, {0, 4}, {4, 5}, {5, 7}, {7, 6}, {6, 4}};

    // A new box is empty: any point within +-1e7 extends it.
    float4 min = float4(1e7f, 1e7f, 1e7f, 1), max = float4(-1e7f, -1e7f, -1e7f, 1);

    QelSSEBoundingBox() = default;
    explicit QelSSEBoundingBox(const QelBoundingBox9& box)
        : min(box.xMin, box.yMin, box.zMin, 1), max(box.xMax, box.yMax, box.zMax, 1) {}
    QelSSEBoundingBox(const float4& min, const float4& max) : min(min), max(max) {}

    // Bit 0 of the index selects max x, bit 1 max y, bit 2 max z.
    float4 Corner(int index) const {
        return float4(index & 1 ? max.x : min.x, index & 2 ? max.y : min.y,
                      index & 4 ? max.z : min.z, 1);
    }
    float4 Centre() const { return (min + max) * 0.5f; }
    QelBoundingBox9 ToBBox9() const; // for clients

    // False if an axis is reversed, as in an empty box.
    bool IsValid() const { return max.x >= min.x && max.y >= min.y && max.z >= min.z; }

    // Ignores NaN.
    void ExtendByPoint(const float4& point) {
        min = Min(point, min);
        max = Max(point, max);
    }
    void ExtendByTransformedBox(const QelSSEMatrix& m, const QelSSEBoundingBox& other);

    // Shrinks to the box around the part on the plane's positive side.
    void ClipAgainstPlane(const float4& plane);

    // The distance along the ray (a unit direction) to the middle of its way through the box. If
    // the ray misses, to the point closest to the centre. For clients.
    float DistanceToMiddleAlongRay(const float4& origin, const float4& direction) const;
};
