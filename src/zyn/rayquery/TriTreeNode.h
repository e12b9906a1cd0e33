#pragma once

#include <cstdint>

#include "zyn/math/BBox.h"

namespace ZYN {

class Triangle;

// A node of the tree over a mesh's triangles: either two children or a list of triangles. It
// answers how many triangles lie on each side of a plane; rays walk the scene's own tree.
struct TriTreeNode {
    BBox mBounds;                         // of the triangles below; empty without any
    uint32_t mnCount = 0;                 // of the triangles below
    const TriTreeNode* mpLower = nullptr; // null in a leaf, like mpUpper
    const TriTreeNode* mpUpper = nullptr;
    const Triangle* const* mpTriangles = nullptr; // the leaf's triangles, null in an inner node

    bool isLeaf() const { return mpUpper == nullptr; }

    void setLeaf(uint32_t count, const Triangle* const* triangles);
    void setChildren(const TriTreeNode* lower, const TriTreeNode* upper);

    // Adds the triangles entirely below upperPlane to *below, those entirely above lowerPlane to
    // *above, and all others to both. A part between the planes that is thinner than minExtent
    // isn't opened, and counts for both as a whole.
    void countSplitPrimitives(int axis, float lowerPlane, float upperPlane, float minExtent,
                              uint32_t* below, uint32_t* above) const;
};

} // namespace ZYN
