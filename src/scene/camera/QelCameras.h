// Cameras of the scene, and the conversions around them.
#pragma once

#include "records/QelCamera.h"

// A new camera with the defaults, or null without memory.
QelCamera* QelCreateCamera();

// The focal length, in millimetres on 35 mm film, of a field of view in degrees, and back. The
// field of view belongs to the shorter side of the image. Height and focal length must not be 0.
float QelFocalLengthFromFOV(float fieldOfView, float width, float height);
float QelFOVFromFocalLength(float focalLength, float width, float height);

// Turns the camera by 180 degrees about its own y axis: between the render state's camera and the
// cameras of a scene.
void QelPositionRecordTurnAround(QelPositionRecord* position);

void QelVec3CrossInto(const QelVector3& a, const QelVector3& b, QelVector3* out);

// v at unit length, and true, when its squared length is above the threshold; otherwise the
// fallback, or v itself without one, as it is.
bool QelVec3NormalizeOr(const QelVector3& v, QelVector3* out, const QelVector3* fallback,
                        float threshold);
