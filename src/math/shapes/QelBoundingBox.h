// Tests and small repairs of the host's nine-float box.
#pragma once

#include <array>
#include <optional>

#include "records/QelBoundingBox9.h"

// The start of a measurement: any box within +-1e7 extends it.
constexpr QelBoundingBox9 kQelEmptyBox = {1e7f, -1e7f, 0, 1e7f, -1e7f, 0, 1e7f, -1e7f, 0};

// The size along each axis.
inline QelVector3 Extent(const QelBoundingBox9& box) {
    return {box.xMax - box.xMin, box.yMax - box.yMin, box.zMax - box.zMin};
}
inline QelVector3 Centre(const QelBoundingBox9& box) {
    return {box.xCentre, box.yCentre, box.zCentre};
}

// The box around both, with its centre.
QelBoundingBox9 Union(const QelBoundingBox9& a, const QelBoundingBox9& b);

// False for a box that the host hasn't measured yet.
bool IsSet(const QelBoundingBox9& box); // for clients

// Whether an axis isn't finite, is reversed or has its centre outside. Reports the first one.
bool IsBad(const QelBoundingBox9& box);

// The number of axes without extent, or 3 if any axis is reversed.
int CountFlatAxes(const QelBoundingBox9& box);

// The same box with a small extent along flat axes. None if an axis is reversed.
std::optional<QelBoundingBox9> WithoutFlatAxes(const QelBoundingBox9& box);

// Equal to within 1e-6: all values, or only the centre.
bool NearlyEqual(const QelBoundingBox9& a, const QelBoundingBox9& b);
bool CentresNearlyEqual(const QelBoundingBox9& a, const QelBoundingBox9& b);

struct QelEdge {
    QelVector3 start, end;
};
std::array<QelEdge, 12> EdgesOf(const QelBoundingBox9& box);
