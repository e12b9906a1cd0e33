// How a painted texture is rendered into texture space.
#pragma once

#include "records/QelTypes.h"

// A growable array of host texture ids, laid out like QelMaterialList.
struct QelTextureIDList {
    uint32_t* first;
    uint32_t* last; // one past the last element
    uint32_t* capacityEnd;

    uint32_t* begin() const { return first; }
    uint32_t* end() const { return last; }
};

struct QelUVPaintOptions {
    uint8_t bumpToNormalMap; // a painted bump map is written as a tangent-space normal map
    uint8_t useNormalMap;    // the material's normal map joins that output
    uint8_t ignoreBumpMap;
    uint8_t host3[29];
    const QelTextureIDList* excludedTextureIDs; // not sampled; may be null
};

QEL_RECORD_SIZE(QelTextureIDList, 24);
QEL_RECORD_OFFSET(QelTextureIDList, last, 8);
QEL_RECORD_SIZE(QelUVPaintOptions, 40);
QEL_RECORD_OFFSET(QelUVPaintOptions, bumpToNormalMap, 0);
QEL_RECORD_OFFSET(QelUVPaintOptions, useNormalMap, 1);
QEL_RECORD_OFFSET(QelUVPaintOptions, ignoreBumpMap, 2);
QEL_RECORD_OFFSET(QelUVPaintOptions, excludedTextureIDs, 32);
