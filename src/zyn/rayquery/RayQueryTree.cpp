/*
 * Keeps up to two packed builds in one block of memory. assign() puts the first at the front and
 * leaves spare lines behind it; assignBeside() fills these with a node over both builds and then
 * the second build, while the first stays where it is. References are offsets from the start of
 * the block, so both builds can share one root. assign() has to succeed before a second build can
 * be added.
 */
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

bool RayQueryTree::assign(BuildNode* root, const TriangleNumbers& triangles) {
    constexpr size_t kShareOfSecond = 16, kFewLines = 4096; // memory that isn't used costs little
    clear();
    const TreePacker packer(root, triangles);
    // A build of 160000 lines gets 10000 + 4096 = 14096 spare ones.
    const size_t spare = packer.getLines() / kShareOfSecond + kFewLines;
    // The spare lines count too, since references will point into them and a place has only 28
    // bits.
    if (packer.getLines() + spare > RayQueryRef::kMaxPlace) return false;
    mpMemory = static_cast<char*>(AlignedAlloc((packer.getLines() + spare) * kLineSize, kLineSize));
    if (!mpMemory) return false;
    mnFirstLines = static_cast<uint32_t>(packer.getLines());
    mnSpareLines = static_cast<uint32_t>(spare);
    mRoot = mFirstRoot = packer.pack(mpMemory, 0);
    mFirstBounds = root->getBox().toBBox();
    setBounds(mFirstBounds);
    return true;
}

// The second build's lines stay as they are, out of reach from the root, until the next one
// overwrites them.
void RayQueryTree::clearBeside() {
    mRoot = mFirstRoot;
    setBounds(mFirstBounds);
}

bool RayQueryTree::assignBeside(BuildNode* root, const TriangleNumbers& triangles) {
    if (!mpMemory) return false;
    constexpr uint32_t kNodeLines = sizeof(RayQueryNode) / kLineSize;
    const TreePacker packer(root, triangles);
    // Checked before anything is written, so a refusal leaves the current root in use. Planning
    // has changed only the build's own nodes.
    if (packer.getLines() + kNodeLines > mnSpareLines) return false;

    auto* both = new (mpMemory + size_t(mnFirstLines) * kLineSize) RayQueryNode;
    for (int i = 0; i < RayQueryNode::kSize; ++i)
        both->clearChild(i);
    // Starting from mFirstRoot, not mRoot, replaces an earlier second build instead of nesting it.
    both->setChild(0, mFirstBounds, mFirstRoot);
    both->setChild(1, root->getBox().toBBox(), packer.pack(mpMemory, mnFirstLines + kNodeLines));
    mRoot = RayQueryRef::toNode(mnFirstLines);
    BBox bounds = mFirstBounds;
    bounds.extend(root->getBox().toBBox());
    setBounds(bounds);
    return true;
}

// A little wider than the content, so that rays enter it before they meet anything.
void RayQueryTree::setBounds(const BBox& content) {
    mBBox = content;
    for (int i = 0; i < 3; ++i) {
        const float extent = mBBox.mvMax[i] - mBBox.mvMin[i];
        // An extent of 10 grows by 0.01 at either end; a flat side, where a share would be 0,
        // still gets some thickness.
        const float margin = extent > 0 ? 0.001f * extent : 1e-5f;
        mBBox.mvMin[i] -= margin;
        mBBox.mvMax[i] += margin;
    }
}

void RayQueryTree::forget(std::span<const Triangle> triangles, const BBox& box) {
    if (mpMemory && !triangles.empty()) forgetBelow(mFirstRoot, triangles, box);
}

void RayQueryTree::forgetBelow(RayQueryRef ref, std::span<const Triangle> triangles,
                               const BBox& box) {
    char* const place = mpMemory + ref.getOffset();
    if (ref.isNode()) {
        const auto& node = *reinterpret_cast<const RayQueryNode*>(place);
        for (int i = 0; i < RayQueryNode::kSize; ++i) {
            bool meets = true;
            // Boxes that merely touch count as meeting, or flat ones would be missed. Unused
            // places lie at infinity and fail against a finite box.
            for (int axis = 0; axis < 3; ++axis)
                meets &= node.mBounds[axis][0][i] <= box.mvMax[axis] &&
                         node.mBounds[axis][1][i] >= box.mvMin[axis];
            if (meets) forgetBelow(node.mChildren[i], triangles, box);
        }
        return;
    }
    auto* const blocks = reinterpret_cast<TriangleBlock*>(place);
    for (uint32_t i = 0; i < ref.getBlockCount() * TriangleBlock::kSize; ++i) {
        TriangleBlock& block = blocks[i / TriangleBlock::kSize];
        const Triangle* const triangle = block.getTriangle(i % TriangleBlock::kSize);
        // Triangles are recognised by their address, so the span has to be the memory that the
        // build referred to, not a copy.
        if (triangle >= triangles.data() && triangle < triangles.data() + triangles.size())
            block.clear(i % TriangleBlock::kSize);
    }
}

void RayQueryTree::clear() {
    if (mpMemory) AlignedFree(mpMemory);
    mpMemory = nullptr;
    mRoot = mFirstRoot = {};
    mBBox = {};
    mnFirstLines = mnSpareLines = 0;
}

} // namespace ZYN
