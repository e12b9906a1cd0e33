#include "grids/surface/DualCubes.h"

#include <algorithm>
#include <cstdlib>

namespace GRZ {

namespace {

constexpr uint32_t kUpper[3] = {1, 3, 5}; // directions of FaceNeighbour()

// The leaf and its neighbours on the upper sides, of its size or larger. kNoNode at the end of the
// grid, and for neighbours more than a level larger.
class UpperNeighbours {
public:
    UpperNeighbours(const TreeArray3D& grid, TreeNodeId leaf)
        : fGrid(grid), fLeaf(leaf), fLevel(grid.LevelOf(leaf)) {
        fNodes.fill(kNoNode);
        fNodes[0] = leaf;
        for (const int axis : {0, 1, 2}) {
            fNodes[1u << axis] = grid.FaceNeighbour(leaf, kUpper[axis]);
            if (!IsUsable(fNodes[1u << axis])) return;
        }
        for (const int missing : {2, 1, 0}) {
            const TreeNodeId node = FindDiagonal(missing);
            if (!IsUsable(node)) return;
            fNodes[7u & ~(1u << missing)] = node;
        }
        fNodes[7] = FindCorner();
        fComplete = IsUsable(fNodes[7]);
    }

    bool IsComplete() const { return fComplete; }
    TreeNodeId operator[](uint32_t corner) const { return fNodes[corner]; }

private:
    bool IsUsable(TreeNodeId node) const {
        return node != kNoNode && std::abs(int(fGrid.LevelOf(node)) - int(fLevel)) <= 1;
    }
    bool HasLeafsSize(TreeNodeId node) const { return fGrid.LevelOf(node) == fLevel; }
    bool IsUpper(int axis) const { return fGrid.OctantOf(fLeaf) >> axis & 1; }

    // The neighbour across the edge along the axis `along`.
    TreeNodeId FindDiagonal(int along) const {
        const int a = along == 0 ? 1 : 0, b = along == 2 ? 1 : 2;
        const TreeNodeId besideA = fNodes[1u << a], besideB = fNodes[1u << b];
        if (HasLeafsSize(besideA)) return fGrid.FaceNeighbour(besideA, kUpper[b]);
        const TreeNodeId node = fGrid.FaceNeighbour(besideB, kUpper[a]);
        if (HasLeafsSize(besideB) || node == kNoNode || fGrid.IsLeaf(node)) return node;
        // If both are larger, the leaf touches a child of the node across their edge.
        return fGrid.ChildOf(node, uint32_t(IsUpper(along)) << along);
    }

    TreeNodeId FindCorner() const {
        for (const int missing : {2, 1, 0}) {
            const TreeNodeId diagonal = fNodes[7u & ~(1u << missing)];
            if (HasLeafsSize(diagonal)) return fGrid.FaceNeighbour(diagonal, kUpper[missing]);
        }
        // All three are larger, so the corner is in one of them or in the node behind them.
        for (const int axis : {0, 1, 2})
            if (!IsUpper(axis)) return fNodes[7u & ~(1u << axis)];
        const TreeNodeId node = fGrid.FaceNeighbour(fNodes[3], kUpper[2]);
        return node == kNoNode || fGrid.IsLeaf(node) ? node : fGrid.ChildOf(node);
    }

    const TreeArray3D& fGrid;
    const TreeNodeId fLeaf;
    const uint32_t fLevel;
    std::array<TreeNodeId, 8> fNodes;
    bool fComplete = false;
};

} // namespace

LeafDualCubes CollectLeafDualCubes(const TreeArray3D& grid, TreeNodeId leaf) {
    LeafDualCubes owned;
    const UpperNeighbours neighbours(grid, leaf);
    if (!neighbours.IsComplete()) return owned;

    // The cube around the point at the middle of the leaf on the axes in `along`, and at its upper
    // end on the others. Each corner is the child that touches the point.
    const auto addCube = [&](uint32_t along) {
        DualCube& cube = owned.cubes[size_t(owned.count)];
        bool finer = along == 0;
        for (uint32_t corner = 0; corner < 8; ++corner) {
            const TreeNodeId node = neighbours[corner & ~along];
            const bool split = !grid.IsLeaf(node);
            finer |= split;
            cube[corner] =
                split ? grid.ChildOf(node, (~corner & ~along & 7) | (corner & along)) : node;
        }
        owned.count += finer;
    };
    for (const uint32_t along : {6u, 5u, 3u, 1u, 2u, 4u, 0u})
        addCube(along);
    return owned;
}

} // namespace GRZ
