// A flat polygon that is cut out of a box: one sampling plane of a volume, or the face where a box
// is cut open.
#pragma once

#include <array>
#include <span>

#include "math/float4.h"
#include "records/QelBoundingBox9.h"
#include "records/QelTypes.h"

class QelSlicePolygon {
public:
    // Four corners to start with, and at most one more for each plane: six of a box and the cut.
    static constexpr int kMostPoints = 11;

    void Add(const QelVector3& point) {
        if (fCount < kMostPoints) fPoints[fCount++] = point;
    }

    std::span<const QelVector3> Points() const { return {fPoints.data(), size_t(fCount)}; }
    bool IsEmpty() const { return fCount == 0; }

private:
    std::array<QelVector3, kMostPoints> fPoints;
    int fCount = 0;
};

// What lies on the positive side of the plane, or on the plane itself.
QelSlicePolygon QelClipToPlane(const QelSlicePolygon& polygon, const float4& plane);

// Where the plane meets the box; empty when it doesn't.
QelSlicePolygon QelSliceBox(const QelBoundingBox9& box, const float4& plane);
