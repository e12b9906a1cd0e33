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

QelTileReport::Half QelTileReport::Describe(std::span<const ZYN::Ref<ZYN::IFramebuffer>> views) {
    Half half;
    for (const auto& view : views) {
        half.progress[0] += view->getPercentDone() / float(views.size());
        half.progress[1] += view->getElapsedSeconds();
        half.progress[2] += view->getEstimatedTotalSeconds();
        half.progress[3] += view->getRemainingSeconds();
    }
    for (int y = 0; y < views.back()->getTilesDown(); ++y)
        for (int x = 0; x < views.back()->getTilesAcross(); ++x)
            half.active.push_back(std::ranges::any_of(
                views, [&](const auto& view) { return view->isTileActive(x, y); }));
    return half;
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

    const Half& half = fHalves[size_t(request.half.number)] = Describe(views);
    Half& other = fHalves[size_t(1 - request.half.number)];
    const bool hasOther = request.half.count > 1 && other.active.size() == half.active.size();
    if (!hasOther) other = {};
    for (size_t i = 0; i < half.progress.size(); ++i)
        stats.progress[i] = half.progress[i] + other.progress[i];
    if (hasOther) stats.progress[0] /= 2; // percent
    if (stats.tilesX < 1 || stats.tilesY < 1) return;

    int active = 0;
    for (size_t i = 0; i < half.active.size(); ++i)
        active += stats.tilesActivePtr[i] = half.active[i] || (hasOther && other.active[i]);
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
