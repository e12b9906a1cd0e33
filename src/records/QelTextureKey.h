// Identifies a host texture, or a rectangle of it. Compare keys with QelTextureKeyEquals.
#pragma once

#include "records/QelTypes.h"

struct QelTextureKey {
    int32_t fQuillmereID; // the host's texture id; -1: no texture
    char name[2048];
    uint8_t isSubRect; // 1: only the rectangle below is meant
    uint8_t pad2053[3];
    float uRange[2]; // minimum, maximum; fractions of the texture's width
    float vRange[2];
};

QEL_RECORD_SIZE(QelTextureKey, 2072);
QEL_RECORD_OFFSET(QelTextureKey, fQuillmereID, 0);
QEL_RECORD_OFFSET(QelTextureKey, name, 4);
QEL_RECORD_OFFSET(QelTextureKey, isSubRect, 2052);
QEL_RECORD_OFFSET(QelTextureKey, uRange, 2056);
QEL_RECORD_OFFSET(QelTextureKey, vRange, 2064);
