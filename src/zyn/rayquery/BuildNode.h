#pragma once

#include <algorithm>
#include <span>

#include "zyn/rayquery/TriangleRef.h"

namespace ZYN {

// A node of the binary tree that a build produces. Its box holds what is inside: of a triangle that
// was cut only the part that belongs here. A large scene has millions of nodes, which live beside
// its triangles and the finished tree: so they are small.
class BuildNode {
public:
    static constexpr uint32_t kMostTriangles = 4; // of a leaf

    BuildNode() : BuildNode(BuildBox(), {}) {} // an empty leaf
    BuildNode(const BuildBox& box, std::span<const TriangleRef> triangles)
        : BuildNode(box, static_cast<uint32_t>(triangles.size())) {
        std::ranges::transform(triangles, mnTriangles, &TriangleRef::getNumber);
    }
    // The children stand next to each other. `isLarge` says that several threads are worth it.
    BuildNode(const BuildBox& box, BuildNode* children, bool isLarge) : BuildNode(box, kFork) {
        mFork = {children, 0, false, isLarge, 0};
    }

    BuildBox getBox() const {
        return {_mm_setr_ps(mLow[0], mLow[1], mLow[2], 0),
                _mm_setr_ps(mHigh[0], mHigh[1], mHigh[2], 0)};
    }
    bool isFork() const { return mnCount == kFork; }
    std::span<const uint32_t> getTriangles() const { return {mnTriangles, mnCount}; } // of a leaf

    // What is below a fork, and what TreePacker decides about it.
    struct Fork {
        BuildNode* mpChildren; // two
        uint32_t mnShares : 28;
        uint32_t mbTogether : 1; // all triangles below make one leaf
        uint32_t mbLarge : 1;
        uint32_t mnLines; // what it takes in memory
    };
    Fork& getFork() { return mFork; }
    const Fork& getFork() const { return mFork; }

    float mfCost; // what rays pay for all of it; see TreePacker

private:
    static constexpr uint32_t kFork = UINT32_MAX;

    BuildNode(const BuildBox& box, uint32_t count) : mnCount(count) {
        const float4 low = box.mLow, high = box.mHigh;
        for (int i = 0; i < 3; ++i) {
            mLow[i] = low[i];
            mHigh[i] = high[i];
        }
    }

    uint32_t mnCount; // of a leaf's triangles
    float mLow[3], mHigh[3];
    union {
        uint32_t mnTriangles[kMostTriangles]; // their TriangleNumbers
        Fork mFork;
    };
};
static_assert(sizeof(BuildNode) == 48);

} // namespace ZYN
