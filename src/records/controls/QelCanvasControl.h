// The controls found by the last hit test. The host finds the one under the cursor by its colour.
#pragma once

#include "records/QelLight.h"
#include "records/controls/QelInteractionBlocks.h"

struct QelOverlayProjectionState;

struct QelCanvasControlRecord {
    uint32_t controlID; // QelOnCanvasControlID
    uint32_t colorKey;  // 0x00RRGGBB, as drawn into the item buffer
    uint8_t reserved8[16];
    // The plane that a drag moves in: a, b, c, d. For the selected infinite light instead the
    // screen rectangle of its model: minimum and maximum x, minimum and maximum y.
    QelVector4 interactionPlane;
    uint8_t valuesSet;
    uint8_t pad41[3];
    QelVector3 values; // a direction towards the viewer
    uint32_t partIndex;
    uint8_t pad60[4];
    const QelOverlayProjectionState* projection;
    QelVector3 pivotPoint;
    QelVector3 pivotAxis;
    QelVector3 clockPivotPoint;
    uint8_t clockPivotSet;
    uint8_t pad109[3];
    QelDrevaneInteractionBlock drevane; // kQelDrevaneHandle
    QelRingInteractionBlock ring;       // kQelIntensityRing
    QelLight light;                     // kQelLightIcon
};

QEL_RECORD_SIZE(QelCanvasControlRecord, 1096);
QEL_RECORD_OFFSET(QelCanvasControlRecord, controlID, 0);
QEL_RECORD_OFFSET(QelCanvasControlRecord, colorKey, 4);
QEL_RECORD_OFFSET(QelCanvasControlRecord, interactionPlane, 24);
QEL_RECORD_OFFSET(QelCanvasControlRecord, valuesSet, 40);
QEL_RECORD_OFFSET(QelCanvasControlRecord, values, 44);
QEL_RECORD_OFFSET(QelCanvasControlRecord, partIndex, 56);
QEL_RECORD_OFFSET(QelCanvasControlRecord, projection, 64);
QEL_RECORD_OFFSET(QelCanvasControlRecord, pivotPoint, 72);
QEL_RECORD_OFFSET(QelCanvasControlRecord, pivotAxis, 84);
QEL_RECORD_OFFSET(QelCanvasControlRecord, clockPivotPoint, 96);
QEL_RECORD_OFFSET(QelCanvasControlRecord, clockPivotSet, 108);
QEL_RECORD_OFFSET(QelCanvasControlRecord, drevane, 112);
QEL_RECORD_OFFSET(QelCanvasControlRecord, ring, 428);
QEL_RECORD_OFFSET(QelCanvasControlRecord, light, 576);

struct QelCanvasControlArray {
    const QelCanvasControlRecord* records;
    uint64_t capacity;
    uint64_t count;
};

QEL_RECORD_SIZE(QelCanvasControlArray, 24);
QEL_RECORD_OFFSET(QelCanvasControlArray, records, 0);
QEL_RECORD_OFFSET(QelCanvasControlArray, capacity, 8);
QEL_RECORD_OFFSET(QelCanvasControlArray, count, 16);
