// Tells the host after a progressive pass which tiles of the picture need more passes.
#pragma once

#include <cstdint>
#include <span>

#include "zyn/zyn.h"

struct QelRaytraceRequest;
struct QelTileStats;

class QelTileReport {
public:
    // Of all views of the picture: a tile needs more passes while any view's does. Throws
    // qel_exception without memory for the tiles.
    void Write(std::span<const ZYN::Ref<ZYN::IFramebuffer>> views,
               const QelRaytraceRequest& request);

private:
    void MakeRoom(int64_t tiles, QelTileStats* stats);

    // Allocated here. They stay with the host's record, and the host may replace them.
    uint8_t* fTiles = nullptr;
    int64_t fRoom = 0;
};
