#pragma once

#include "grids/tree/TreeTypes.h"

namespace GRZ {

// The nodes that a traversal visits. The interior excludes the border ring.
enum TraversalRange { kInteriorLeaves, kAllLeaves, kInteriorNodes, kAllNodes, kTraversalRanges };

// A position in a traversal of root cells and their trees: x fastest, then y, then z; in each tree
// parents before their children, child 0 first. A traversal can be interrupted and resumed.
struct TraversalState {
    std::array<int32_t, 3> rootCell;
    TreeNodeId current = kNoNode; // kNoNode behind the last root cell
    TreeNodeId end = kNoNode;     // the last node of the range; kNoNode when the range is empty

    // Nodes still to visit, the next one on top. Each level leaves seven behind.
    uint32_t depth = 0;
    TreeNodeId stack[7 * kMaxTreeLevel + 1];
};

} // namespace GRZ
