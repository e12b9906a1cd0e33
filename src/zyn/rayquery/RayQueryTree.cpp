#include "zyn/rayquery/RayQueryTree.h"

#include <limits>

#include "zyn/rayquery/TreePacker.h"

namespace ZYN {
void RayQueryNode::setChild(int place, const BBox& box, RayQueryRef child) {
    for (int axis = 0; axis < 3; ++axis) {
        mBounds[axis][0][place] = box.mvMin[axis];
        mBounds[axis][1][place] = box.mvMax[axis];
    }
    mChildren[place] = child;
}

void RayQueryNode::clearChild(int place) {
    const float nowhere = std::numeric_limits<float>::infinity();
    for (auto& ends : mBounds)
        ends[0][place] = ends[1][place] = nowhere;
    mChildren[place] = {}; // an empty leaf: an endless ray gets there after all
}

bool RayQueryTree::assign(BuildNode* root) {
    clear();
    const TreePacker packer(root);
    if (packer.getLines() > RayQueryRef::kMaxPlace) return false;
    mpMemory = static_cast<char*>(AlignedAlloc((packer.getLines() + 1) * kLineSize, kLineSize));
    if (!mpMemory) return false;
    mRoot = packer.pack(mpMemory);

    // A little wider than the content, so that rays enter it before they meet anything.
    mBBox = root->mBounds;
    for (int i = 0; i < 3; ++i) {
        const float extent = mBBox.mvMax[i] - mBBox.mvMin[i];
        const float margin = extent > 0 ? 0.001f * extent : 1e-5f;
        mBBox.mvMin[i] -= margin;
        mBBox.mvMax[i] += margin;
    }
    return true;
}

void RayQueryTree::clear() {
    if (mpMemory) AlignedFree(mpMemory);
    mpMemory = nullptr;
    mRoot = {};
    mBBox = {};
}

} // namespace ZYN
