// What the host shows of the extrusion control.
#pragma once

#include "records/QelTypes.h"

struct QelDrevaneControlState {
    uint32_t mode;      // 0 hidden, 2 bevel, otherwise deform
    float twistAngle;   // degrees
    float bevelAngle;   // degrees
    float inflateAngle; // degrees
    uint8_t host16[4];
    uint8_t shearActive;
    uint8_t fadeOnHover;
    uint8_t pad22[2];
};

QEL_RECORD_SIZE(QelDrevaneControlState, 24);
QEL_RECORD_OFFSET(QelDrevaneControlState, mode, 0);
QEL_RECORD_OFFSET(QelDrevaneControlState, twistAngle, 4);
QEL_RECORD_OFFSET(QelDrevaneControlState, bevelAngle, 8);
QEL_RECORD_OFFSET(QelDrevaneControlState, inflateAngle, 12);
QEL_RECORD_OFFSET(QelDrevaneControlState, shearActive, 20);
QEL_RECORD_OFFSET(QelDrevaneControlState, fadeOnHover, 21);
