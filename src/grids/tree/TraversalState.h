#pragma once

#include "grids/tree/TreeTypes.h"

namespace GRZ {

// Nodes that a walk over a tree may be after. The interior has no border ring.
enum TraversalRange { kInteriorLeaves, kAllLeaves, kInteriorNodes, kAllNodes, kTraversalRanges };

// A place in a walk over root cells and their trees: x fastest, then y, then z; in each tree a node
// before its children, child 0 first. A walk can stop here and go on later.
struct TraversalState {
    std::array<int32_t, 3> rootCell;
    TreeNodeId current = kNoNode; // kNoNode behind the last root cell
    TreeNodeId end = kNoNode;     // the last node of the range; kNoNode when the range is empty

    // Nodes that wait for their turn, the next one on top. Each level leaves seven behind.
    uint32_t depth = 0;
    TreeNodeId stack[7 * kMaxTreeLevel + 1];
};

} // namespace GRZ
