/*
 * Finds the eight cells around a point and resolves stencil bytes against them. The search tries
 * cells of the node's size and falls back to the parent's when one is larger. Both attempts choose
 * the lowest cell as base and reach the others by face steps.
 */
#include "grids/tree/TreeArray3D.h"

#include <cmath>

namespace GRZ {

namespace {

constexpr uint32_t kUpperX = 1, kUpperY = 3, kUpperZ = 5; // directions of FaceNeighbour()

} // namespace

int32_t TreeArray3D::DualCellNeighbourhood(TreeNodeId node, TreeNodeId ids[8],
                                           QelVector3* offset) const {
    if (!FindNeighbourhood(node, *offset, ids)) {
        FindParentNeighbourhood(node, ids);
        // Converts node sizes to parent sizes; a child's centre is half a node from the parent's.
        // At offset 0.2 an upper child gets (0.2 + 0.5) * 0.5 = 0.35, a lower one -0.15.
        for (int axis = 0; axis < 3; ++axis) {
            const bool upper = (OctantOf(node) >> axis) & 1;
            (*offset)[axis] = ((*offset)[axis] + (upper ? 0.5f : -0.5f)) * 0.5f;
        }
    }
    // A negative offset goes with a base one cell lower, so -0.15 becomes 0.85.
    for (int axis = 0; axis < 3; ++axis)
        (*offset)[axis] -= std::floor((*offset)[axis]);

    int32_t code = 0;
    for (int k = 0; k < 8; ++k)
        code |= !IsLeaf(ids[k]) << k;
    return code;
}

// False if one of the cells is larger than the node.
bool TreeArray3D::FindNeighbourhood(TreeNodeId node, const QelVector3& offset,
                                    TreeNodeId ids[8]) const {
    const uint32_t level = LevelOf(node);
    TreeNodeId base = node;
    for (int axis = 0; axis < 3; ++axis) {
        if (offset[axis] < 0) base = Step(base, 2 * axis, node);
        // Must stop here: a later step out of the grid would put the node back as base and hide
        // the larger cell.
        if (LevelOf(base) != level) return false;
    }
    FillNeighbourhood(base, node, ids);
    for (int k = 0; k < 8; ++k)
        if (LevelOf(ids[k]) != level) return false;
    return true;
}

// The cells of the parent's size around the parent's corner that the node touches.
void TreeArray3D::FindParentNeighbourhood(TreeNodeId node, TreeNodeId ids[8]) const {
    TreeNodeId base = ParentOf(node);
    for (int axis = 0; axis < 3; ++axis)
        if (!((OctantOf(node) >> axis) & 1)) base = Step(base, 2 * axis, node);
    FillNeighbourhood(base, node, ids);
}

void TreeArray3D::FillNeighbourhood(TreeNodeId base, TreeNodeId outsideGrid,
                                    TreeNodeId ids[8]) const {
    ids[0] = base;
    ids[1] = Step(base, kUpperX, outsideGrid);
    ids[2] = Step(base, kUpperY, outsideGrid);
    ids[3] = Step(ids[2], kUpperX, outsideGrid);
    for (int k = 0; k < 4; ++k)
        ids[4 + k] = Step(ids[k], kUpperZ, outsideGrid);
}

TreeNodeId TreeArray3D::Step(TreeNodeId from, uint32_t direction, TreeNodeId outsideGrid) const {
    // A shortcut for siblings, which are half of all neighbours: evaluating a field depends on it.
    const uint32_t axis = direction / 2;
    // Blocks start at multiples of 8, so flipping one bit gives the sibling: 26 (octant 2) towards
    // +x is 27.
    if ((OctantOf(from) >> axis & 1) != direction % 2 && !IsRoot(from)) return from ^ 1u << axis;
    const TreeNodeId neighbour = FaceNeighbour(from, direction);
    return neighbour == kNoNode ? outsideGrid : neighbour;
}

// 0x6A is child 5 of ids[2]. With kStencilChild the cell must have children.
TreeNodeId TreeArray3D::StencilEntryId(uint8_t stencil, const TreeNodeId ids[8]) const {
    const TreeNodeId entry = ids[stencil & 7];
    return stencil & kStencilChild ? ChildOf(entry, (stencil >> 3) & 7) : entry;
}

// With a map that flips bit 0, 0x6A becomes child 4 of ids[3].
TreeNodeId TreeArray3D::StencilEntryIdMapped(uint8_t stencil, const TreeNodeId ids[8],
                                             const uint8_t map[8]) const {
    const TreeNodeId entry = ids[map[stencil & 7]];
    return stencil & kStencilChild ? ChildOf(entry, map[(stencil >> 3) & 7]) : entry;
}

} // namespace GRZ
