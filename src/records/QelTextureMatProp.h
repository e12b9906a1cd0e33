// A texture map slot of a material: the host texture, its placement and its strength.
// Fields named host... belong to the host; the engine keeps and copies them.
#pragma once

#include "records/QelTypes.h"

struct QelTextureMatProp {
    char label[256]; // the host's
    char map[2048];  // texture file name; empty: the slot has no map
    float strength;  // for the bump slot the bump strength
    float uScale;    // u' = u * uScale + uOffset; a scale of -1 flips the texture
    float vScale;
    float uOffset;
    float vOffset;
    float hostFloat2;
    float range[2]; // value range of the texture
    int32_t hostInt5;
    uint8_t hostFlag3;
    uint8_t pad2341[3];
    int32_t textureID; // the host's texture id; -1: none
    uint8_t host2348[256];
    char textureName[256]; // the host's texture key name
    int32_t host2860;
    int32_t hostModes[4];
    int32_t host2880[3];
    uint8_t host2892;
    uint8_t pad2893[3];
    float chunkURange[2]; // the part of the texture that a tiled render uses: minimum, maximum
    float chunkVRange[2];
    int32_t host2912;
};

using QelMaterialMap = QelTextureMatProp;

QEL_RECORD_SIZE(QelTextureMatProp, 2916);
QEL_RECORD_OFFSET(QelTextureMatProp, label, 0);
QEL_RECORD_OFFSET(QelTextureMatProp, map, 256);
QEL_RECORD_OFFSET(QelTextureMatProp, strength, 2304);
QEL_RECORD_OFFSET(QelTextureMatProp, uScale, 2308);
QEL_RECORD_OFFSET(QelTextureMatProp, vScale, 2312);
QEL_RECORD_OFFSET(QelTextureMatProp, uOffset, 2316);
QEL_RECORD_OFFSET(QelTextureMatProp, vOffset, 2320);
QEL_RECORD_OFFSET(QelTextureMatProp, hostFloat2, 2324);
QEL_RECORD_OFFSET(QelTextureMatProp, range, 2328);
QEL_RECORD_OFFSET(QelTextureMatProp, hostInt5, 2336);
QEL_RECORD_OFFSET(QelTextureMatProp, hostFlag3, 2340);
QEL_RECORD_OFFSET(QelTextureMatProp, textureID, 2344);
QEL_RECORD_OFFSET(QelTextureMatProp, textureName, 2604);
QEL_RECORD_OFFSET(QelTextureMatProp, hostModes, 2864);
QEL_RECORD_OFFSET(QelTextureMatProp, chunkURange, 2896);
QEL_RECORD_OFFSET(QelTextureMatProp, chunkVRange, 2904);
