#include "zyn/scene/TriangleCut.h"

#include <cfloat>

namespace ZYN {

// The boxes around what lies below and above the plane. They are a little too large rather than too
// small: a ray must meet them wherever it meets the triangle.
static void halveTriangle(const Triangle& triangle, int axis, float position, BuildBox* below,
                          BuildBox* above) {
    for (int i = 0; i < 3; ++i) {
        const float4& v = *triangle.mpVertices[i];
        const float4& w = *triangle.mpVertices[(i + 1) % 3];
        if (v[axis] <= position) below->extend(v);
        if (v[axis] >= position) above->extend(v);
        if (std::max(v[axis], w[axis]) <= position || std::min(v[axis], w[axis]) >= position)
            continue;

        const float4 rounding = Max(Max(v, -v), Max(w, -w)) * (4 * FLT_EPSILON);
        const float4 crossing = v + (w - v) * ((position - v[axis]) / (w[axis] - v[axis]));
        for (float4 end : {crossing - rounding, crossing + rounding}) {
            end = clamp4(end, Min(v, w), Max(v, w));
            end[axis] = position;
            below->extend(end);
            above->extend(end);
        }
    }
}

bool cutTriangle(const Triangle& triangle, int axis, float position, TriangleRef* lower,
                 TriangleRef* upper) {
    const TriangleRef whole = *lower;
    BuildBox below, above;
    halveTriangle(triangle, axis, position, &below, &above);
    below = below.intersect(whole.getBox());
    above = above.intersect(whole.getBox());
    if (below.isEmpty() != above.isEmpty()) {
        *lower = TriangleRef(whole, below.isEmpty() ? above : below);
        return false;
    }
    if (below.isEmpty()) {
        // Rounding has left nothing. A triangle too many is better than a hole.
        below = above = whole.getBox();
        float4 low = above.mLow, high = below.mHigh;
        low[axis] = high[axis] = position;
        above.mLow = low;
        below.mHigh = high;
    }
    *lower = TriangleRef(whole, below);
    *upper = TriangleRef(whole, above);
    return true;
}

} // namespace ZYN
