#include "zyn/rayquery/RayQueryTree.h"

#include <algorithm>
#include <limits>
#include <memory>

namespace ZYN {
namespace {

// Turns the binary tree into nodes of eight. Without memory to write to it only counts.
struct Packer {
    char* mpMemory = nullptr;
    size_t mnLines = 0;

    // Room for so many objects in a row. Their place goes to *place; null without memory.
    template <class T>
    T* add(uint32_t count, uint32_t* place) {
        *place = static_cast<uint32_t>(mnLines);
        mnLines += count * sizeof(T) / RayQueryTree::kLineSize;
        if (!mpMemory) return nullptr;
        T* objects = reinterpret_cast<T*>(mpMemory + size_t(*place) * RayQueryTree::kLineSize);
        std::uninitialized_default_construct_n(objects, count);
        return objects;
    }

    // Opens the largest box until there are eight, or only leaves.
    static int gather(const BuildNode& parent, const BuildNode* children[RayQueryNode::kSize]) {
        children[0] = parent.mpChildren;
        children[1] = parent.mpChildren + 1;
        int count = 2;
        while (count < RayQueryNode::kSize) {
            int largest = -1;
            for (int i = 0; i < count; ++i) {
                if (!children[i]->mpChildren) continue;
                if (largest < 0 ||
                    children[i]->mBounds.halfSurface() > children[largest]->mBounds.halfSurface())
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

        const BuildNode* children[RayQueryNode::kSize];
        const int count = gather(from, children);
        uint32_t place;
        RayQueryNode* node = addNode(&place);
        for (int i = 0; i < count; ++i)
            setChild(node, i, children[i]->mBounds, pack(*children[i]));
        return RayQueryRef::toNode(place);
    }

    // More triangles than a reference can count are spread over nodes whose boxes are all the same.
    RayQueryRef packLeaf(const BBox& box, const Triangle* const* triangles, uint32_t count) {
        constexpr uint32_t kMost = RayQueryRef::kMaxBlocks * TriangleBlock::kSize;
        uint32_t place;
        if (count > kMost) {
            RayQueryNode* node = addNode(&place);
            for (uint32_t i = 0; i < RayQueryNode::kSize; ++i) {
                const uint32_t first = uint64_t(count) * i / RayQueryNode::kSize;
                const uint32_t end = uint64_t(count) * (i + 1) / RayQueryNode::kSize;
                setChild(node, i, box, packLeaf(box, triangles + first, end - first));
            }
            return RayQueryRef::toNode(place);
        }

        const uint32_t blocks = (count + TriangleBlock::kSize - 1) / TriangleBlock::kSize;
        TriangleBlock* first = add<TriangleBlock>(blocks, &place);
        for (uint32_t i = 0; first && i < count; ++i)
            first[i / TriangleBlock::kSize].set(i % TriangleBlock::kSize, *triangles[i]);
        return RayQueryRef::toLeaf(place, blocks);
    }

    RayQueryNode* addNode(uint32_t* place) {
        RayQueryNode* node = add<RayQueryNode>(1, place);
        for (int i = 0; node && i < RayQueryNode::kSize; ++i)
            node->clearChild(i);
        return node;
    }

    static void setChild(RayQueryNode* node, int place, const BBox& box, RayQueryRef child) {
        if (node) node->setChild(place, box, child);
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
    mChildren[place] = {}; // an empty leaf: an endless ray gets there after all
}

bool RayQueryTree::assign(const BuildNode& root) {
    clear();
    Packer counted;
    counted.pack(root);
    if (counted.mnLines > RayQueryRef::kMaxPlace) return false;

    Packer packer;
    mpMemory = packer.mpMemory =
        static_cast<char*>(AlignedAlloc((counted.mnLines + 1) * kLineSize, kLineSize));
    if (!mpMemory) return false;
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
    if (mpMemory) AlignedFree(mpMemory);
    mpMemory = nullptr;
    mRoot = {};
    mBBox = {};
}

} // namespace ZYN
