// Tells the host after a progressive pass which tiles of the picture need more passes.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "zyn/zyn.h"

struct QelRaytraceRequest;
struct QelTileStats;

class QelTileReport {
public:
    // Of all views of the picture, and of both halves of a cut scene: a tile needs more passes
    // while any of them does. Throws qel_exception without memory for the tiles.
    void Write(std::span<const ZYN::Ref<ZYN::IFramebuffer>> views,
               const QelRaytraceRequest& request);

private:
    struct Half {
        std::vector<uint8_t> active; // for each tile
        std::array<float, 4> progress = {};
    };
    static Half Describe(std::span<const ZYN::Ref<ZYN::IFramebuffer>> views);
    void MakeRoom(int64_t tiles, QelTileStats* stats);

    std::array<Half, 2> fHalves; // as of the last pass of each

    // Allocated here. They stay with the host's record, and the host may replace them.
    uint8_t* fTiles = nullptr;
    int64_t fRoom = 0;
};
