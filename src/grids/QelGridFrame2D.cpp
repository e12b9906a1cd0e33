/*
 * Derives a pair of matrices from the rectangle and its division, and converts points and vectors
 * with the one that leads to grid coordinates. SetFrame() is the place where both matrices are
 * built, so later changes through SetLevelAndCounts() don't reach them.
 */
#include "grids/QelGridFrame2D.h"

namespace GRZ {

void QelGridFrame2D::SetFrame(const QelVector2& extent, const QelVector2& centre, uint32_t maxLevel,
                              uint32_t rootCellsX, uint32_t rootCellsY, float scale) {
    SetLevelAndCounts(maxLevel, rootCellsX, rootCellsY);
    fScale = scale;
    fExtent = extent;
    fCentre = centre;
    // An extent of 8 with 4 cells gives a width of 2 at scale 1. At scale 2 it is 1, and the cells
    // cover only the lower half.
    const float cellWidth = extent.x / (rootCellsX * scale);
    const float cellHeight = extent.y / (rootCellsY * scale);
    fToPlane = {
        {cellWidth, 0, 0, 0, cellHeight, 0, centre.x - extent.x / 2, centre.y - extent.y / 2, 1}};
    fToGrid = Inverse(fToPlane).value_or(fToGrid);
}

void QelGridFrame2D::SetLevelAndCounts(uint32_t maxLevel, uint32_t rootCellsX,
                                       uint32_t rootCellsY) {
    fMaxLevel = maxLevel;
    fRootCells = {rootCellsX, rootCellsY, 1};
}

QelVector2 QelGridFrame2D::PointToGrid(const QelVector2& point) const {
    const QelVector3 result = fToGrid * QelVector3{point.x, point.y, 1};
    return {result.x, result.y};
}

QelVector2 QelGridFrame2D::VectorToGrid(const QelVector2& vector) const {
    // The third component 0 drops the translation, which a point takes in with its 1.
    const QelVector3 result = fToGrid * QelVector3{vector.x, vector.y, 0};
    return {result.x, result.y};
}

} // namespace GRZ
