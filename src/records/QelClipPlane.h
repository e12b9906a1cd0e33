// The cross-section of the scene. Its place follows the scene's reference box.
#pragma once

#include "records/QelTypes.h"

struct QelClipPlane {
    QelVector3 planeColor;
    QelVector3 intersectionColor;
    float offsetPercent; // from the box's centre, in percent of half its diagonal
    float tiltA;         // degrees
    float tiltB;         // degrees
    float planeOpacity;
    uint16_t alignment;       // 0, 1 or 2; also called alignmentMode
    uint8_t enabled;          // the context render settings apply beyond the plane
    uint8_t flip;             // swaps the sides
    uint8_t drawPlane;        // also called showPlane
    uint8_t drawIntersection; // with the scene; also called showIntersection
    uint8_t pad46[2];
};

QEL_RECORD_SIZE(QelClipPlane, 48);
QEL_RECORD_OFFSET(QelClipPlane, planeColor, 0);
QEL_RECORD_OFFSET(QelClipPlane, intersectionColor, 12);
QEL_RECORD_OFFSET(QelClipPlane, offsetPercent, 24);
QEL_RECORD_OFFSET(QelClipPlane, tiltA, 28);
QEL_RECORD_OFFSET(QelClipPlane, tiltB, 32);
QEL_RECORD_OFFSET(QelClipPlane, planeOpacity, 36);
QEL_RECORD_OFFSET(QelClipPlane, alignment, 40);
QEL_RECORD_OFFSET(QelClipPlane, enabled, 42);
QEL_RECORD_OFFSET(QelClipPlane, flip, 43);
QEL_RECORD_OFFSET(QelClipPlane, drawPlane, 44);
QEL_RECORD_OFFSET(QelClipPlane, drawIntersection, 45);
