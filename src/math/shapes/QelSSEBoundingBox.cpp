#include "math/shapes/QelSSEBoundingBox.h"

#include <algorithm>
#include <cmath>

#include "math/shapes/QelPlane.h"

QelBoundingBox9 QelSSEBoundingBox::ToBBox9() const {
    const float4 centre = Centre();
    return {min.x, max.x, centre.x, min.y, max.y, centre.y, min.z, max.z, centre.z};
}

void QelSSEBoundingBox::ExtendByTransformedBox(const QelSSEMatrix& m,
                                               const QelSSEBoundingBox& other) {
    for (int i = 0; i < 8; ++i)
        ExtendByPoint(m * other.Corner(i));
}

void QelSSEBoundingBox::ClipAgainstPlane(const float4& plane) {
    float4 corners[8];
    float distances[8];
    for (int i = 0; i < 8; ++i) {
        corners[i] = Corner(i);
        distances[i] = DistanceFrom(plane, corners[i]);
    }

    // The new box holds the corners on the positive side and the points where edges cross the
    // plane.
    QelSSEBoundingBox clipped;
    for (int i = 0; i < 8; ++i)
        if (distances[i] >= 0) clipped.ExtendByPoint(corners[i]);

    for (const auto& [start, end] : kEdges) {
        const float d0 = distances[start], d1 = distances[end];
        if ((d0 >= 0) == (d1 >= 0)) continue;
        clipped.ExtendByPoint(corners[start] + (corners[end] - corners[start]) * (d0 / (d0 - d1)));
    }
    *this = clipped;
}

float QelSSEBoundingBox::DistanceToMiddleAlongRay(const float4& origin,
                                                  const float4& direction) const {
    // The ray is inside once it has entered all three pairs of sides and before it leaves one.
    float enter = -INFINITY, leave = INFINITY;
    for (int axis = 0; axis < 3; ++axis) {
        const float toMin = min[axis] - origin[axis], toMax = max[axis] - origin[axis];
        if (direction[axis] == 0) {
            if (toMin > 0 || toMax < 0) leave = -INFINITY;
            continue;
        }
        const float a = toMin / direction[axis], b = toMax / direction[axis];
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
    }
    if (leave <= 0 || leave < enter) return std::fabs(Dot3(Centre() - origin, direction));
    return enter > 0 ? (enter + leave) / 2 : leave; // from inside, the way out counts
}
