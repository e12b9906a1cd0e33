/*
 * Keeps trees as ids into three parallel arrays: first child, parent and flags. The node pool
 * hands out one run of ids for the root cells and a block of siblings for each subdivision.
 * StartTraversal() and NextNode() drive the stored ranges, the flags and the balance test.
 * Subdivide(), RemoveChildren() and ClearTrees() mark the stored ranges as outdated;
 * BuildTraversals() has to run again before GetTraversal() fits the trees.
 */
#include "grids/tree/TreeArrayBase.h"

namespace GRZ {

namespace {

// False if a count of the layout exceeds 32 bits or there is no interior.
bool IsPossible(const CellCounts& rootCells, const CellCounts& border) {
    uint64_t total = 1;
    for (int axis = 0; axis < 3; ++axis) {
        if (rootCells[axis] == 0) return false;
        total *= rootCells[axis] + 2 * uint64_t(border[axis]);
        // Tested after each axis: three axes of 2^22 cells would otherwise wrap 64 bits to 0.
        if (total >= kNoNode) return false;
    }
    return true;
}

} // namespace

// The arrays register with fNodePool while they are constructed, so it has to stay declared ahead
// of them.
template <uint32_t BlockSize>
TreeArrayBase<BlockSize>::TreeArrayBase()
    : fChildren(&fNodePool, "pool_child0ID"),
      fParents(&fNodePool, "pool_parentID"),
      fFlags(&fNodePool, "pool_flags"),
      fRecord(fNodePool.AllocRecord()) {}

// ---- Layout

template <uint32_t BlockSize>
bool TreeArrayBase<BlockSize>::LayoutRootGrid(const CellCounts& rootCells, const CellCounts& border,
                                              uint32_t maxLevel) {
    ClearTrees();
    if (!IsPossible(rootCells, border)) return false;
    RootGridRecord grid = {};
    grid.maxLevel = maxLevel;
    grid.SetRootDims(rootCells, border);
    grid.firstId = fNodePool.AllocRun(grid.totalCount);
    if (grid.firstId == kNoNode) return false;
    // SetRootDims() ran with firstId 0, so originId was relative to the run. With 3 x 3 x 3 cells
    // and a border of 1 it is 1 + 5 + 25 = 31, and 95 for a run at 64; the 125 cells round up to
    // 128.
    grid.originId += grid.firstId;
    grid.roundedCount = (grid.totalCount + BlockSize - 1) / BlockSize * BlockSize;
    fNodePool.SetRecord(fRecord, grid);

    InitRootCells();
    BuildTraversals();
    FlagRootsAndLeaves();
    return true;
}

template <uint32_t BlockSize>
void TreeArrayBase<BlockSize>::InitRootCells() {
    const RootGridRecord& grid = GetRootGrid();
    for (TreeNodeId cell = grid.firstId; cell < grid.firstId + grid.totalCount; ++cell) {
        const auto [x, y, z] = grid.RootCellCoords(cell);
        fChildren[cell] = kNoNode;
        fParents[cell] = kNoNode;
        fFlags[cell] = {.outside = !grid.IsInside(x, y, z)};
    }
}

template <uint32_t BlockSize>
void TreeArrayBase<BlockSize>::ClearTrees() {
    const RootGridRecord& grid = GetRootGrid();
    for (TreeNodeId cell = grid.firstId; cell < grid.firstId + grid.totalCount; ++cell)
        RemoveChildren(cell);
    fNodePool.InsertFreeRange(grid.firstId, grid.totalCount);
    // Comes after the loop and the free range, because `grid` refers to the record emptied here.
    fNodePool.SetRecord(fRecord, {});
    fTraversalsBuilt = false;
}

// ---- Tree edits

template <uint32_t BlockSize>
bool TreeArrayBase<BlockSize>::Subdivide(TreeNodeId node) {
    if (!IsLeaf(node) || LevelOf(node) == kMaxTreeLevel) return false;
    // The arrays can move as they grow, so no reference to an element may be held across this
    // call. If it fails, the node is still unchanged.
    const TreeNodeId block = fNodePool.AllocBlock();
    if (block == kNoNode) return false;
    fChildren[node] = block;
    InitChildBlock(block, node);
    fTraversalsBuilt = false;
    return true;
}

template <uint32_t BlockSize>
void TreeArrayBase<BlockSize>::InitChildBlock(TreeNodeId block, TreeNodeId parent) {
    const TreeFlags flags = {.level = LevelOf(parent) + 1, .outside = fFlags[parent].outside};
    for (TreeNodeId child = block; child < block + BlockSize; ++child) {
        fChildren[child] = kNoNode;
        fParents[child] = parent;
        fFlags[child] = flags;
    }
}

template <uint32_t BlockSize>
void TreeArrayBase<BlockSize>::RemoveChildren(TreeNodeId node) {
    if (IsLeaf(node)) return;
    const TreeNodeId block = fChildren[node];
    // Goes down first, because the ids of deeper blocks are stored in the elements of this one,
    // which is freed afterwards.
    for (TreeNodeId child = block; child < block + BlockSize; ++child)
        RemoveChildren(child);
    fNodePool.FreeBlock(block);
    fChildren[node] = kNoNode;
    fTraversalsBuilt = false;
}

template <uint32_t BlockSize>
bool TreeArrayBase<BlockSize>::IsShallow(TreeNodeId node) const {
    if (IsLeaf(node)) return true;
    const TreeNodeId block = fChildren[node];
    for (TreeNodeId child = block; child < block + BlockSize; ++child)
        if (!IsLeaf(child)) return false;
    return true;
}

// ---- Walks over all nodes

template <uint32_t BlockSize>
void TreeArrayBase<BlockSize>::StartTraversal(TraversalState* at, bool withBorder) const {
    const RootGridRecord& grid = GetRootGrid();
    for (int axis = 0; axis < 3; ++axis)
        at->rootCell[axis] = withBorder ? -int32_t(grid.border[axis]) : 0;
    at->depth = 0;
    at->current =
        HasRootGrid() ? RootCellId(at->rootCell[0], at->rootCell[1], at->rootCell[2]) : kNoNode;
}

template <uint32_t BlockSize>
void TreeArrayBase<BlockSize>::NextNode(TraversalState* at, bool withBorder) const {
    // Children are read on leaving the node, so a node subdivided during its visit has its new
    // children visited next. They are pushed in reverse to take child 0 off first.
    if (!IsLeaf(at->current))
        for (uint32_t k = BlockSize; k-- > 0;)
            at->stack[at->depth++] = ChildOf(at->current, k);
    if (at->depth > 0) {
        at->current = at->stack[--at->depth];
        return;
    }

    const RootGridRecord& grid = GetRootGrid();
    // Counts like an odometer: with 3 cells and a border of 1, x goes from 3 to -1 and y goes up
    // by one. When z wraps too, the walk is over.
    for (int axis = 0; axis < 3; ++axis) {
        const int32_t border = withBorder ? grid.border[axis] : 0;
        if (++at->rootCell[axis] < int32_t(grid.rootCells[axis]) + border) {
            at->current = RootCellId(at->rootCell[0], at->rootCell[1], at->rootCell[2]);
            return;
        }
        at->rootCell[axis] = -border;
    }
    at->current = kNoNode;
}

template <uint32_t BlockSize>
void TreeArrayBase<BlockSize>::BuildTraversals() {
    // The first node is kept with its whole position, so that a walk can resume there with its
    // stack; the last needs only its id.
    const auto note = [](TraversalState* range, const TraversalState& at) {
        if (range->current == kNoNode) *range = at;
        range->end = at.current;
    };
    for (TraversalState& range : fTraversals)
        range.current = range.end = kNoNode;
    for (bool withBorder : {false, true}) {
        TraversalState& nodes = fTraversals[withBorder ? kAllNodes : kInteriorNodes];
        TraversalState& leaves = fTraversals[withBorder ? kAllLeaves : kInteriorLeaves];
        TraversalState at;
        for (StartTraversal(&at, withBorder); at.current != kNoNode; NextNode(&at, withBorder)) {
            note(&nodes, at);
            if (IsLeaf(at.current)) note(&leaves, at);
        }
    }
    fTraversalsBuilt = true;
}

template <uint32_t BlockSize>
void TreeArrayBase<BlockSize>::TagInteriorLeaves(TreeDataPool<float, BlockSize>* values) {
    if (!fTraversalsBuilt) BuildTraversals();
    TraversalState at;
    for (StartTraversal(&at, false); at.current != kNoNode; NextNode(&at, false))
        (*values)[at.current] = 0;
    // The loop below looks for the end only after a visit, so an empty range must not enter it.
    if (GetTraversal(kInteriorLeaves).current == kNoNode) return;
    for (at = GetTraversal(kInteriorLeaves);; NextNode(&at, false)) {
        if (IsLeaf(at.current)) (*values)[at.current] += 1;
        if (at.current == at.end) return;
    }
}

// A snapshot: Subdivide() and RemoveChildren() don't update these two flags of their node.
template <uint32_t BlockSize>
void TreeArrayBase<BlockSize>::FlagRootsAndLeaves() {
    TraversalState at;
    for (StartTraversal(&at, true); at.current != kNoNode; NextNode(&at, true)) {
        fFlags[at.current].root = IsRoot(at.current);
        fFlags[at.current].leaf = IsLeaf(at.current);
    }
}

// ---- Neighbours

template <uint32_t BlockSize>
TreeNodeId TreeArrayBase<BlockSize>::FaceNeighbour(TreeNodeId node, uint32_t direction) const {
    if (direction >= 2 * kAxes) return kNoNode;
    const uint32_t bit = 1u << (direction / 2);        // of the axis in an octant
    const uint32_t nearHalf = direction % 2 ? 0 : bit; // whose neighbour is a sibling

    // Goes up to the first ancestor with a sibling on that side. Each step notes the mirrored
    // octant, which is the way down on the other side of the face.
    uint8_t path[kMaxTreeLevel];
    uint32_t depth = 0;
    // Example for +x from octant 3 in a parent with octant 0: 3 has no sibling there, so 2 is
    // noted. The parent's sibling is octant 1, and its child 2 is the neighbour.
    while (!IsRoot(node) && (OctantOf(node) & bit) != nearHalf) {
        path[depth++] = static_cast<uint8_t>(OctantOf(node) ^ bit);
        node = ParentOf(node);
    }
    node = IsRoot(node) ? NeighbourOfRootCell(node, direction) : node ^ bit;

    // The octant noted last belongs to the highest level, so the path is read backwards. A leaf on
    // the way ends the descent and is the larger neighbour.
    while (depth > 0 && node != kNoNode && !IsLeaf(node))
        node = ChildOf(node, path[--depth]);
    return node;
}

template <uint32_t BlockSize>
TreeNodeId TreeArrayBase<BlockSize>::NeighbourOfRootCell(TreeNodeId rootCell,
                                                         uint32_t direction) const {
    const RootGridRecord& grid = GetRootGrid();
    const uint32_t axis = direction / 2;
    std::array<int32_t, 3> cell = grid.RootCellCoords(rootCell);
    cell[axis] += direction % 2 ? 1 : -1;
    // One unsigned comparison covers both ends: with 4 cells and a border of 1, -1 gives 0 and is
    // inside; -2 wraps to a huge number and 5 gives 6, both outside.
    if (uint32_t(cell[axis]) + grid.border[axis] >= grid.totalCells[axis]) return kNoNode;
    return grid.RootCellId(cell[0], cell[1], cell[2]);
}

template <uint32_t BlockSize>
bool TreeArrayBase<BlockSize>::IsBalanced() const {
    TraversalState at;
    for (StartTraversal(&at, false); at.current != kNoNode; NextNode(&at, false)) {
        if (!IsLeaf(at.current)) continue;
        for (uint32_t direction = 0; direction < 2 * kAxes; ++direction) {
            const TreeNodeId neighbour = FaceNeighbour(at.current, direction);
            // A larger neighbour is a leaf and passes; between interior leaves that case is found
            // from the larger one. Grandchildren count anywhere in the neighbour, not just at the
            // shared face.
            if (neighbour != kNoNode && !IsShallow(neighbour)) return false;
        }
    }
    return true;
}

// The members are defined here, so another block size needs its own line.
template class TreeArrayBase<4>;
template class TreeArrayBase<8>;

} // namespace GRZ
