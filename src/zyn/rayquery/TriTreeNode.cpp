/*
 * Fills tree nodes from the leaves up and counts the triangles that a split sends to each side. A
 * parent reads its children's counts and boxes once, so they must be complete first.
 */
#include "zyn/rayquery/TriTreeNode.h"

#include "zyn/geometry/Triangle.h"

namespace ZYN {

void TriTreeNode::setLeaf(uint32_t count, const Triangle* const* triangles) {
    *this = {};
    mnCount = count;
    // Not copied: counting reads the array again, so it must outlive the node.
    mpTriangles = triangles;
    for (uint32_t i = 0; i < count; ++i)
        mBounds.extend(triangles[i]->getBounds());
}

void TriTreeNode::setChildren(const TriTreeNode* lower, const TriTreeNode* upper) {
    *this = {};
    mnCount = lower->mnCount + upper->mnCount;
    mpLower = lower;
    mpUpper = upper;
    mBounds.extend(lower->mBounds);
    mBounds.extend(upper->mBounds);
}

// Adds to the counters without clearing them. With planes 4 and 6, a triangle from 3 to 5 goes
// below, 5 to 8 above, 3 to 7 to both.
void TriTreeNode::countSplitPrimitives(int axis, float lowerPlane, float upperPlane,
                                       float minExtent, uint32_t* below, uint32_t* above) const {
    if (mBounds.mvMax[axis] <= upperPlane) {
        *below += mnCount;
    } else if (mBounds.mvMin[axis] >= lowerPlane) {
        *above += mnCount;
    } else if (!isLeaf() && mBounds.extent()[axis] < minExtent) {
        *below += mnCount;
        *above += mnCount;
    } else if (!isLeaf()) {
        // Nodes narrower than minExtent count whole on both sides instead, which may be too many
        // but ends the descent.
        mpLower->countSplitPrimitives(axis, lowerPlane, upperPlane, minExtent, below, above);
        mpUpper->countSplitPrimitives(axis, lowerPlane, upperPlane, minExtent, below, above);
    } else {
        for (uint32_t i = 0; i < mnCount; ++i) {
            const BBox box = mpTriangles[i]->getBounds();
            const bool staysBelow = box.mvMax[axis] <= upperPlane;
            const bool staysAbove = !staysBelow && box.mvMin[axis] >= lowerPlane;
            *below += !staysAbove;
            *above += !staysBelow;
        }
    }
}

} // namespace ZYN
