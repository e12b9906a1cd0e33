#include "raytrace/picture/QelTileReport.h"

#include <algorithm>

#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "raytrace/QelRaytraceRequest.h"
#include "records/QelDrawBuffer.h"
#include "records/QelRenderState.h"
#include "scene/settings/QelRenderTiles.h"

void QelTileReport::MakeRoom(int64_t tiles, QelTileStats* stats) {
    const bool own = stats->tilesActivePtr && stats->tilesActivePtr == fTiles;
    // If another ray tracer allocated them, there is room for what it reported. Without a report
    // they are the host's, which knows how many it needs.
    const int64_t reported = int64_t(stats->tilesX) * stats->tilesY;
    const int64_t room = own ? fRoom : reported > 0 ? reported : tiles;
    if (stats->tilesActivePtr && tiles <= room) return;

    if (own) QelMemoryFree(fTiles);
    stats->tilesActivePtr = fTiles = nullptr;
    fRoom = std::max<int64_t>(tiles, 1);
    fTiles = static_cast<uint8_t*>(QelMemoryAllocTracked(size_t(fRoom), true));
    stats->tilesActivePtr = fTiles;
}

void QelTileReport::Write(std::span<const ZYN::Ref<ZYN::IFramebuffer>> views,
                          const QelRaytraceRequest& request) {
    QelLogPrint("\tZYN: PROGRESSIVE: Reporting tile stats back to Quillmere...\n");
    QelTileStats& stats = request.renderState.zuzTileStats;
    const int tilesX = views.back()->getTilesAcross(), tilesY = views.back()->getTilesDown();
    MakeRoom(int64_t(tilesX) * tilesY, &stats);
    stats.tileSize = views.back()->getTileSize();
    stats.tilesX = tilesX;
    stats.tilesY = tilesY;
    std::ranges::fill(stats.progress, 0.0f);
    for (const auto& view : views) {
        stats.progress[0] += view->getPercentDone() / float(views.size());
        stats.progress[1] += view->getElapsedSeconds();
        stats.progress[2] += view->getEstimatedTotalSeconds();
        stats.progress[3] += view->getRemainingSeconds();
    }
    if (stats.tilesX < 1 || stats.tilesY < 1) return;

    int active = 0;
    for (int y = 0; y < stats.tilesY; ++y) {
        for (int x = 0; x < stats.tilesX; ++x) {
            uint8_t& tile = stats.tilesActivePtr[int64_t(y) * stats.tilesX + x];
            const bool isActive =
                (request.addsToReport && tile) || std::ranges::any_of(views, [&](const auto& view) {
                    return view->isTileActive(x, y);
                });
            tile = isActive;
            active += isActive;
        }
    }
    const int total = stats.tilesX * stats.tilesY;
    QelLogPrint("\tZYN: PROGRESSIVE: Total number of active tiles: %d/%d (%d percent done)\n",
                active, total, int((1 - float(active) / total) * 100));
    QelLogPrint(
        "\tZYN: PROGRESSIVE: Total number of active tiles in current Quillmere tile: %d\n",
        QelCountActiveTilesInRect(request.target.tileRect, request.target.allTileRect, stats));
    if (!active)
        QelLogPrint("\tZYN: PROGRESSIVE: Rendering FINISHED (Zero active tiles) on pass #%d!\n",
                    request.renderState.progressivePass);
    QelLogPrint("\tZYN: PROGRESSIVE: Tile Stat report done!\n");
}
