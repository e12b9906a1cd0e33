// How the host places the 3D object in its scene. The engine measures depth with it, so the scales
// must be 1, not 0. It doesn't move the model: QelDLNode::matrix does.
#pragma once

#include "records/QelTypes.h"

// The host's position record. The engine uses the first 24 bytes and copies the rest.
struct QelPositionBlock {
    QelPositionRecord position;
    uint8_t host24[128];
};

QEL_RECORD_SIZE(QelPositionBlock, 152);
QEL_RECORD_OFFSET(QelPositionBlock, position, 0);

struct QelObjectPlacement {
    QelVector3 scales;
    QelPositionBlock currentObjectPosition;
    uint8_t pad164[4];
    uint64_t placementStamp; // cleared when the placement is set
};

QEL_RECORD_SIZE(QelObjectPlacement, 176);
QEL_RECORD_OFFSET(QelObjectPlacement, scales, 0);
QEL_RECORD_OFFSET(QelObjectPlacement, currentObjectPosition, 12);
QEL_RECORD_OFFSET(QelObjectPlacement, placementStamp, 168);
