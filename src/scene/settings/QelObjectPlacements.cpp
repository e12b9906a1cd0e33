#include "scene/settings/QelObjectPlacements.h"

#include <algorithm>
#include <iterator>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/settings/QelSettingValues.h"

void QelInitUnitScales(QelObjectPlacement* placement) {
    placement->scales = {1, 1, 1};
    placement->currentObjectPosition.position = {};
}

void QelSetObjectPlacement(QelObjectPlacement* placement, const QelVector3& position,
                           const QelVector3& angles, const QelVector3& scales) {
    placement->placementStamp = 0;
    placement->scales = scales;
    placement->currentObjectPosition.position = {position.x, position.y, position.z,
                                                 angles.x,   angles.y,   angles.z};
}

void QelResetObjectPosition(QelObjectPlacement* placement) {
    QelPositionRecord& position = placement->currentObjectPosition.position;
    position.x = position.y = position.z = 0;
}

bool QelPlacementEqual(const QelObjectPlacement& a, const QelObjectPlacement& b) {
    return QelNearlyEqual(a.currentObjectPosition.position, b.currentObjectPosition.position) &&
           QelNearlyEqual(a.scales, b.scales);
}

bool QelPlacementHasBadFloat(const QelObjectPlacement& placement) {
    const QelPositionRecord& p = placement.currentObjectPosition.position;
    const QelVector3& s = placement.scales;
    const float values[] = {p.x, p.y, p.z, p.xAngle, p.yAngle, p.zAngle, s.x, s.y, s.z};
    return std::any_of(std::begin(values), std::end(values),
                       [](float value) { return QEL_BAD_FLOAT(value); });
}

QelObjectPlacement QelInterpolatePlacement(const QelObjectPlacement& a, const QelObjectPlacement& b,
                                           double t) {
    QelObjectPlacement blended = a;
    blended.placementStamp = 0;
    blended.currentObjectPosition.position =
        QelBlend(a.currentObjectPosition.position, b.currentObjectPosition.position, t);
    blended.scales = QelBlend(a.scales, b.scales, t);
    return blended;
}

QelSSEMatrix QelComputeObjectTransform(const QelObjectPlacement& placement,
                                       const QelBoundingBox9& box) {
    return ObjectTransform(placement.currentObjectPosition.position, placement.scales, box);
}

QelSSEMatrix QelComputePlacementMatrix(const QelVector3& pivot,
                                       const QelObjectPlacement& placement) {
    QelPositionRecord position = placement.currentObjectPosition.position;
    position.x += pivot.x;
    position.y += pivot.y;
    position.z += pivot.z;
    return ToMatrix(position) * Scaling(placement.scales) * Translation(-pivot);
}

QelSSEMatrix QelScaleAboutBoxBase(float scale, const QelBoundingBox9& box, bool zUp) {
    const QelVector3 base = {box.xCentre, zUp ? box.yCentre : box.yMin,
                             zUp ? box.zMin : box.zCentre};
    return Translation(base) * Scaling({scale, scale, scale}) * Translation(-base);
}

QelObjectPlacement QelDecomposeObjectTransform(const QelVector3& centre,
                                               const QelSSEMatrix& matrix) {
    const QelTransformParts parts = PartsAbout(centre, matrix);
    QelObjectPlacement placement = {};
    QelSetObjectPlacement(&placement, parts.translation, parts.angles, parts.scale);
    return placement;
}
