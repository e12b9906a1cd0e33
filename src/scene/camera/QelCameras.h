// Creates cameras and converts their values.
#pragma once

#include "records/QelCamera.h"

// A new camera with the defaults, or null without memory.
QelCamera* QelCreateCamera();

// Converts a field of view in degrees to the focal length in millimetres on 35 mm film, and back.
// The field of view belongs to the shorter side of the image. Height and focal length must not be
// 0.
float QelFocalLengthFromFOV(float fieldOfView, float width, float height); // for clients
float QelFOVFromFocalLength(float focalLength, float width, float height); // for clients

// Turns a camera by 180 degrees about its own y axis, which converts between the render state's
// camera and those of a scene.
QelPositionRecord QelPositionRecordTurnAround(const QelPositionRecord& position);
