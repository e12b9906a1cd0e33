#pragma once

#include <cstdint>

#include "zyn/core/Memory.h"
#include "zyn/core/Ref.h"
#include "zyn/geometry/TriangleBlock.h"
#include "zyn/math/BBox.h"

namespace ZYN {

// Refers to a node, or to a run of triangles: a leaf. Both lie at multiples of 64, which leaves six
// bits of the address to spare. A mark of its own tells leaves, whatever the address is.
class RayQueryRef {
public:
    static constexpr int kMaxTriangles = 31;

    RayQueryRef() = default; // undefined, as the walks' stacks need it; RayQueryRef{} is null
    explicit RayQueryRef(const struct RayQueryNode* node)
        : mnWord(reinterpret_cast<uintptr_t>(node)) {}
    RayQueryRef(const TriangleBlock* triangles, int count)
        : mnWord(reinterpret_cast<uintptr_t>(triangles) | count << 1 | kLeafMark) {}

    bool isNull() const { return mnWord == 0; }
    bool isLeaf() const { return mnWord & kLeafMark; }
    const RayQueryNode& node() const { return *reinterpret_cast<const RayQueryNode*>(mnWord); }

    const TriangleBlock* begin() const {
        return reinterpret_cast<const TriangleBlock*>(mnWord & ~uint64_t(63));
    }
    const TriangleBlock* end() const { return begin() + (mnWord >> 1 & kMaxTriangles); }

    // Fetches what lies there ahead of the visit: most of a random ray's time is waiting for
    // memory.
    void prefetch() const {
        const char* address = reinterpret_cast<const char*>(mnWord & ~uint64_t(63));
        _mm_prefetch(address, _MM_HINT_T0);
        _mm_prefetch(address + 64, _MM_HINT_T0);
    }

private:
    static constexpr uint64_t kLeafMark = 1;

    uint64_t mnWord;
};

// Up to four boxes side by side, so that a ray is tested against all of them at once.
struct alignas(64) RayQueryNode {
    float4 mBounds[3][2]; // for x, y and z: the lower and the upper ends
    RayQueryRef mChildren[4];

    // A place without a child has an empty leaf, and its box where hardly any ray gets to.
    void setChild(int place, const BBox& box, RayQueryRef child);
    void clearChild(int place);
};
static_assert(sizeof(RayQueryNode) == 128);

// A node of the binary tree that a build comes up with. `mBounds` holds what is inside: of a
// triangle that was cut only the part that belongs here.
struct BuildNode {
    BBox mBounds;
    const BuildNode* mpChildren = nullptr; // two, next to each other; null for a leaf
    const Triangle* const* mpTriangles = nullptr;
    uint32_t mnCount = 0;
};

// The tree over all triangles of a scene, as rays walk it (see TreeWalk.h). It is filled while the
// scene is prepared, and read by all render threads.
class RayQueryTree : public LibraryAllocated {
public:
    // No path of the binary tree may be longer: the walks' stacks rely on it.
    static constexpr int kMaxBuildDepth = 60;

    RayQueryTree() = default;
    ~RayQueryTree() { clear(); }
    RayQueryTree(const RayQueryTree&) = delete;
    RayQueryTree& operator=(const RayQueryTree&) = delete;

    // Takes over the result of a build. False, with nothing in the tree, when there is no memory.
    bool assign(const BuildNode& root);
    void clear();

    const BBox& getBounds() const { return mBBox; }
    RayQueryRef getRoot() const { return mRoot; } // null when there are no triangles

    // The instance that the tree was built for; null when there is no tree. Holding it keeps
    // another instance from getting the same address.
    Ref<RefCountedObject> mpRootInstance;

private:
    BBox mBBox;
    RayQueryRef mRoot{};
    RayQueryNode* mpNodes = nullptr;
    TriangleBlock* mpTriangles = nullptr;
};

} // namespace ZYN
