#pragma once

#include "grids/tree/TreeTypes.h"

namespace GRZ {

// How the root cells of a tree are ordered: x fastest, then y, then z. A border ring surrounds the
// interior cells, whose coordinates start at 0.
struct RootGridRecord {
    CellCounts rootCells; // interior
    CellCounts border;    // width of the ring on each side
    uint32_t rowStride;
    uint32_t sliceStride;
    CellCounts totalCells; // with the ring
    uint32_t totalCount;
    uint32_t roundedCount; // to whole blocks, as the ids are handed out
    TreeNodeId originId;   // of interior cell (0, 0, 0)
    TreeNodeId firstId;
    uint32_t maxLevel;

    // These change neither firstId nor the trees: TreeArrayBase::LayoutRootGrid() makes the cells.
    void SetRootDims(const CellCounts& newRootCells, const CellCounts& newBorder) {
        rootCells = newRootCells;
        border = newBorder;
        UpdateStrides();
    }
    // Derives the strides from the cells and the border.
    void UpdateStrides() {
        for (int axis = 0; axis < 3; ++axis)
            totalCells[axis] = rootCells[axis] + 2 * border[axis];
        rowStride = totalCells[0];
        sliceStride = totalCells[0] * totalCells[1];
        totalCount = sliceStride * totalCells[2];
        originId = firstId + border[0] + rowStride * border[1] + sliceStride * border[2];
    }

    bool IsInside(int32_t x, int32_t y, int32_t z) const {
        return uint32_t(x) < rootCells[0] && uint32_t(y) < rootCells[1] &&
               uint32_t(z) < rootCells[2];
    }
    TreeNodeId RootCellId(int32_t x, int32_t y, int32_t z) const {
        return originId + uint32_t(x) + rowStride * uint32_t(y) + sliceStride * uint32_t(z);
    }
    std::array<int32_t, 3> RootCellCoords(TreeNodeId rootCell) const {
        const uint32_t relative = rootCell - firstId;
        return {int32_t(relative % rowStride - border[0]),
                int32_t(relative % sliceStride / rowStride - border[1]),
                int32_t(relative / sliceStride - border[2])};
    }
};

} // namespace GRZ
