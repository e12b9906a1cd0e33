// The growable array of material pointers in scenes and display lists: three words for a buffer
// from operator new, which host and engine share. Faces refer to materials by index.
#pragma once

#include "records/QelTypes.h"

struct QelMaterial;

struct QelMaterialList {
    QelMaterial** first;
    QelMaterial** last;        // one past the last element
    QelMaterial** capacityEnd; // one past the reserved room

    QelMaterial** begin() const { return first; }
    QelMaterial** end() const { return last; }
};

QEL_RECORD_SIZE(QelMaterialList, 24);
QEL_RECORD_OFFSET(QelMaterialList, first, 0);
QEL_RECORD_OFFSET(QelMaterialList, last, 8);
QEL_RECORD_OFFSET(QelMaterialList, capacityEnd, 16);
