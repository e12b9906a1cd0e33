/*
 * Stores the box and its division, and builds from them the matrices between grid and world
 * coordinates. The level and the border don't enter the matrices, so their setters need no
 * rebuild.
 */
#include "grids/QelGridFrame3D.h"

#include <algorithm>
#include <cmath>

namespace GRZ {

QelGridFrame3D::QelGridFrame3D() { SetFrame({1, 1, 1}, {0, 0, 0}, 6, {4, 4, 4}); }

bool QelGridFrame3D::SetFrame(const QelVector3& extent, const QelVector3& centre, uint32_t maxLevel,
                              const CellCounts& rootCells) {
    fExtent = extent;
    fCentre = centre;
    fMaxLevel = maxLevel;
    fRootCells = rootCells;
    return BuildMatrices();
}

bool QelGridFrame3D::BuildMatrices() {
    fToWorld = QelSSEMatrix::Identity();
    for (int axis = 0; axis < 3; ++axis) {
        fToWorld.columns[axis][axis] = fExtent[axis] / fRootCells[axis];
        fToWorld.columns[3][axis] = fCentre[axis] - fExtent[axis] / 2;
    }
    // On failure the new box and fToWorld are already stored, while fToGrid still belongs to the
    // previous frame.
    const std::optional<QelSSEMatrix> toGrid = Inverse(fToWorld);
    if (toGrid) fToGrid = *toGrid;
    return toGrid.has_value();
}

float QelGridFrame3D::FinestCellSize() const {
    float largest = 0;
    for (int axis = 0; axis < 3; ++axis)
        largest = std::max(largest, fExtent[axis] / fRootCells[axis]);
    // Each level halves the cells: a side of 1 with 4 root cells and 6 levels gives 0.25 / 64 =
    // 1/256.
    return std::ldexp(largest, -static_cast<int>(fMaxLevel));
}

} // namespace GRZ
