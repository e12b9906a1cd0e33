// A camera of the host's scene, a link of the scene's camera list.
#pragma once

#include "records/engine/QelExtensionBlock.h"

struct QelCamera {
    char name[256];
    QelCamera* next;
    QelVector3 position;
    QelVector3 target;
    float roll;        // about the viewing axis, degrees
    float fieldOfView; // of the shorter side, degrees
    uint8_t orthographic;
    uint8_t pad297[3];
    float fovRatio;  // how far the field of view was scaled when the view became this camera
    float hostScale; // the host's
    uint8_t pad308[4];
    QelExtensionBlock* extension; // owned, may be null
    char id[37];                  // compared over 36 characters
    uint8_t host357[347];
};

QEL_RECORD_SIZE(QelCamera, 704);
QEL_RECORD_OFFSET(QelCamera, name, 0);
QEL_RECORD_OFFSET(QelCamera, next, 256);
QEL_RECORD_OFFSET(QelCamera, position, 264);
QEL_RECORD_OFFSET(QelCamera, target, 276);
QEL_RECORD_OFFSET(QelCamera, roll, 288);
QEL_RECORD_OFFSET(QelCamera, fieldOfView, 292);
QEL_RECORD_OFFSET(QelCamera, orthographic, 296);
QEL_RECORD_OFFSET(QelCamera, fovRatio, 300);
QEL_RECORD_OFFSET(QelCamera, hostScale, 304);
QEL_RECORD_OFFSET(QelCamera, extension, 312);
QEL_RECORD_OFFSET(QelCamera, id, 320);
