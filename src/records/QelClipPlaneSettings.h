// The cross-section of the scene. Its place follows the scene's reference box.
#pragma once

#include "records/QelTypes.h"

struct QelClipPlaneSettings {
    QelVector3 planeColor;
    QelVector3 intersectionColor;
    float offsetPercent; // from the box's centre, in percent of half its diagonal
    float tiltA;         // degrees
    float tiltB;         // degrees
    float planeOpacity;
    uint16_t alignment;       // the axis it cuts across: 0 x, 1 y, 2 z
    uint8_t enabled;          // the context render settings hold on the negative side
    uint8_t flip;             // swaps the sides
    uint8_t drawPlane;        // OpenGL draws it: not with useRaytracer
    uint8_t drawIntersection; // with the scene; as drawPlane
    uint8_t pad46[2];
};

QEL_RECORD_SIZE(QelClipPlaneSettings, 48);
QEL_RECORD_OFFSET(QelClipPlaneSettings, planeColor, 0);
QEL_RECORD_OFFSET(QelClipPlaneSettings, intersectionColor, 12);
QEL_RECORD_OFFSET(QelClipPlaneSettings, offsetPercent, 24);
QEL_RECORD_OFFSET(QelClipPlaneSettings, tiltA, 28);
QEL_RECORD_OFFSET(QelClipPlaneSettings, tiltB, 32);
QEL_RECORD_OFFSET(QelClipPlaneSettings, planeOpacity, 36);
QEL_RECORD_OFFSET(QelClipPlaneSettings, alignment, 40);
QEL_RECORD_OFFSET(QelClipPlaneSettings, enabled, 42);
QEL_RECORD_OFFSET(QelClipPlaneSettings, flip, 43);
QEL_RECORD_OFFSET(QelClipPlaneSettings, drawPlane, 44);
QEL_RECORD_OFFSET(QelClipPlaneSettings, drawIntersection, 45);
