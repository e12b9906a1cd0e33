#include "math/shapes/QelBoundingBox.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "base/QelAssert.h"
#include "math/shapes/QelSSEBoundingBox.h"

namespace {

constexpr float kFlat = 1e-20f;
constexpr float kNearlyEqual = 1e-6f;

// One axis of a box: the record holds x, y and z one after the other.
struct Range {
    float min, max, centre;
};
static_assert(sizeof(QelBoundingBox9) == 3 * sizeof(Range));

Range GetRange(const QelBoundingBox9& box, int axis) {
    const Range ranges[3] = {{box.xMin, box.xMax, box.xCentre},
                             {box.yMin, box.yMax, box.yCentre},
                             {box.zMin, box.zMax, box.zCentre}};
    return ranges[axis];
}

bool IsReversed(const QelBoundingBox9& box) {
    return box.xMin > box.xMax || box.yMin > box.yMax || box.zMin > box.zMax;
}

bool IsBad(const Range& range) {
    return QEL_BAD_FLOAT(range.min) || QEL_BAD_FLOAT(range.max) || QEL_BAD_FLOAT(range.centre) ||
           range.min > range.max || range.centre < range.min || range.centre > range.max;
}

void InflateIfFlat(float* min, float* max, float centre) {
    if (std::fabs(*min - *max) >= kFlat || std::fabs(centre - *max) >= kFlat) return;
    // Far from the origin the usual margin would be lost in rounding; the next float is not.
    const float margin =
        std::max(0.0001f, std::fabs(centre) * std::numeric_limits<float>::epsilon());
    *min = centre - margin;
    *max = centre + margin;
}

} // namespace

bool IsSet(const QelBoundingBox9& box) { return QelBoundingBox9IsSet(box); }
bool IsBad(const QelBoundingBox9& box) { return QelBoundingBoxIsBad(box); }
int CountFlatAxes(const QelBoundingBox9& box) { return QelBoundingBoxCountFlatAxes(box); }
QelBoundingBox9 Union(const QelBoundingBox9& a, const QelBoundingBox9& b) {
    QelBoundingBox9 box = a;
    QelBoundingBox9Extend(&box, b);
    return box;
}

bool QelBoundingBox9IsSet(const QelBoundingBox9& box) {
    for (int axis = 0; axis < 3; ++axis) {
        const Range range = GetRange(box, axis);
        if (range.min != kQelUnsetBoxValue || range.max != kQelUnsetBoxValue ||
            range.centre != kQelUnsetBoxValue)
            return true;
    }
    return false;
}

bool QelBoundingBoxIsBad(const QelBoundingBox9& box) {
    constexpr const char* kMessages[3] = {"Bad X Bbox Range ", "Bad Y Bbox Range ",
                                          "Bad Z Bbox Range "};
    for (int axis = 0; axis < 3; ++axis) {
        if (!IsBad(GetRange(box, axis))) continue;
        QEL_ASSERT(false, kMessages[axis]);
        return true;
    }
    return false;
}

int QelBoundingBoxCountFlatAxes(const QelBoundingBox9& box) {
    if (IsReversed(box)) return 3;
    int flatAxes = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const Range range = GetRange(box, axis);
        if (std::fabs(range.min - range.max) < kFlat) ++flatAxes;
    }
    return flatAxes;
}

bool QelBoundingBoxInflateFlatAxes(QelBoundingBox9* box) {
    if (IsReversed(*box)) return false;
    InflateIfFlat(&box->xMin, &box->xMax, box->xCentre);
    InflateIfFlat(&box->yMin, &box->yMax, box->yCentre);
    InflateIfFlat(&box->zMin, &box->zMax, box->zCentre);
    return true;
}

bool QelBoundingBox9NearlyEqual(const QelBoundingBox9& a, const QelBoundingBox9& b) {
    for (int axis = 0; axis < 3; ++axis) {
        const Range ra = GetRange(a, axis), rb = GetRange(b, axis);
        if (!(std::fabs(ra.min - rb.min) <= kNearlyEqual) ||
            !(std::fabs(ra.max - rb.max) <= kNearlyEqual))
            return false;
    }
    return QelBoundingBox9CentresNearlyEqual(a, b);
}

bool QelBoundingBox9CentresNearlyEqual(const QelBoundingBox9& a, const QelBoundingBox9& b) {
    return std::fabs(a.xCentre - b.xCentre) <= kNearlyEqual &&
           std::fabs(a.yCentre - b.yCentre) <= kNearlyEqual &&
           std::fabs(a.zCentre - b.zCentre) <= kNearlyEqual;
}

void QelBoundingBox9Extend(QelBoundingBox9* box, const QelBoundingBox9& other) {
    const auto extend = [](float* min, float* max, float* centre, const Range& range) {
        *min = std::min(*min, range.min);
        *max = std::max(*max, range.max);
        *centre = (*min + *max) * 0.5f;
    };
    extend(&box->xMin, &box->xMax, &box->xCentre, GetRange(other, 0));
    extend(&box->yMin, &box->yMax, &box->yCentre, GetRange(other, 1));
    extend(&box->zMin, &box->zMax, &box->zCentre, GetRange(other, 2));
}

void QelBoundingBox9ToEdgeLines(const QelBoundingBox9& box, QelVector3 starts[12],
                                QelVector3 ends[12]) {
    const auto corner = [&box](int index) {
        return QelVector3{index & 1 ? box.xMax : box.xMin, index & 2 ? box.yMax : box.yMin,
                          index & 4 ? box.zMax : box.zMin};
    };
    for (size_t i = 0; i < std::size(QelSSEBoundingBox::kEdges); ++i) {
        starts[i] = corner(QelSSEBoundingBox::kEdges[i][0]);
        ends[i] = corner(QelSSEBoundingBox::kEdges[i][1]);
    }
}
