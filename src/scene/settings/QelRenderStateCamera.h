// The render state's camera: framing, checks, and the way to and from the cameras of a scene.
#pragma once

#include "records/QelCamera.h"
#include "records/QelRenderState.h"

// Places the camera so that it has the whole box in view: along the z axis or, with `fromAbove`,
// along the y axis. For the preview scenes of the on-canvas widgets.
void QelRenderStateFrameBoundingBox(const QelBoundingBox9& box, QelRenderState* state,
                                    bool fromAbove);

// The height that the camera sees at the box's centre; the box's diagonal when that lies behind it.
float QelRenderStateComputeViewHeight(const QelBoundingBox9& box, const QelRenderState& state);

// `fovRatio` is the scene camera's field of view over the render state's; `up` is the direction
// that points up in the image of a camera without roll.
void QelRenderStateSetCameraFromSceneCamera(QelRenderState* state, const QelCamera& camera,
                                            float fovRatio, const QelVector3& up);
// A new scene camera that shows the same view; null without memory. Name and id may be NULL.
QelCamera* QelRenderStateCreateSceneCamera(const QelRenderState& state, float fovRatio,
                                           const char* name, const char* id);

// False, and an assertion, when a frame can't be rendered from there: a value that isn't a number
// or is absurdly large.
bool QelValidateCameraPosition(const QelRenderState& state);
