// The tile statistics of a progressive ray-traced pass.
#pragma once

#include "records/QelTypes.h"

struct QelTileStats {
    int32_t tileSize; // pixels per side
    int32_t tilesX;
    int32_t tilesY;
    float progress[4]; // of all passes: percent done, seconds spent, expected in all, and left
    uint8_t pad28[4];
    // Row by row, 1 for a tile that needs more passes. Null until the engine's first report, then
    // kept for the life of the record. The host frees it as a block of its `allocateFunction`.
    uint8_t* tilesActivePtr;
};

QEL_RECORD_SIZE(QelTileStats, 40);
QEL_RECORD_OFFSET(QelTileStats, tileSize, 0);
QEL_RECORD_OFFSET(QelTileStats, tilesX, 4);
QEL_RECORD_OFFSET(QelTileStats, tilesY, 8);
QEL_RECORD_OFFSET(QelTileStats, progress, 12);
QEL_RECORD_OFFSET(QelTileStats, tilesActivePtr, 32);
