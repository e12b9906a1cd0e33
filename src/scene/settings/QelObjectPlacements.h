// The placement of the 3D object, and its matrices. What the library doesn't call is for clients.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelBoundingBox9.h"
#include "records/QelObjectPlacement.h"

// Scales of 1, at the origin, without rotation.
void QelInitUnitScales(QelObjectPlacement* placement);
// Angles in degrees.
void QelSetObjectPlacement(QelObjectPlacement* placement, const QelVector3& position,
                           const QelVector3& angles, const QelVector3& scales);
// Back to the origin; the angles stay.
void QelResetObjectPosition(QelObjectPlacement* placement);

bool QelPlacementEqual(const QelObjectPlacement& a, const QelObjectPlacement& b);
bool QelPlacementHasBadFloat(const QelObjectPlacement& placement); // NaN or infinite
QelObjectPlacement QelInterpolatePlacement(const QelObjectPlacement& a, const QelObjectPlacement& b,
                                           double t);

// Moves the centre of the box to the origin, scales, rotates, and moves to the placement's
// position.
QelSSEMatrix QelComputeObjectTransform(const QelObjectPlacement& placement,
                                       const QelBoundingBox9& box);

// Scales and rotates about the pivot, then moves by the placement's position.
QelSSEMatrix QelComputePlacementMatrix(const QelVector3& pivot,
                                       const QelObjectPlacement& placement);

// Scales about the centre of the side that the box stands on.
QelSSEMatrix QelScaleAboutBoxBase(float scale, const QelBoundingBox9& box, bool zUp);

// The placement whose matrix about `centre` is `matrix`.
QelObjectPlacement QelDecomposeObjectTransform(const QelVector3& centre,
                                               const QelSSEMatrix& matrix);
