// Where things stand relative to the scene's reference box: the ground plane and the 3D printer's
// build volume; and the matrix that maps a box onto the unit cube.
#pragma once

#include "math/matrix/QelSSEMatrixInvert.h"
#include "records/QelBoundingBox9.h"

struct QelPrintSettings;
struct QelRenderState;
struct QelScene;

// The render state's initial box or, when asked for and a scene is given, the scene's own.
// The next call overwrites the result; for the host's calling thread only.
const QelBoundingBox9* QelGetReferenceBoundingBox(const QelRenderState& renderState,
                                                  const QelScene* scene, bool useScene);

// `lower` moves the plane a little below the box, so that it doesn't fight with what stands on it.
void QelGetGroundPlane(float4* point, float4* normal, const QelRenderState& renderState,
                       const QelScene& scene, bool lower);
bool QelIsCameraBelowGroundPlane(const QelRenderState& renderState, const QelScene& scene,
                                 bool lower);

// Turns the size of a z-up volume (a printer's) into the axes of the scene; w is 0.
void QelApplySceneUpDirection(float4* out, const QelVector3& size, uint32_t upAxis);

// The printer's volume, standing centred under the scene, as the matrix from printer millimetres to
// scene units and, when asked for, as a box. The identity when the settings can't be used.
void QelComputeBuildVolumeBox(QelSSEMatrix* out, QelBoundingBox9* outBox,
                              const QelRenderState& renderState, const QelScene& scene,
                              const QelPrintSettings& printSettings);

// Without a box, only the fixed tilt. `documentScale` is the `scale` of the render state's document
// scale.
void QelWorldToNormalizedUnitBBoxMatrix(QelSSEMatrix* out, const QelBoundingBox9* box,
                                        const double* documentScale = nullptr);
