#pragma once

#include "grids/tree/TreeArrayBase.h"
#include "records/QelTypes.h"

namespace GRZ {

// Octrees over a grid of root cells, with the neighbourhoods needed to interpolate a field.
class TreeArray3D : public TreeArrayBase<8> {
public:
    // The eight cells around the point at `offset` from the node's centre, in node sizes (each
    // coordinate in [-0.5, 0.5)). ids[x + 2y + 4z] is the cell at (x, y, z) from the lowest one.
    // All have the node's size, or the parent's if a neighbour is larger.
    //
    // `offset` becomes the point's position between their centres: 0 at ids[0], 1 at ids[7]. Bit k
    // of the result is set if ids[k] has children.
    int32_t DualCellNeighbourhood(TreeNodeId node, TreeNodeId ids[8], QelVector3* offset) const;

    // A stencil byte identifies a cell of such a neighbourhood (bits 0 to 2), or with kStencilChild
    // one of its children (bits 3 to 5). The second function maps both numbers first.
    static constexpr uint8_t kStencilChild = 0x40;
    TreeNodeId StencilEntryId(uint8_t stencil, const TreeNodeId ids[8]) const;
    TreeNodeId StencilEntryIdMapped(uint8_t stencil, const TreeNodeId ids[8],
                                    const uint8_t map[8]) const;

private:
    bool FindNeighbourhood(TreeNodeId node, const QelVector3& offset, TreeNodeId ids[8]) const;
    void FindParentNeighbourhood(TreeNodeId node, TreeNodeId ids[8]) const;
    void FillNeighbourhood(TreeNodeId base, TreeNodeId outsideGrid, TreeNodeId ids[8]) const;
    TreeNodeId Step(TreeNodeId from, uint32_t direction, TreeNodeId outsideGrid) const;
};

} // namespace GRZ
