// Builds the tree over a mesh's triangles in linear time, without sorting. Each triangle goes to
// the cell of a regular grid that contains its centre, and the grid is then repeatedly halved along
// its longest side. Each occupied cell becomes a leaf.
#pragma once

#include "zyn/core/memory/Array1D.h"
#include "zyn/rayquery/TriTreeNode.h"

namespace ZYN {

// Owns the tree that it built.
class GridTreeBuilder {
public:
    // The root over `count` consecutive triangles, which must stay in place. Replaces the previous
    // tree. Null without triangles or memory.
    const TriTreeNode* build(int32_t count, const Triangle* triangles);

    void clear();

private:
    Array1D<const Triangle*> mTrianglesByCell; // the leaves point into it
    Array1D<TriTreeNode> mNodes;
};

// The number of cells along each axis, powers of two: about one cell per triangle, in the
// proportions of the extent of the triangles' centres. No component of the extent is 0.
void computeGridDimensions(const float4& extent, uint32_t count, uint32_t dimensions[3]);

} // namespace ZYN
