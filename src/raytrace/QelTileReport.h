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
    void MakeRoom(QelTileStats* stats);

    // The host may replace the tiles' bytes by its own. These were allocated here.
    uint8_t* fTiles = nullptr;
    int64_t fCapacity = 0;
};
