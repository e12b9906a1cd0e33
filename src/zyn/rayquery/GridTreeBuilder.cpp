/*
 * Sizes a grid over the centres of the triangles' boxes, sorts pointers to the triangles into its
 * cells by counting, and halves the grid recursively into a binary tree. The counting comes first
 * because the number of occupied cells tells how many nodes to allocate; buildCellTree() then
 * takes nodes from that array without a check. The leaves point into the sorted pointers, so both
 * arrays have to last as long as the tree.
 */
#include "zyn/rayquery/GridTreeBuilder.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "zyn/core/memory/Array1D.h"
#include "zyn/geometry/Triangle.h"

namespace ZYN {
namespace {

struct Range {
    uint32_t mnBegin, mnEnd;
    uint32_t size() const { return mnEnd - mnBegin; }
};

// Sorts the triangles into cells and divides the grid.
class CellGrid {
public:
    CellGrid(const BBox& centres, uint32_t count) {
        // The lower limit keeps the divisions here and in computeGridDimensions() away from 0 when
        // all centres lie in one plane or point.
        const float4 extent = Max(centres.extent(), float4(1e-5f));
        computeGridDimensions(extent, count, mnDim);
        mOrigin = centres.mvMin;
        mScale = reciprocal(extent) * float4(mnDim[0], mnDim[1], mnDim[2], 1);
    }

    // Writes the triangles cell by cell, and counts the occupied cells. False without memory.
    bool distribute(const Triangle* triangles, const Array1D<float4>& centres,
                    const Triangle** byCell);

    uint32_t getOccupiedCells() const { return mnOccupied; }

    // The tree over a box of cells, or null if they are empty. Takes nodes from *nodes on.
    const TriTreeNode* buildCellTree(Range x, Range y, Range z, const Triangle* const* byCell,
                                     TriTreeNode** nodes) const;
    const TriTreeNode* buildCellTree(const Triangle* const* byCell, TriTreeNode* nodes) const {
        return buildCellTree({0, mnDim[0]}, {0, mnDim[1]}, {0, mnDim[2]}, byCell, &nodes);
    }

private:
    uint32_t indexOf(uint32_t x, uint32_t y, uint32_t z) const {
        return x + mnDim[0] * (y + mnDim[1] * z);
    }
    // A centre at the upper bound scales to mnDim itself, one cell too far: with 4 cells, 4.0 is
    // limited to 3.
    uint32_t cellAt(const float4& centre) const {
        const float4 cell = (centre - mOrigin) * mScale;
        uint32_t at[3];
        for (int i = 0; i < 3; ++i) // compared so that a NaN becomes 0
            at[i] = cell[i] > 0 ? static_cast<uint32_t>(std::min(cell[i], mnDim[i] - 1.0f)) : 0;
        return indexOf(at[0], at[1], at[2]);
    }

    uint32_t mnDim[3];
    float4 mOrigin, mScale;
    uint32_t mnOccupied = 0;
    Array1D<uint32_t> mStarts; // where each cell's triangles begin, and the end of the last
};

bool CellGrid::distribute(const Triangle* triangles, const Array1D<float4>& centres,
                          const Triangle** byCell) {
    const uint32_t count = centres.getSize(), cells = mnDim[0] * mnDim[1] * mnDim[2];
    Array1D<uint32_t> cellOf;
    // The additional entry gets no triangles and ends up as the total, so that the last cell too
    // finds its end in the entry after it.
    if (!cellOf.resize(count, false) || !mStarts.resize(cells + 1, false)) return false;

    // Each cell's start is first its count, then its end, and moves back while the cell is filled.
    uint32_t* starts = mStarts.begin();
    std::fill(starts, starts + cells + 1, 0);
    for (uint32_t i = 0; i < count; ++i) {
        cellOf.begin()[i] = cellAt(centres.begin()[i]);
        ++starts[cellOf.begin()[i]];
    }
    // Counts of 2, 0 and 1 become the ends 2, 2, 3 and, in the last entry, 3. Filling the cells
    // moves them back to the starts 0, 2, 2, 3.
    uint32_t end = 0;
    for (uint32_t cell = 0; cell <= cells; ++cell) {
        mnOccupied += starts[cell] != 0;
        starts[cell] = end += starts[cell];
    }
    // Going backwards while the starts move down keeps the triangles of a cell in their original
    // order.
    for (uint32_t i = count; i-- > 0;)
        byCell[--starts[cellOf.begin()[i]]] = triangles + i;
    return true;
}

const TriTreeNode* CellGrid::buildCellTree(Range x, Range y, Range z, const Triangle* const* byCell,
                                           TriTreeNode** nodes) const {
    Range* longest = x.size() >= y.size() && x.size() >= z.size() ? &x
                     : y.size() >= z.size()                       ? &y
                                                                  : &z;
    // If the longest side is a single cell, so are the others.
    if (longest->size() == 1) {
        const uint32_t* start = mStarts.begin() + indexOf(x.mnBegin, y.mnBegin, z.mnBegin);
        if (start[0] == start[1]) return nullptr;
        TriTreeNode* leaf = (*nodes)++;
        leaf->setLeaf(start[1] - start[0], byCell + start[0]);
        return leaf;
    }

    // The ranges are this call's own copies, and `longest` points to one of them, so narrowing it
    // doesn't affect the caller.
    const Range whole = *longest;
    const uint32_t middle = whole.mnBegin + whole.size() / 2;
    *longest = {whole.mnBegin, middle};
    const TriTreeNode* lower = buildCellTree(x, y, z, byCell, nodes);
    *longest = {middle, whole.mnEnd};
    const TriTreeNode* upper = buildCellTree(x, y, z, byCell, nodes);
    // A half without triangles costs no node: the other half stands for both. Each inner node thus
    // has two children, and n leaves need n - 1 of them.
    if (!lower || !upper) return lower ? lower : upper;
    TriTreeNode* node = (*nodes)++;
    node->setChildren(lower, upper);
    return node;
}

} // namespace

void computeGridDimensions(const float4& extent, uint32_t count, uint32_t dimensions[3]) {
    // Cells per unit of length. 50 triangles over an extent of 4 x 2 x 1 give 1.84, and the 7.4,
    // 3.7 and 1.8 cells are rounded up to 8, 4 and 2.
    const float density = std::pow(count / (extent.y * extent.x * extent.z), 0.33333334f);
    for (int i = 0; i < 3; ++i) {
        const float cells = std::ceil(density * extent[i]);
        // Comparing as floats first keeps a huge or infinite value out of the conversion to an
        // integer, and a NaN ends up as 1.
        const uint32_t wanted = cells >= count ? count
                                : cells > 1    ? static_cast<uint32_t>(cells)
                                               : 1;
        dimensions[i] = std::bit_ceil(wanted);
    }

    // A flat mesh has more cells along the other axes instead.
    const uint64_t most = std::clamp<uint64_t>(8 * uint64_t(count), 1 << 20, 1 << 30);
    // Dividing on the right avoids the product of all three, which could exceed 64 bits. Halving
    // keeps the dimensions powers of two.
    while (uint64_t(dimensions[0]) * dimensions[1] > most / dimensions[2])
        *std::max_element(dimensions, dimensions + 3) /= 2;
}

const TriTreeNode* GridTreeBuilder::build(int32_t count, const Triangle* triangles) {
    clear();
    if (count <= 0) return nullptr;
    Array1D<float4> centres;
    if (!centres.resize(count, false)) return nullptr;
    BBox bounds;
    for (int32_t i = 0; i < count; ++i) {
        const BBox box = triangles[i].getBounds();
        centres.begin()[i] = box.mvMin + box.extent() * 0.5f;
        bounds.extend(centres.begin()[i]);
    }

    CellGrid grid(bounds, count);
    if (!mTrianglesByCell.resize(count, false) ||
        !grid.distribute(triangles, centres, mTrianglesByCell.begin())) {
        clear();
        return nullptr;
    }
    // Every centre falls into some cell, even a NaN, so with a count above 0 at least one cell is
    // occupied and the size can't wrap below 0.
    if (!mNodes.resize(2 * grid.getOccupiedCells() - 1, false)) {
        clear();
        return nullptr;
    }
    return grid.buildCellTree(mTrianglesByCell.begin(), mNodes.begin());
}

void GridTreeBuilder::clear() {
    mTrianglesByCell.clear();
    mNodes.clear();
}

} // namespace ZYN
