// How large a scene is, and how much of the depth in front of a camera it takes.
#pragma once

#include "records/QelScene.h"
#include "records/engine/QelErrorCode.h"

// Measures all meshes, ground planes included, and the scene from all the others. Error:
// QEL_ERROR_BAD_DATA for a scene without extent along two axes; an empty scene is one.
void QelSceneComputeBoundingBox(QelErrorCode* error, QelScene* scene);

// Where a camera's clip planes must lie for the whole scene to be seen. `matrix` places the
// meshes; `sceneBox` times the scales is how large they are. With `withGroundPlane`, a ground
// around `referenceBox` is in view too. An orthographic near plane may lie behind the camera.
// `distance` is that to the middle of the scene, `radius` what had to fit in around it. Values that
// aren't finite are reported and computed with.
void QelSceneComputeNearFarPlanes(const QelMatrix& matrix, const QelScene& scene,
                                  const QelBoundingBox9& sceneBox, float scaleX, float scaleY,
                                  float scaleZ, const QelBoundingBox9& referenceBox,
                                  const QelPositionRecord& camera, bool orthographic,
                                  float fieldOfView, bool withGroundPlane, float* nearPlane,
                                  float* farPlane, float* distance, float* radius);
