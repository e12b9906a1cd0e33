#pragma once

#include "grids/tree/TraversalState.h"
#include "grids/tree/TreeDataPool.h"
#include "grids/tree/TreeFlags.h"
#include "grids/tree/TreeNodePool.h"

namespace GRZ {

// A grid of root cells, each the root of an octree (blocks of 8) or a quadtree (blocks of 4), with
// a border ring of root cells around it. Nodes aren't objects: their data is in arrays indexed by
// id.
template <uint32_t BlockSize>
class TreeArrayBase {
public:
    static constexpr uint32_t kAxes = BlockSize == 8 ? 3 : 2;

    TreeArrayBase();
    virtual ~TreeArrayBase() = default;
    TreeArrayBase(const TreeArrayBase&) = delete;
    TreeArrayBase& operator=(const TreeArrayBase&) = delete;

    // Finds the first and last node of each traversal range in the present trees.
    void BuildTraversals();
    const TraversalState& GetTraversal(TraversalRange range) const { return fTraversals[range]; }

    // Writes 1 to interior leaves and 0 to interior nodes with children; the border keeps its
    // values. The pool must be registered with this tree.
    void TagInteriorLeaves(TreeDataPool<float, BlockSize>* values);
    // True if no interior leaf has a face neighbour with grandchildren.
    bool IsBalanced() const;

    // Replaces all trees by the given root cells. False without interior cells or memory; the array
    // is then empty.
    bool LayoutRootGrid(const CellCounts& rootCells, const CellCounts& border,
                        uint32_t maxLevel = 0);
    void ClearTrees();

    // Gives a leaf its children. False without memory, at the deepest level, and for a node that
    // has children.
    bool Subdivide(TreeNodeId node);
    // For a block taken directly from the node pool: initialises its nodes as children of `parent`,
    // but doesn't change the parent.
    void InitChildBlock(TreeNodeId block, TreeNodeId parent);
    void RemoveChildren(TreeNodeId node);
    void FlagRootsAndLeaves();
    void ClearRootFlag(TreeNodeId node) { fFlags[node].root = 0; }

    // The node of the same size across a face, or the larger leaf in its place, or kNoNode outside
    // the grid. Directions: 0 -x, 1 +x, 2 -y, 3 +y, 4 -z, 5 +z.
    TreeNodeId FaceNeighbour(TreeNodeId node, uint32_t direction) const;

    const RootGridRecord& GetRootGrid() const { return fNodePool.GetRecord(fRecord); }
    bool HasRootGrid() const { return GetRootGrid().totalCount > 0; }
    TreeNodeId RootCellId(int32_t x, int32_t y, int32_t z = 0) const {
        return GetRootGrid().RootCellId(x, y, z);
    }
    bool IsRootCellLeaf(int32_t x, int32_t y, int32_t z = 0) const {
        return IsLeaf(RootCellId(x, y, z));
    }

    TreeNodeId ChildOf(TreeNodeId node, uint32_t k = 0) const { return fChildren[node] + k; }
    TreeNodeId& Child0Ref(TreeNodeId node) { return fChildren[node]; }
    TreeNodeId ParentOf(TreeNodeId node) const { return fParents[node]; }
    uint32_t LevelOf(TreeNodeId node) const { return fFlags[node].level; }
    TreeFlags& FlagsRef(TreeNodeId node) { return fFlags[node]; }
    const TreeFlags& FlagsRef(TreeNodeId node) const { return fFlags[node]; }
    // kNoNode and kBlockInUse both mean that there are no children.
    bool IsLeaf(TreeNodeId node) const { return fChildren[node] >= kBlockInUse; }
    bool IsRoot(TreeNodeId node) const { return fParents[node] >= kBlockInUse; }
    static bool IsValidId(TreeNodeId id) { return id != kNoNode; }
    bool IsShallow(TreeNodeId node) const; // no grandchildren
    // The node's position among its siblings. Not for root cells.
    static uint32_t OctantOf(TreeNodeId node) { return node % BlockSize; }

    // Register your own arrays of node data here.
    DataPoolManager* GetPoolManager() { return &fNodePool; }
    TreeNodePool<BlockSize>* GetNodePool() { return &fNodePool; }

    // Starts a traversal of all nodes, with or without the border ring.
    void StartTraversal(TraversalState* at, bool withBorder) const;
    void NextNode(TraversalState* at, bool withBorder) const;

private:
    void InitRootCells();
    TreeNodeId NeighbourOfRootCell(TreeNodeId rootCell, uint32_t direction) const;

    TreeNodePool<BlockSize> fNodePool;
    TreeDataPool<TreeNodeId, BlockSize> fChildren; // first id of the block; kNoNode for a leaf
    TreeDataPool<TreeNodeId, BlockSize> fParents;  // kNoNode for a root cell
    TreeDataPool<TreeFlags, BlockSize> fFlags;
    int32_t fRecord;
    std::array<TraversalState, kTraversalRanges> fTraversals;
    bool fTraversalsBuilt = false; // and the trees haven't changed since
};

extern template class TreeArrayBase<4>;
extern template class TreeArrayBase<8>;

} // namespace GRZ
