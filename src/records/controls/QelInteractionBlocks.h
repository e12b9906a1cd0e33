// Lets the host turn a mouse position into the angle of a ring.
#pragma once

#include "records/QelTypes.h"

struct QelDrevaneRingRecord {
    QelMatrix frame; // from the unit ring, whose outer edge has radius 1, to the panel's units
    float zeroAngle; // degrees in the frame: 0 along x, counter-clockwise
    float direction; // 1: a growing value turns counter-clockwise; -1: clockwise
    uint8_t limited; // to the two angles below
    uint8_t pad73[3];
    float minimumAngle;
    float maximumAngle;
};

QEL_RECORD_SIZE(QelDrevaneRingRecord, 84);
QEL_RECORD_OFFSET(QelDrevaneRingRecord, frame, 0);
QEL_RECORD_OFFSET(QelDrevaneRingRecord, zeroAngle, 64);
QEL_RECORD_OFFSET(QelDrevaneRingRecord, direction, 68);
QEL_RECORD_OFFSET(QelDrevaneRingRecord, limited, 72);
QEL_RECORD_OFFSET(QelDrevaneRingRecord, minimumAngle, 76);
QEL_RECORD_OFFSET(QelDrevaneRingRecord, maximumAngle, 80);

// The extrusion panel.
struct QelDrevaneInteractionBlock {
    QelMatrix panelToScreen; // from the panel's units to pixels
    QelDrevaneRingRecord twist, bevel, inflate;
};

QEL_RECORD_SIZE(QelDrevaneInteractionBlock, 316);
QEL_RECORD_OFFSET(QelDrevaneInteractionBlock, panelToScreen, 0);
QEL_RECORD_OFFSET(QelDrevaneInteractionBlock, twist, 64);
QEL_RECORD_OFFSET(QelDrevaneInteractionBlock, bevel, 148);
QEL_RECORD_OFFSET(QelDrevaneInteractionBlock, inflate, 232);

// The ring that shows a light's intensity.
struct QelRingInteractionBlock {
    QelMatrix panelToScreen;
    QelDrevaneRingRecord ring;
};

QEL_RECORD_SIZE(QelRingInteractionBlock, 148);
QEL_RECORD_OFFSET(QelRingInteractionBlock, panelToScreen, 0);
QEL_RECORD_OFFSET(QelRingInteractionBlock, ring, 64);
