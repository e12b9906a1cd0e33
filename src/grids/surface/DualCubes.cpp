#include "grids/surface/DualCubes.h"

#include <algorithm>
#include <cstdlib>

namespace GRZ {

namespace {

constexpr uint32_t kUpper[3] = {1, 3, 5}; // directions of FaceNeighbour()

// Finds the neighbours one after the other: those across edges through those across faces, and the
// one at the corner through them.
class NeighbourSearch {
public:
    NeighbourSearch(const TreeArray3D& grid, TreeNodeId leaf)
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
    const UpperNeighbours& Nodes() const { return fNodes; }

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
    UpperNeighbours fNodes;
    bool fComplete = false;
};

// The cube around the point at the middle of the leaf on the axes in `along`, and at its upper end
// on the others. Each corner is the child that touches the point. Returns whether there is one.
inline bool MakeCube(const TreeArray3D& grid, const UpperNeighbours& neighbours, uint32_t along,
                     DualCube* cube) {
    bool finer = along == 0;
    for (uint32_t corner = 0; corner < 8; ++corner) {
        const TreeNodeId node = neighbours[corner & ~along];
        const bool split = !grid.IsLeaf(node);
        finer |= split;
        (*cube)[corner] =
            split ? grid.ChildOf(node, (~corner & ~along & 7) | (corner & along)) : node;
    }
    return finer;
}

std::optional<DualCube> MakeCube(const TreeArray3D& grid, const UpperNeighbours& neighbours,
                                 uint32_t along) {
    DualCube cube;
    if (!MakeCube(grid, neighbours, along, &cube)) return std::nullopt;
    return cube;
}

} // namespace

std::optional<UpperNeighbours> FindUpperNeighbours(const TreeArray3D& grid, TreeNodeId leaf) {
    const NeighbourSearch search(grid, leaf);
    if (!search.IsComplete()) return std::nullopt;
    return search.Nodes();
}

std::optional<DualCube> MakeFaceDualCube(const TreeArray3D& grid, const UpperNeighbours& neighbours,
                                         int across) {
    return MakeCube(grid, neighbours, 7u & ~(1u << across));
}

std::optional<DualCube> MakeEdgeDualCube(const TreeArray3D& grid, const UpperNeighbours& neighbours,
                                         int along) {
    return MakeCube(grid, neighbours, 1u << along);
}

DualCube MakeVertexDualCube(const TreeArray3D& grid, const UpperNeighbours& neighbours) {
    DualCube cube;
    MakeCube(grid, neighbours, 0, &cube);
    return cube;
}

LeafDualCubes CollectLeafDualCubes(const TreeArray3D& grid, TreeNodeId leaf, uint8_t kinds) {
    LeafDualCubes owned;
    if (!kinds) return owned;
    const NeighbourSearch neighbours(grid, leaf);
    if (!neighbours.IsComplete()) return owned;

    constexpr uint32_t kAlong[7] = {6, 5, 3, 1, 2, 4, 0}; // by the bits of the kinds
    for (uint32_t kind = 0; kind < 7; ++kind) {
        if (!(kinds >> kind & 1)) continue;
        if (!MakeCube(grid, neighbours.Nodes(), kAlong[kind], &owned.cubes[size_t(owned.count)]))
            continue;
        ++owned.count;
        owned.kinds |= uint8_t(1 << kind);
    }
    return owned;
}

} // namespace GRZ
