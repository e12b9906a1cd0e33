// The layout of an image's views and tiles.
#pragma once

#include <optional>

#include "records/QelDrawBuffer.h"
#include "records/QelRenderState.h"

// Columns from `start` to just before `end`, in layer pixels.
struct QelTileBand {
    int32_t start;
    int32_t end;
};

// The position of view `viewID` of `maxViews` between the leftmost eye (0) and the rightmost (1).
float QelRenderStateGetStereoViewPosition(const QelRenderState& state, int viewID, int maxViews);

// The columns of view i of n side by side, separated by the gap of the settings.
QelTileBand QelComputeTileBand(int i, uint32_t n, const QelRect& rect,
                               const QelRenderSettings& settings);
QelTileBand QelRenderStateGetTileBand(int i, uint32_t n, const QelRenderState& state,
                                      const QelDrawBuffer& drawBuffer);

// The number of tiles completely inside `rect` that need more passes; -1 before the first
// progressive pass. `origin` is the render area that the tiles divide; only its top and left are
// used.
int QelCountActiveTilesInRect(const QelRect& rect, const QelRect& origin,
                              const QelTileStats& stats);

// For a picture that needs no more passes.
void QelClearActiveTiles(QelTileStats* stats);

// For a tile rendered into its own buffer: the part inside `clipRect`, relative to the tile, and
// its position when the tile is drawn onto `targetRect`. None if there is no such part.
struct QelTilePart {
    QelRect inTile, inTarget;
};
std::optional<QelTilePart> QelMapTileToTemporaryBuffer(const QelRect& tileRect,
                                                       const QelRect& targetRect,
                                                       const QelRect& clipRect); // for clients
