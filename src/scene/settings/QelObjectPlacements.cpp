#include "scene/settings/QelObjectPlacements.h"

#include <algorithm>
#include <iterator>

#include "base/QelAssert.h"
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

void QelInterpolatePlacement(const QelObjectPlacement& a, const QelObjectPlacement& b, double t,
                             QelObjectPlacement* out) {
    *out = a;
    out->placementStamp = 0;
    out->currentObjectPosition.position =
        QelBlend(a.currentObjectPosition.position, b.currentObjectPosition.position, t);
    out->scales = QelBlend(a.scales, b.scales, t);
}

void QelComputeObjectTransform(QelMatrix* out, const QelObjectPlacement& placement,
                               const QelBoundingBox9& box) {
    const QelVector3& scales = placement.scales;
    QelMatrixObjectTransform(placement.currentObjectPosition.position, scales.x, scales.y, scales.z,
                             box, out);
}

void QelComputeObjectTransformSSE(QelSSEMatrix* out, const QelObjectPlacement& placement,
                                  const QelBoundingBox9& box) {
    QelMatrix matrix;
    QelComputeObjectTransform(&matrix, placement, box);
    QelSSEMatrixAssign(out, matrix);
}

void QelComputePlacementMatrix(QelMatrix* out, const QelVector3& pivot,
                               const QelObjectPlacement& placement) {
    const QelPositionRecord& position = placement.currentObjectPosition.position;
    const QelPositionRecord angles = {0, 0, 0, position.xAngle, position.yAngle, position.zAngle};
    QelMatrix move, rotation, scale, fromPivot;
    QelMatrixMakeTranslation({position.x + pivot.x, position.y + pivot.y, position.z + pivot.z},
                             &move);
    QelPositionToMatrix(angles, &rotation);
    QelMatrixMakeScale(placement.scales, &scale);
    QelMatrixMakeTranslation({-pivot.x, -pivot.y, -pivot.z}, &fromPivot);
    QelMatrixMultiplyList(out, move, rotation, scale, fromPivot);
}

void QelComputePlacementMatrixSSE(QelSSEMatrix* out, const QelVector3& pivot,
                                  const QelObjectPlacement& placement) {
    QelMatrix matrix;
    QelComputePlacementMatrix(&matrix, pivot, placement);
    QelSSEMatrixAssign(out, matrix);
}

void QelComputePositionMatrix(QelSSEMatrix* out, float pivotX, float pivotY, float pivotZ,
                              const QelObjectPlacement& placement) {
    QelComputePlacementMatrixSSE(out, {pivotX, pivotY, pivotZ}, placement);
}

void QelSSEMatrixScaleAboutBoxBase(QelSSEMatrix* out, float scale, const QelBoundingBox9& box,
                                   bool zUp) {
    QelObjectPlacement placement = {};
    placement.scales = {scale, scale, scale};
    QelComputePositionMatrix(out, box.xCentre, zUp ? box.yCentre : box.yMin,
                             zUp ? box.zMin : box.zCentre, placement);
}

void QelDecomposeObjectTransform(QelObjectPlacement* out, const QelVector3& centre,
                                 const QelMatrix& matrix) {
    float4 translation, angles, scale;
    QelSSEMatrixDecompose(matrix, centre, &translation, &angles, &scale);
    out->scales = {scale.x, scale.y, scale.z};
    out->currentObjectPosition.position = {translation.x, translation.y, translation.z,
                                           angles.x,      angles.y,      angles.z};
}

void QelDecomposeObjectTransformSSE(QelObjectPlacement* out, const QelVector3& centre,
                                    const QelSSEMatrix& matrix) {
    QelMatrix plain;
    QelSSEMatrixToMatrix(&plain, matrix);
    QelDecomposeObjectTransform(out, centre, plain);
}

void QelDecomposeObjectTransformAt(QelObjectPlacement* out, float centreX, float centreY,
                                   float centreZ, const QelMatrix& matrix) {
    QelDecomposeObjectTransform(out, {centreX, centreY, centreZ}, matrix);
}
