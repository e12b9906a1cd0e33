#pragma once

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"

// Larger coordinates often come from damaged positions or matrices.
constexpr float kQelSuspiciousCoordinate = 1e8f;

inline void QelReportDamage(const QelVector3& v) {
    for (int axis = 0; axis < 3; ++axis)
        QEL_ASSERT(std::fabs(v[axis]) < kQelSuspiciousCoordinate, "A coordinate is far too large");
}

// Measures the box around positions that come one by one. Passes over damaged ones, or one stray
// vertex would make the whole scene too large to be seen.
class QelPositionBox {
public:
    void Extend(const QelVector3& position) {
        QelReportDamage(position);
        // By its distance, since a turned mesh spreads a damaged coordinate over all axes.
        if (!(Dot(position, position) < kDamaged * kDamaged)) return;
        for (int axis = 0; axis < 3; ++axis) {
            fMin[axis] = std::min(fMin[axis], position[axis]);
            fMax[axis] = std::max(fMax[axis], position[axis]);
        }
    }

    QelBoundingBox9 Get() const {
        const QelVector3 centre = (fMin + fMax) * 0.5f;
        const QelBoundingBox9 box = {fMin.x,   fMax.x, centre.x, fMin.y,  fMax.y,
                                     centre.y, fMin.z, fMax.z,   centre.z};
        QEL_ASSERT(!IsBad(box), "The mesh's box is invalid");
        return box;
    }

private:
    static constexpr float kMost = kQelSuspiciousCoordinate;
    static constexpr float kDamaged = 1e12f; // far above what models in tiny units reach

    QelVector3 fMin = {kMost, kMost, kMost}, fMax = {-kMost, -kMost, -kMost};
};
