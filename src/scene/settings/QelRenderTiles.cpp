#include "scene/settings/QelRenderTiles.h"

#include <algorithm>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/shapes/QelRectangle.h"

float QelRenderStateGetStereoViewPosition(const QelRenderState& state, int viewID, int maxViews) {
    if (maxViews == 1) return 0;
    if (maxViews < 2)
        QelAssertFailed(QEL_SOURCE_POSITION, "[ iMaxViewsToRender>1 ]",
                        "Bad Number of maximum views!");
    if (viewID >= maxViews)
        QelAssertFailed(QEL_SOURCE_POSITION, "[ iViewID<iMaxViewsToRender ]", "Bad view ID!");
    if (maxViews < 2 || viewID >= maxViews) return 0;

    const float position = static_cast<float>(viewID) / (maxViews - 1);
    const float spread = state.currentRenderSettings.viewSpreadPercent / 100;
    return ((2 * position - 1) * spread + 1) * 0.5f;
}

void QelComputeTileBand(int i, uint32_t n, const QelRect& rect, const QelRenderSettings& settings,
                        QelTileBand* out) {
    const float share = static_cast<float>(rect.right - rect.left) / std::max(n, 1u);
    const float gap = std::max(settings.sideBySideGap, 0.0f);
    const int width = static_cast<int>(QelRound(share - gap * 0.5f));
    const int offset = i > 0 ? (width + static_cast<int>(QelRound(gap))) * i : 0;
    *out = {rect.left + offset, rect.left + offset + width};
}

void QelRenderStateGetTileBand(int i, uint32_t n, const QelRenderState& state,
                               const QelDrawBuffer& drawBuffer, QelTileBand* out) {
    QelComputeTileBand(i, n, drawBuffer.allTileRect, state.currentRenderSettings, out);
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
            if (tiles[column] && QelRectContainsRect(area, {top, left, top + size, left + size}))
                ++active;
        }
    }
    return active;
}

bool QelMapTileToTemporaryBuffer(const QelRect& tileRect, const QelRect& targetRect,
                                 const QelRect& clipRect, QelRect* temporaryRect,
                                 QelRect* targetSubRect) {
    QelRect part;
    QelIntersectRects(&part, tileRect, clipRect);
    if (part.right <= part.left || part.bottom <= part.top) return false;
    *temporaryRect = {part.top - tileRect.top, part.left - tileRect.left,
                      part.bottom - tileRect.top, part.right - tileRect.left};

    QelSSEMatrix tileToTarget;
    if (!QelSSEMatrixRectToRect(&tileToTarget, tileRect, targetRect)) return false;
    QelMatrix matrix;
    QelSSEMatrixToMatrix(&matrix, tileToTarget);
    QelTransformRect(targetSubRect, matrix, part);
    return true;
}
