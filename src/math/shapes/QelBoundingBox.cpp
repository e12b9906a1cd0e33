#include "math/shapes/QelBoundingBox.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/shapes/QelSSEBoundingBox.h"

namespace {

constexpr float kFlat = 1e-20f;
constexpr float kNearlyEqual = 1e-6f;

QelVector3 MinOf(const QelBoundingBox9& box) { return {box.xMin, box.yMin, box.zMin}; }
QelVector3 MaxOf(const QelBoundingBox9& box) { return {box.xMax, box.yMax, box.zMax}; }

bool IsReversed(const QelBoundingBox9& box) {
    return box.xMin > box.xMax || box.yMin > box.yMax || box.zMin > box.zMax;
}

bool IsBadRange(float min, float max, float centre) {
    return !std::isfinite(min) || !std::isfinite(max) || !(min <= centre && centre <= max);
}

void InflateIfFlat(float* min, float* max, float centre) {
    if (std::fabs(*min - *max) >= kFlat || std::fabs(centre - *max) >= kFlat) return;
    // Far from the origin the usual margin would be rounded away, so take the next float.
    const float margin =
        std::max(0.0001f, std::fabs(centre) * std::numeric_limits<float>::epsilon());
    *min = centre - margin;
    *max = centre + margin;
}

} // namespace

QelBoundingBox9 Union(const QelBoundingBox9& a, const QelBoundingBox9& b) {
    const QelVector3 min = {std::min(a.xMin, b.xMin), std::min(a.yMin, b.yMin),
                            std::min(a.zMin, b.zMin)};
    const QelVector3 max = {std::max(a.xMax, b.xMax), std::max(a.yMax, b.yMax),
                            std::max(a.zMax, b.zMax)};
    const QelVector3 centre = 0.5f * (min + max);
    return {min.x, max.x, centre.x, min.y, max.y, centre.y, min.z, max.z, centre.z};
}

bool IsSet(const QelBoundingBox9& box) {
    constexpr QelVector3 kUnset = {kQelUnsetBoxValue, kQelUnsetBoxValue, kQelUnsetBoxValue};
    return !(MinOf(box) == kUnset && MaxOf(box) == kUnset && Centre(box) == kUnset);
}

bool IsBad(const QelBoundingBox9& box) {
    return !QEL_ASSERT(!IsBadRange(box.xMin, box.xMax, box.xCentre),
                       "The box has an invalid range along x") ||
           !QEL_ASSERT(!IsBadRange(box.yMin, box.yMax, box.yCentre),
                       "The box has an invalid range along y") ||
           !QEL_ASSERT(!IsBadRange(box.zMin, box.zMax, box.zCentre),
                       "The box has an invalid range along z");
}

int CountFlatAxes(const QelBoundingBox9& box) {
    if (IsReversed(box)) return 3;
    const QelVector3 extent = Extent(box);
    return (extent.x < kFlat) + (extent.y < kFlat) + (extent.z < kFlat);
}

std::optional<QelBoundingBox9> WithoutFlatAxes(const QelBoundingBox9& box) {
    if (IsReversed(box)) return std::nullopt;
    QelBoundingBox9 inflated = box;
    InflateIfFlat(&inflated.xMin, &inflated.xMax, box.xCentre);
    InflateIfFlat(&inflated.yMin, &inflated.yMax, box.yCentre);
    InflateIfFlat(&inflated.zMin, &inflated.zMax, box.zCentre);
    return inflated;
}

bool NearlyEqual(const QelBoundingBox9& a, const QelBoundingBox9& b) {
    return NearlyEqual(MinOf(a), MinOf(b), kNearlyEqual) &&
           NearlyEqual(MaxOf(a), MaxOf(b), kNearlyEqual) && CentresNearlyEqual(a, b);
}

bool CentresNearlyEqual(const QelBoundingBox9& a, const QelBoundingBox9& b) {
    return NearlyEqual(Centre(a), Centre(b), kNearlyEqual);
}

std::array<QelEdge, 12> EdgesOf(const QelBoundingBox9& box) {
    const QelSSEBoundingBox wide(box);
    std::array<QelEdge, 12> edges;
    for (int i = 0; i < 12; ++i) {
        const auto& [start, end] = QelSSEBoundingBox::kEdges[i];
        edges[i] = {ToVector3(wide.Corner(start)), ToVector3(wide.Corner(end))};
    }
    return edges;
}
