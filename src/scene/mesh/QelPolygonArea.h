// The area of a polygon as a vector. The corners come one by one.
#pragma once

#include <algorithm>
#include <cmath>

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

    // The unit normal, from which the corners are seen counter-clockwise. False, and the output left
    // alone, for a polygon without an area to speak of: that depends on its own size, not on the
    // unit in which a model is measured.
    bool GetNormal(float4* normal) const {
        constexpr double kFlat = 1e-6;
        const double x = fSum.x, y = fSum.y, z = fSum.z; // squares of small areas need the range
        const double area = std::sqrt(x * x + y * y + z * z);
        if (!(area > kFlat * fLongestSquared) || !std::isfinite(area)) return false;
        *normal = float4(float(x / area), float(y / area), float(z / area), 0);
        return true;
    }

private:
    int fCorners = 0;
    float4 fFirst{0}, fLastSide{0}, fSum{0};
    float fLongestSquared = 0;
};
