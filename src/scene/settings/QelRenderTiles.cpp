#include "scene/settings/QelRenderTiles.h"

#include <algorithm>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelRectangle.h"

float QelRenderStateGetStereoViewPosition(const QelRenderState& state, int viewID, int maxViews) {
    if (maxViews == 1) return 0;
    if (!QEL_ASSERT(maxViews > 1, "Bad Number of maximum views!", maxViews) ||
        !QEL_ASSERT(viewID < maxViews, "Bad view ID!", viewID))
        return 0;

    const float position = static_cast<float>(viewID) / (maxViews - 1);
    const float spread = state.currentRenderSettings.viewSpreadPercent / 100;
    return ((2 * position - 1) * spread + 1) * 0.5f;
}

QelTileBand QelComputeTileBand(int i, uint32_t n, const QelRect& rect,
                               const QelRenderSettings& settings) {
    const float share = static_cast<float>(WidthOf(rect)) / std::max(n, 1u);
    const float gap = std::max(settings.sideBySideGap, 0.0f);
    const int width = static_cast<int>(QelRound(share - gap * 0.5f));
    const int offset = i > 0 ? (width + static_cast<int>(QelRound(gap))) * i : 0;
    return {rect.left + offset, rect.left + offset + width};
}

QelTileBand QelRenderStateGetTileBand(int i, uint32_t n, const QelRenderState& state,
                                      const QelDrawBuffer& drawBuffer) {
    return QelComputeTileBand(i, n, drawBuffer.allTileRect, state.currentRenderSettings);
}

int QelCountActiveTilesInRect(const QelRect& rect, const QelRect& origin,
                              const QelTileStats& stats) {
    if (!stats.tilesActivePtr) return -1;
    const int size = stats.tileSize;
    const QelRect area = {rect.top - origin.top, rect.left - origin.left, rect.bottom - origin.top,
                          rect.right - origin.left};
    int active = 0;
    for (int row = 0; row < stats.tilesY; ++row) {
        const uint8_t* tiles = stats.tilesActivePtr + size_t(row) * stats.tilesX;
        for (int column = 0; column < stats.tilesX; ++column) {
            const int top = row * size, left = column * size;
            if (tiles[column] && Contains(area, {top, left, top + size, left + size})) ++active;
        }
    }
    return active;
}

void QelClearActiveTiles(QelTileStats* stats) {
    if (stats->tilesActivePtr && stats->tilesX > 0 && stats->tilesY > 0)
        std::fill_n(stats->tilesActivePtr, size_t(stats->tilesX) * size_t(stats->tilesY), 0);
}

std::optional<QelTilePart> QelMapTileToTemporaryBuffer(const QelRect& tileRect,
                                                       const QelRect& targetRect,
                                                       const QelRect& clipRect) {
    const QelRect part = Intersection(tileRect, clipRect).value_or(QelRect{});
    if (part.right <= part.left || part.bottom <= part.top) return std::nullopt;
    const auto tileToTarget = RectToRect(tileRect, targetRect);
    if (!tileToTarget) return std::nullopt;
    const QelRect inTile = {part.top - tileRect.top, part.left - tileRect.left,
                            part.bottom - tileRect.top, part.right - tileRect.left};
    return QelTilePart{inTile, TransformRect(*tileToTarget, part)};
}
