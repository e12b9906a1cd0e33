// Builds the tree over one mesh's triangles in linear time, without sorting: each triangle goes to
// the cell of a regular grid that holds its centre, and the grid is then halved again and again
// along its longest side. Each occupied cell becomes a leaf.
#pragma once

#include "zyn/core/Array1D.h"
#include "zyn/rayquery/TriTreeNode.h"

namespace ZYN {

// Owns the tree that it has built. A mesh keeps its builder for as long as it lives.
class GridTreeBuilder {
public:
    // The root over `count` triangles in a row, which must stay where they are. An earlier tree is
    // gone. Null when there is nothing to build from or no memory.
    const TriTreeNode* build(int32_t count, const Triangle* triangles);

    void clear();

private:
    Array1D<const Triangle*> mTrianglesByCell; // the leaves point into it
    Array1D<TriTreeNode> mNodes;
};

// How many cells the grid has along each axis, powers of two: about one for each triangle, shaped
// like the extent of the triangles' centres. No component of the extent is 0.
void computeGridDimensions(const float4& extent, uint32_t count, uint32_t dimensions[3]);

} // namespace ZYN
