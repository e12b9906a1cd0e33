// The placement of the 3D object: values, and the matrices that they stand for.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelBoundingBox9.h"
#include "records/QelObjectPlacement.h"

// Scales of 1, at the origin, unturned.
void QelInitUnitScales(QelObjectPlacement* placement);
// Angles in degrees.
void QelSetObjectPlacement(QelObjectPlacement* placement, const QelVector3& position,
                           const QelVector3& angles, const QelVector3& scales);
// Back to the origin; the angles stay.
void QelResetObjectPosition(QelObjectPlacement* placement);

bool QelPlacementEqual(const QelObjectPlacement& a, const QelObjectPlacement& b);
bool QelPlacementHasBadFloat(const QelObjectPlacement& placement); // NaN or infinite
// `out` may be a, not b.
void QelInterpolatePlacement(const QelObjectPlacement& a, const QelObjectPlacement& b, double t,
                             QelObjectPlacement* out);

// Takes the centre of the box to the origin, scales, turns, and moves to the placement's position.
void QelComputeObjectTransform(QelMatrix* out, const QelObjectPlacement& placement,
                               const QelBoundingBox9& box);
void QelComputeObjectTransformSSE(QelSSEMatrix* out, const QelObjectPlacement& placement,
                                  const QelBoundingBox9& box);

// Scales and turns about the pivot, then moves by the placement's position.
void QelComputePlacementMatrix(QelMatrix* out, const QelVector3& pivot,
                               const QelObjectPlacement& placement);
void QelComputePlacementMatrixSSE(QelSSEMatrix* out, const QelVector3& pivot,
                                  const QelObjectPlacement& placement);
void QelComputePositionMatrix(QelSSEMatrix* out, float pivotX, float pivotY, float pivotZ,
                              const QelObjectPlacement& placement);

// Scales about the middle of the side that the box stands on.
void QelSSEMatrixScaleAboutBoxBase(QelSSEMatrix* out, float scale, const QelBoundingBox9& box,
                                   bool zUp);

// The placement whose placement matrix about `centre` is `matrix`. Writes the nine values only.
void QelDecomposeObjectTransform(QelObjectPlacement* out, const QelVector3& centre,
                                 const QelMatrix& matrix);
void QelDecomposeObjectTransformSSE(QelObjectPlacement* out, const QelVector3& centre,
                                    const QelSSEMatrix& matrix);
void QelDecomposeObjectTransformAt(QelObjectPlacement* out, float centreX, float centreY,
                                   float centreZ, const QelMatrix& matrix);
