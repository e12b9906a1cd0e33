// One frame of an animation track. Which fields are used depends on the kind of track.
// Fields named host... belong to the host; the engine keeps and copies them.
#pragma once

#include "records/QelTypes.h"

struct QelAnimationKey {
    uint8_t host0[28];
    float angle; // rotation about the axis in `value`, radians; when useQuaternion is 0
    float host32;
    QelVector3 value; // position, scale or rotation axis
    uint8_t useQuaternion;
    uint8_t pad49[3];
    QelQuat quaternion;
    uint8_t host68[512];
};

QEL_RECORD_SIZE(QelAnimationKey, 580);
QEL_RECORD_OFFSET(QelAnimationKey, angle, 28);
QEL_RECORD_OFFSET(QelAnimationKey, value, 36);
QEL_RECORD_OFFSET(QelAnimationKey, useQuaternion, 48);
QEL_RECORD_OFFSET(QelAnimationKey, quaternion, 52);
