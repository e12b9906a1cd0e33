// The engine's working box. Extending and clipping change `min` and `max` only: call
// UpdateCorners() before the corners or the centre are used again.
#pragma once

#include <cstdint>
#include <span>

#include "math/matrix/QelSSEMatrixInvert.h"
#include "records/QelBoundingBox9.h"

class QelSSEBoundingBox {
public:
    // The twelve edges as pairs of corner indices.
    static constexpr uint8_t kEdges[12][2] = {{0, 1}, {1, 3}, {3, 2}, {2, 0}, {1, 5}, {3, 7},
                                              {2, 6}, {0, 4}, {4, 5}, {5, 7}, {7, 6}, {6, 4}};

    float4 min, max, centre;
    float4 corners[8]; // bit 0 of the index selects max x, bit 1 max y, bit 2 max z

    QelSSEBoundingBox(); // empty

    void Reset();         // makes it empty; any point extends it
    void ResetToOrigin(); // the point (0, 0, 0)
    void UpdateCorners();

    void SetFromBBox9(const QelBoundingBox9& box);
    void InitFromBBox(const QelBoundingBox9& box) { SetFromBBox9(box); }
    void SetFromPoints(std::span<const float4> points);
    void ToBBox9(QelBoundingBox9* box) const;

    // True unless an axis is reversed, as all are in the empty box.
    bool IsValid() const;

    void ExtendByPoint(const float4& point);
    void ExtendByTransformedBox(const QelSSEMatrix& m, const QelSSEBoundingBox& other);

    // Shrinks to the box around what lies on the plane's positive side. Needs fresh corners.
    void ClipAgainstPlane(const float4& plane);

    // How far along the ray (a unit direction) the middle of its way through the box lies; for a
    // ray that misses the box, the point where it passes the centre.
    float DistanceToMiddleAlongRay(const float4& origin, const float4& direction) const;
};
