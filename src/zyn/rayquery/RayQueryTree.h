#pragma once

#include <cstdint>
#include <span>

#include "zyn/core/memory/Memory.h"
#include "zyn/core/objects/Ref.h"
#include "zyn/geometry/TriangleBlock.h"
#include "zyn/math/BBox.h"

namespace ZYN {

class BuildNode;
class TriangleNumbers;

// Refers to a node of a tree, or to a run of triangle blocks: a leaf. Places count cache lines from
// the tree's start, so that eight references fit into half a line, and sort together with a
// distance.
class RayQueryRef {
public:
    static constexpr uint32_t kMaxBlocks = 7;
    static constexpr uint32_t kMaxPlace = (1u << 28) - 1;

    RayQueryRef() = default; // undefined, as the walks' stacks need it; RayQueryRef{} is empty
    static RayQueryRef toNode(uint32_t place) { return RayQueryRef(place << 4 | kNodeMark); }
    static RayQueryRef toLeaf(uint32_t place, uint32_t blocks) {
        return RayQueryRef(place << 4 | blocks);
    }
    static RayQueryRef fromWord(uint32_t word) { return RayQueryRef(word); }

    bool isNode() const { return mnWord & kNodeMark; }
    // In bytes from the tree's start.
    size_t getOffset() const { return size_t(mnWord & ~15u) * 4; }
    uint32_t getBlockCount() const { return mnWord & kMaxBlocks; } // of a leaf
    uint32_t getWord() const { return mnWord; }

private:
    static constexpr uint32_t kNodeMark = 8;

    explicit RayQueryRef(uint32_t word) : mnWord(word) {}

    uint32_t mnWord;
};

// Up to eight boxes side by side, so that a ray is tested against all of them at once.
struct alignas(64) RayQueryNode {
    static constexpr int kSize = 8;

    float mBounds[3][2][kSize]; // for x, y and z: the lower and the upper ends
    RayQueryRef mChildren[kSize];

    // A place without a child has an empty leaf, and its box where hardly any ray gets to.
    void setChild(int place, const BBox& box, RayQueryRef child);
    void clearChild(int place);
};
static_assert(sizeof(RayQueryNode) == 256);

// The tree over all triangles of a scene, as rays walk it (see TreeWalk.h). It is filled while the
// scene is prepared, and read by all render threads.
class RayQueryTree : public LibraryAllocated {
public:
    // No path of the binary tree may be longer: the walks' stacks rely on it.
    static constexpr int kMaxBuildDepth = 72;
    static constexpr int kLineSize = 64;

    RayQueryTree() = default;
    ~RayQueryTree() { clear(); }
    RayQueryTree(const RayQueryTree&) = delete;
    RayQueryTree& operator=(const RayQueryTree&) = delete;

    // Takes over the result of a build. False, with nothing in the tree, when there is no memory.
    bool assign(BuildNode* root, const TriangleNumbers& triangles);
    void clear();

    // Puts a second, smaller build beside that, in place of the last one. False, with nothing
    // changed, when there is no room for it.
    bool assignBeside(BuildNode* root, const TriangleNumbers& triangles);
    void clearBeside();

    // No ray meets these triangles any more. They are in the box, and in the first build.
    void forget(std::span<const Triangle> triangles, const BBox& box);

    const BBox& getBounds() const { return mBBox; }
    RayQueryRef getRoot() const { return mRoot; } // an empty leaf when there are no triangles

    // What lies at a reference's place.
    const RayQueryNode* getNode(RayQueryRef node) const {
        return reinterpret_cast<const RayQueryNode*>(getAddress(node));
    }
    const TriangleBlock* getBlocks(RayQueryRef leaf) const {
        return reinterpret_cast<const TriangleBlock*>(getAddress(leaf));
    }
    // Fetches it ahead of the visit: most of a random ray's time is waiting for memory.
    void prefetch(RayQueryRef ref) const {
        for (size_t line = 0; line < sizeof(RayQueryNode); line += kLineSize)
            _mm_prefetch(getAddress(ref) + line, _MM_HINT_T0);
    }

    // What the tree was built for; null when there is no tree. Holding it keeps another root from
    // getting the same address.
    Ref<RefCountedObject> mpRoot;

private:
    const char* getAddress(RayQueryRef ref) const { return mpMemory + ref.getOffset(); }
    void setBounds(const BBox& content);
    void forgetBelow(RayQueryRef ref, std::span<const Triangle> triangles, const BBox& box);

    BBox mBBox;
    RayQueryRef mRoot{};
    char* mpMemory = nullptr; // nodes and triangles, each node in front of what is below it

    // What the first build made, and where the second one is.
    RayQueryRef mFirstRoot{};
    BBox mFirstBounds;
    uint32_t mnFirstLines = 0;
    uint32_t mnSpareLines = 0;
};

} // namespace ZYN
