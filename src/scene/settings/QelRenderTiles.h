// Where the views and tiles of one image lie.
#pragma once

#include <optional>

#include "records/QelDrawBuffer.h"
#include "records/QelRenderState.h"

// Columns from `start` up to, not with, `end`, in layer pixels.
struct QelTileBand {
    int32_t start;
    int32_t end;
};

// Where view `viewID` of `maxViews` lies between the leftmost eye (0) and the rightmost (1).
float QelRenderStateGetStereoViewPosition(const QelRenderState& state, int viewID, int maxViews);

// The columns of view i of n side by side, with the gap of the settings between them.
QelTileBand QelComputeTileBand(int i, uint32_t n, const QelRect& rect,
                               const QelRenderSettings& settings);
QelTileBand QelRenderStateGetTileBand(int i, uint32_t n, const QelRenderState& state,
                                      const QelDrawBuffer& drawBuffer);

// The tiles wholly inside `rect` that need more passes; -1 before the first progressive pass.
// `origin` is the render area that the tiles divide; only its top and left count.
int QelCountActiveTilesInRect(const QelRect& rect, const QelRect& origin,
                              const QelTileStats& stats);

// For a tile that is rendered into a buffer of its own: the part inside `clipRect`, relative to the
// tile, and the place of that part when the tile is drawn onto `targetRect`. None without such a
// part.
struct QelTilePart {
    QelRect inTile, inTarget;
};
std::optional<QelTilePart> QelMapTileToTemporaryBuffer(const QelRect& tileRect,
                                                       const QelRect& targetRect,
                                                       const QelRect& clipRect);
