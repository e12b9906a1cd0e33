// Finds the best split for a node of the scene's tree: the one with the smallest sum, over both
// sides, of surface area times triangles that a ray tests there.
//
// There are three kinds. Each is given the node's triangles, finds the best split, and tells on
// which side of that a triangle lies.
#pragma once

#include <cstdint>
#include <limits>

#include "zyn/rayquery/TriangleNumbers.h"
#include "zyn/rayquery/TriangleRef.h"

namespace ZYN {

enum SIDE { SIDE_LEFT, SIDE_RIGHT, SIDE_BOTH };

struct TreeSplit {
    float mfCost = std::numeric_limits<float>::infinity();
    int mnAxis = 0;
    int mnFirstRight = 0; // of the candidates along the axis
    BuildBox mLeft, mRight;
    uint32_t mnLeft = 0, mnRight = 0; // triangles

    bool isFound() const { return mnLeft > 0; }
    float overlap() const; // the surface of what both sides hold
};

// Cells of the same size along each axis of a box, and what lies in each. Those of a large node are
// filled by several threads and added up.
class SplitBins {
public:
    static constexpr int kBins = 16;

    explicit SplitBins(const BuildBox& range);
    void add(const SplitBins& other);
    const TreeSplit& findSplit();

protected:
    __m128i binsOf(__m128 point) const;
    float getStart(int axis, int bin) const { return mOrigin[axis] + mSize[axis] * bin; }

    float4 mOrigin, mSize, mPerSize;
    BuildBox mBoxes[3][kBins];
    uint32_t mnFirst[3][kBins] = {}; // triangles that begin in the cell
    uint32_t mnLast[3][kBins] = {};  // and that end there
    TreeSplit mSplit;
};

// Sends each triangle to the side of its centre.
class CentreSearch : public SplitBins {
public:
    using SplitBins::SplitBins;
    void collect(const TriangleRef* begin, const TriangleRef* end);
    SIDE sideOf(const TriangleRef& triangle, uint32_t) const {
        const int axis = mSplit.mnAxis;
        const float cell = (triangle.getCentre(axis) - mOrigin[axis]) * mPerSize[axis];
        return cell < mSplit.mnFirstRight ? SIDE_LEFT : SIDE_RIGHT;
    }
};

// Divides by a plane, and cuts triangles that reach across it.
class SpaceSearch : public SplitBins {
public:
    SpaceSearch(const BuildBox& range, const TriangleNumbers& triangles)
        : SplitBins(range), mpTriangles(&triangles) {}
    void collect(const TriangleRef* begin, const TriangleRef* end);
    SIDE sideOf(const TriangleRef& triangle, uint32_t place) const;
    void cut(TriangleRef* lower, TriangleRef* upper) const;

private:
    const TriangleNumbers* mpTriangles;
};

// The same as CentreSearch for a few triangles, every order of which is tried.
class OrderSearch {
public:
    static constexpr uint32_t kMost = 32;

    OrderSearch(const TriangleRef* triangles, uint32_t count);
    const TreeSplit& findSplit() const { return mSplit; }
    SIDE sideOf(const TriangleRef&, uint32_t place) const {
        return mRanks[mSplit.mnAxis][place] < mSplit.mnFirstRight ? SIDE_LEFT : SIDE_RIGHT;
    }

private:
    void sort(int axis, const TriangleRef* triangles, uint32_t count);

    uint8_t mRanks[3][kMost];
    TreeSplit mSplit;
};

} // namespace ZYN
