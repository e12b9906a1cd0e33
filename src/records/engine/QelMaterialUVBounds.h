// The range of texture coordinates that a material's surfaces use in one map slot, after the slot's
// transform. Filled by the host. A minimum above the maximum means that the slot isn't used.
#pragma once

#include "records/QelTypes.h"

struct QelMaterialUVBounds {
    uint8_t pad0;
    uint8_t repeats;      // the range is wider than the texture
    uint8_t allSlotsFlag; // the host's; always the same in all 32 slots
    uint8_t pad3;
    float uMin;
    float vMin;
    float uMax;
    float vMax;
};

QEL_RECORD_SIZE(QelMaterialUVBounds, 20);
QEL_RECORD_OFFSET(QelMaterialUVBounds, repeats, 1);
QEL_RECORD_OFFSET(QelMaterialUVBounds, allSlotsFlag, 2);
QEL_RECORD_OFFSET(QelMaterialUVBounds, uMin, 4);
QEL_RECORD_OFFSET(QelMaterialUVBounds, vMin, 8);
QEL_RECORD_OFFSET(QelMaterialUVBounds, uMax, 12);
QEL_RECORD_OFFSET(QelMaterialUVBounds, vMax, 16);
