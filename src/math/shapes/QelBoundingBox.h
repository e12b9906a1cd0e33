// Tests and small repairs of the host's nine-float box.
#pragma once

#include "records/QelBoundingBox9.h"

// ---- The new names
inline QelVector3 Extent(const QelBoundingBox9& box) {
    return {box.xMax - box.xMin, box.yMax - box.yMin, box.zMax - box.zMin};
}
inline QelVector3 Centre(const QelBoundingBox9& box) {
    return {box.xCentre, box.yCentre, box.zCentre};
}
bool IsSet(const QelBoundingBox9& box);
// True, and one report for the first bad axis, when an axis isn't finite, is reversed or has its
// centre outside.
bool IsBad(const QelBoundingBox9& box);
// The number of axes without extent; 3 as well when an axis is reversed.
int CountFlatAxes(const QelBoundingBox9& box);
// The box around both, with its centre; kQelEmptyBox changes nothing.
QelBoundingBox9 Union(const QelBoundingBox9& a, const QelBoundingBox9& b);

// ---- The old ones
bool QelBoundingBox9IsSet(const QelBoundingBox9& box);

// How long the box is along each axis.
inline QelVector3 QelBoundingBox9Extent(const QelBoundingBox9& box) {
    return {box.xMax - box.xMin, box.yMax - box.yMin, box.zMax - box.zMin};
}

// True, and one report for the first bad axis, when an axis isn't finite, is reversed or has its
// centre outside.
bool QelBoundingBoxIsBad(const QelBoundingBox9& box);

// The number of axes without extent; 3 as well when an axis is reversed.
int QelBoundingBoxCountFlatAxes(const QelBoundingBox9& box);

// Gives flat axes a small extent. False, and the box unchanged, when an axis is reversed.
bool QelBoundingBoxInflateFlatAxes(QelBoundingBox9* box);

bool QelBoundingBox9NearlyEqual(const QelBoundingBox9& a, const QelBoundingBox9& b);
bool QelBoundingBox9CentresNearlyEqual(const QelBoundingBox9& a, const QelBoundingBox9& b);

// What a measurement starts from: every box within +-1e7 extends it. The centres follow.
constexpr QelBoundingBox9 kQelEmptyBox = {1e7f, -1e7f, 0, 1e7f, -1e7f, 0, 1e7f, -1e7f, 0};
void QelBoundingBox9Extend(QelBoundingBox9* box, const QelBoundingBox9& other);

// The twelve edges: starts[i] to ends[i].
void QelBoundingBox9ToEdgeLines(const QelBoundingBox9& box, QelVector3 starts[12],
                                QelVector3 ends[12]);
