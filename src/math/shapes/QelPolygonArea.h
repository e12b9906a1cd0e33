// The area of a polygon as a vector, from its corners one by one.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "math/QelVectorDouble.h"
#include "math/float4.h"

// Uses every corner: the first three may lie on a line or, at a notch, turn the other way.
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

    // The unit normal from which the corners run counter-clockwise. None for a negligible area,
    // measured by the polygon's own size and not by the model's unit.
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
