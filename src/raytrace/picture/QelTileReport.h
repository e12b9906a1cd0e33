// Tells the host after a progressive pass which tiles of the picture need more passes.
#pragma once

#include <cstdint>

#include "zyn/zyn.h"

struct QelRaytraceRequest;
struct QelTileStats;

class QelTileReport {
public:
    // Throws qel_exception without memory for the tiles.
    void Write(ZYN::IFramebuffer* framebuffer, const QelRaytraceRequest& request);

private:
    void MakeRoom(int64_t tiles, QelTileStats* stats);

    // Allocated here. They stay with the host's record, and the host may replace them.
    uint8_t* fTiles = nullptr;
    int64_t fRoom = 0;
};
