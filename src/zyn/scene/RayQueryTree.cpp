#include "zyn/scene/RayQueryTree.h"

#include <algorithm>
#include <limits>

namespace ZYN {
namespace {

float surface(const BBox& box) {
    const float4 e = box.extent();
    return e.x * e.y + e.y * e.z + e.z * e.x;
}

// Turns the binary tree into nodes of four. Without memory to write to it only counts.
struct Packer {
    RayQueryNode* mpNodes = nullptr;
    TriangleBlock* mpTriangles = nullptr;
    size_t mnNodes = 0;
    size_t mnTriangles = 0;

    // Opens the largest of up to four boxes until there are four, or only leaves.
    static int gather(const BuildNode& parent, const BuildNode* children[4]) {
        children[0] = parent.mpChildren;
        children[1] = parent.mpChildren + 1;
        int count = 2;
        while (count < 4) {
            int largest = -1;
            for (int i = 0; i < count; ++i) {
                if (!children[i]->mpChildren) continue;
                if (largest < 0 ||
                    surface(children[i]->mBounds) > surface(children[largest]->mBounds))
                    largest = i;
            }
            if (largest < 0) break;
            const BuildNode* opened = children[largest]->mpChildren;
            children[largest] = opened;
            children[count++] = opened + 1;
        }
        return count;
    }

    RayQueryRef pack(const BuildNode& from) {
        if (!from.mpChildren) return packLeaf(from.mBounds, from.mpTriangles, from.mnCount);

        const BuildNode* children[4];
        const int count = gather(from, children);
        RayQueryNode* node = addNode();
        for (int i = 0; i < count; ++i)
            setChild(node, i, children[i]->mBounds, pack(*children[i]));
        return RayQueryRef(node);
    }

    // More triangles than a reference can count are spread over nodes whose boxes are all the same.
    RayQueryRef packLeaf(const BBox& box, const Triangle* const* triangles, uint32_t count) {
        if (count == 0) return {};
        if (count > RayQueryRef::kMaxTriangles) {
            RayQueryNode* node = addNode();
            for (uint32_t i = 0; i < 4; ++i) {
                const uint32_t first = uint64_t(count) * i / 4, end = uint64_t(count) * (i + 1) / 4;
                setChild(node, i, box, packLeaf(box, triangles + first, end - first));
            }
            return RayQueryRef(node);
        }

        const size_t place = mnTriangles;
        mnTriangles += count;
        if (!mpTriangles) return {};
        TriangleBlock* first = mpTriangles + place;
        for (uint32_t i = 0; i < count; ++i)
            first[i] = TriangleBlock(*triangles[i]);
        return RayQueryRef(first, count);
    }

    RayQueryNode* addNode() {
        const size_t place = mnNodes++;
        if (!mpNodes) return nullptr;
        RayQueryNode* node = mpNodes + place;
        for (int i = 0; i < 4; ++i)
            node->clearChild(i);
        return node;
    }

    void setChild(RayQueryNode* node, int place, const BBox& box, RayQueryRef child) {
        if (node && !child.isNull()) node->setChild(place, box, child);
    }
};

} // namespace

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
    mChildren[place] = RayQueryRef(nullptr, 0); // an endless ray gets there after all
}

bool RayQueryTree::assign(const BuildNode& root) {
    clear();
    Packer counted;
    counted.pack(root);

    Packer packer;
    packer.mpNodes = static_cast<RayQueryNode*>(
        AlignedAlloc((counted.mnNodes + 1) * sizeof(RayQueryNode), alignof(RayQueryNode)));
    packer.mpTriangles = static_cast<TriangleBlock*>(
        AlignedAlloc((counted.mnTriangles + 1) * sizeof(TriangleBlock), alignof(TriangleBlock)));
    mpNodes = packer.mpNodes;
    mpTriangles = packer.mpTriangles;
    if (!mpNodes || !mpTriangles) {
        clear();
        return false;
    }
    mRoot = packer.pack(root);

    // A little wider than the content, so that rays enter it before they meet anything.
    mBBox = root.mBounds;
    for (int i = 0; i < 3; ++i) {
        const float extent = mBBox.mvMax[i] - mBBox.mvMin[i];
        const float margin = extent > 0 ? 0.001f * extent : 1e-5f;
        mBBox.mvMin[i] -= margin;
        mBBox.mvMax[i] += margin;
    }
    return true;
}

void RayQueryTree::clear() {
    if (mpNodes) AlignedFree(mpNodes);
    if (mpTriangles) AlignedFree(mpTriangles);
    mpNodes = nullptr;
    mpTriangles = nullptr;
    mRoot = {};
    mBBox = {};
}

} // namespace ZYN
