// The ground plane, the 3D printer's build volume and the unit cube, all placed relative to the
// scene's reference box.
#pragma once

#include "math/matrix/QelMatrix.h"

struct QelPrintSettings;
struct QelRenderState;
struct QelScene;

// The render state's initial box or, when a scene is given, the scene's own.
QelBoundingBox9 QelGetReferenceBoundingBox(const QelRenderState& renderState,
                                           const QelScene* scene = nullptr);

struct QelGroundPlane {
    float4 point, normal; // the middle of the ground, and up
};
// `lower` moves the plane a little below the box, so that it doesn't flicker through objects on it.
QelGroundPlane QelGetGroundPlane(const QelRenderState& renderState, const QelScene& scene,
                                 bool lower);
bool QelIsCameraBelowGroundPlane(const QelRenderState& renderState, const QelScene& scene,
                                 bool lower);

// Converts the size of a z-up volume, such as a printer's, to the scene's axes.
QelVector3 QelApplySceneUpDirection(const QelVector3& size, uint32_t upAxis);

// The printer's volume, standing centred under the scene.
struct QelBuildVolume {
    QelSSEMatrix fromPrinter; // from printer millimetres to scene units; the identity when the
                              // quality settings can't be used
    QelBoundingBox9 box;
};
// None if the settings have no usable size or unit.
std::optional<QelBuildVolume> QelComputeBuildVolume(const QelRenderState& renderState,
                                                    const QelScene& scene,
                                                    const QelPrintSettings& printSettings);

// Without a box, only the fixed tilt. `documentScale` is the `scale` of the render state's document
// scale.
QelSSEMatrix QelWorldToNormalizedUnitBBoxMatrix(const QelBoundingBox9* box,
                                                const double* documentScale = nullptr);
