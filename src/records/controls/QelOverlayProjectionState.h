// The camera of the frame that the controls belong to. The host needs it to turn mouse drags into
// movements in the scene.
#pragma once

#include "records/controls/QelOverlayState.h"

struct QelCanvasControlArray;
struct QelDrawBuffer;

struct alignas(16) QelOverlayProjectionState {
    QelMatrix sceneMatrix; // always the identity, like its inverse
    QelMatrix inverseSceneMatrix;
    QelMatrix modelview; // from the world to the eye
    QelMatrix inverseModelview;
    QelMatrix modelviewProjection; // the first row of pixels is at the bottom
    QelMatrix inverseModelviewProjection;
    uint8_t reserved384[64];
    int32_t viewport[4]; // x, y, width and height in pixels
    uint8_t reserved464[64];
    int32_t reservedIndex; // -1
    uint8_t pad532[4];
    const QelDrawBuffer* itemBuffer;
    const QelCanvasControlArray* controls; // null in the copy that control records point at
    uint32_t hoveredControlKey;
    uint8_t pad556[4];
    QelOverlayState overlayState;
    uint8_t pad2208[16];
};

QEL_RECORD_SIZE(QelOverlayProjectionState, 2224);
QEL_RECORD_OFFSET(QelOverlayProjectionState, sceneMatrix, 0);
QEL_RECORD_OFFSET(QelOverlayProjectionState, inverseSceneMatrix, 64);
QEL_RECORD_OFFSET(QelOverlayProjectionState, modelview, 128);
QEL_RECORD_OFFSET(QelOverlayProjectionState, inverseModelview, 192);
QEL_RECORD_OFFSET(QelOverlayProjectionState, modelviewProjection, 256);
QEL_RECORD_OFFSET(QelOverlayProjectionState, inverseModelviewProjection, 320);
QEL_RECORD_OFFSET(QelOverlayProjectionState, viewport, 448);
QEL_RECORD_OFFSET(QelOverlayProjectionState, reservedIndex, 528);
QEL_RECORD_OFFSET(QelOverlayProjectionState, itemBuffer, 536);
QEL_RECORD_OFFSET(QelOverlayProjectionState, controls, 544);
QEL_RECORD_OFFSET(QelOverlayProjectionState, hoveredControlKey, 552);
QEL_RECORD_OFFSET(QelOverlayProjectionState, overlayState, 560);
