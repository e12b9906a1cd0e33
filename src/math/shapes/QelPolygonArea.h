// The area of a polygon as a vector. The corners come one by one.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "math/QelVectorDouble.h"
#include "math/float4.h"

// Every corner counts: the first three of a polygon that begins at a notch run the other way round
// than the polygon, and may lie on one line.
class QelPolygonArea {
public:
    void Add(const float4& corner) {
        if (fCorners++ == 0) {
            fFirst = corner;
            return;
        }
        const float4 side = corner - fFirst;
        fSum += Cross(fLastSide, side);
        fLongestSquared = std::max(fLongestSquared, Dot3(side, side));
        fLastSide = side;
    }

    // The unit normal, from which the corners are seen counter-clockwise. None for a polygon
    // without an area to speak of: that depends on its own size, not on the unit in which a model
    // is measured.
    std::optional<QelVector3> Normal() const {
        constexpr double kFlat = 1e-6;
        const QelDouble3 sum(fSum.x, fSum.y, fSum.z); // squares of small areas need the range
        const double area = Length(sum);
        if (!(area > kFlat * fLongestSquared) || !std::isfinite(area)) return std::nullopt;
        return QelVector3(sum / area);
    }

private:
    int fCorners = 0;
    float4 fFirst{0}, fLastSide{0}, fSum{0};
    float fLongestSquared = 0;
};
