// A flat polygon cut out of a box: one sampling plane of a volume, or the cut face of a box.
#pragma once

#include <array>
#include <span>

#include "math/float4.h"
#include "records/QelBoundingBox9.h"
#include "records/QelTypes.h"

class QelSlicePolygon {
public:
    // Four corners to start with, and at most one more for each plane: the box's six and the cut.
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

// The part on the positive side of the plane, or on the plane itself.
QelSlicePolygon QelClipToPlane(const QelSlicePolygon& polygon, const float4& plane);

// The section of the box with the plane; empty if they don't meet.
QelSlicePolygon QelSliceBox(const QelBoundingBox9& box, const float4& plane);
