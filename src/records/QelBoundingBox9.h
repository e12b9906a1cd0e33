// The host's axis-aligned box: minimum, maximum and centre for each axis. If all nine values are
// kQelUnsetBoxValue, the box hasn't been measured yet.
#pragma once

#include "records/QelTypes.h"

constexpr float kQelUnsetBoxValue = 32767.0f;

struct QelBoundingBox9 {
    float xMin, xMax, xCentre;
    float yMin, yMax, yCentre;
    float zMin, zMax, zCentre;
};

QEL_RECORD_SIZE(QelBoundingBox9, 36);
QEL_RECORD_OFFSET(QelBoundingBox9, xMin, 0);
QEL_RECORD_OFFSET(QelBoundingBox9, xMax, 4);
QEL_RECORD_OFFSET(QelBoundingBox9, xCentre, 8);
QEL_RECORD_OFFSET(QelBoundingBox9, yMin, 12);
QEL_RECORD_OFFSET(QelBoundingBox9, yMax, 16);
QEL_RECORD_OFFSET(QelBoundingBox9, yCentre, 20);
QEL_RECORD_OFFSET(QelBoundingBox9, zMin, 24);
QEL_RECORD_OFFSET(QelBoundingBox9, zMax, 28);
QEL_RECORD_OFFSET(QelBoundingBox9, zCentre, 32);
