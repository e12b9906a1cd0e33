// The outlines of the paths that a 3D object was extruded from, to be drawn over it.
#pragma once

#include "records/QelTypes.h"

struct QelOutlinePath {
    // Point projection uses the second byte as a flag of its own: it only reports paths that have
    // it set.
    uint32_t closed;
    uint32_t style; // 1: stippled when highlighted
    uint64_t pointCount;
    const QelVector3* points;
    uint8_t host24[64];
};

QEL_RECORD_SIZE(QelOutlinePath, 88);
QEL_RECORD_OFFSET(QelOutlinePath, closed, 0);
QEL_RECORD_OFFSET(QelOutlinePath, style, 4);
QEL_RECORD_OFFSET(QelOutlinePath, pointCount, 8);
QEL_RECORD_OFFSET(QelOutlinePath, points, 16);

struct QelPathOverlay {
    QelMatrix matrix; // from the paths to the scene
    uint8_t host64[32];
    uint64_t pathCount;
    uint8_t host104[8];
    uint64_t pathBytes; // size of the list
    const QelOutlinePath* paths;
    QelMatrix controlMatrix; // its translation is where the extrusion controls are anchored
};

QEL_RECORD_SIZE(QelPathOverlay, 192);
QEL_RECORD_OFFSET(QelPathOverlay, matrix, 0);
QEL_RECORD_OFFSET(QelPathOverlay, pathCount, 96);
QEL_RECORD_OFFSET(QelPathOverlay, pathBytes, 112);
QEL_RECORD_OFFSET(QelPathOverlay, paths, 120);
QEL_RECORD_OFFSET(QelPathOverlay, controlMatrix, 128);

// One path of one object.
struct QelSelectedPath {
    const QelPathOverlay* overlay;
    uint32_t path;
    uint8_t pad12[4];
};

QEL_RECORD_SIZE(QelSelectedPath, 16);
QEL_RECORD_OFFSET(QelSelectedPath, overlay, 0);
QEL_RECORD_OFFSET(QelSelectedPath, path, 8);
