// Cameras of the scene, and the conversions around them.
#pragma once

#include "records/QelCamera.h"

// A new camera with the defaults, or null without memory.
QelCamera* QelCreateCamera();

// The focal length, in millimetres on 35 mm film, of a field of view in degrees, and back. The
// field of view belongs to the shorter side of the image. Height and focal length must not be 0.
float QelFocalLengthFromFOV(float fieldOfView, float width, float height);
float QelFOVFromFocalLength(float focalLength, float width, float height);

// The camera turned by 180 degrees about its own y axis: between the render state's camera and the
// cameras of a scene.
QelPositionRecord QelPositionRecordTurnAround(const QelPositionRecord& position);
