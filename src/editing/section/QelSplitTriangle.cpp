#include "editing/section/QelSplitTriangle.h"

#include "math/QelVector.h"

namespace {

QelClipCorner Between(const QelClipCorner& a, const QelClipCorner& b, float t) {
    return {Lerp(a.position, b.position, t), Lerp(a.normal, b.normal, t),
            a.texture + (b.texture - a.texture) * t};
}

} // namespace

QelTrianglePart::QelTrianglePart(const QelClipTriangle& triangle, const float4& plane,
                                 QelPlaneSide side) {
    const float direction = side == QelPlaneSide::kPositive ? 1 : -1;
    std::array<float, 3> heights; // above the plane, on the side that is kept
    for (int i = 0; i < 3; ++i)
        heights[i] = direction * Dot4(plane, ToPoint(triangle[i].position));
    if (heights[0] == 0 && heights[1] == 0 && heights[2] == 0 && side == QelPlaneSide::kNegative)
        return;

    std::array<QelClipCorner, 4> corners;
    size_t count = 0;
    for (int i = 0; i < 3; ++i) {
        const int next = (i + 1) % 3;
        if (heights[i] >= 0) corners[count++] = triangle[i];
        if (!(heights[i] * heights[next] < 0)) continue;
        // Always from the same end, so that the two parts match exactly.
        const int from = heights[i] * direction > 0 ? i : next, to = i + next - from;
        corners[count++] =
            Between(triangle[from], triangle[to], heights[from] / (heights[from] - heights[to]));
    }
    for (size_t i = 2; i < count; ++i)
        fTriangles[fCount++] = {corners[0], corners[i - 1], corners[i]};
}
