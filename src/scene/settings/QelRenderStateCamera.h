// Frames, checks and converts the render state's camera.
#pragma once

#include "records/QelCamera.h"
#include "records/QelRenderState.h"

// Moves the camera so that it sees the whole box: along the z axis or, with `fromAbove`, along the
// y axis. For the preview scenes of the on-canvas widgets. `distance` counts the box's diagonals,
// `fieldOfView` is in degrees. For clients.
void QelRenderStateFrameBoundingBox(const QelBoundingBox9& box, QelRenderState* state,
                                    bool fromAbove, float distance = 1.9f, float fieldOfView = 30);

// The visible height at the box's centre; the box's diagonal if that is behind the camera.
float QelRenderStateComputeViewHeight(const QelBoundingBox9& box, const QelRenderState& state);

// `fovRatio` is the scene camera's field of view divided by the render state's; `up` points up in
// the image of a camera without roll.
void QelRenderStateSetCameraFromSceneCamera(QelRenderState* state, const QelCamera& camera,
                                            float fovRatio, const QelVector3& up); // for clients
// A new scene camera with the same view; null without memory. Name and id may be null.
QelCamera* QelRenderStateCreateSceneCamera(const QelRenderState& state, float fovRatio,
                                           const char* name, const char* id); // for clients

// False, with an assertion, if a value of the camera is NaN or absurdly large.
bool QelValidateCameraPosition(const QelRenderState& state);
