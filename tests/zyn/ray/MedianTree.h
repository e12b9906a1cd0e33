// A tree over loose triangles, split in halves: good enough to walk.
#pragma once

#include <algorithm>
#include <deque>
#include <vector>

#include "zyn/ray/FaceFlag.h"
#include "zyn/rayquery/BuildNode.h"
#include "zyn/rayquery/RayQueryTree.h"
#include "zyn/rayquery/TriangleNumbers.h"

// Owns corners, triangles and nodes, which refer to each other by pointer, so the vectors keep
// their size after construction. Callers may move vertices or edit triangles in place and then
// call Build again.
class MedianTree {
public:
    // Three corners for each triangle.
    explicit MedianTree(std::vector<float4> corners)
        : fCorners(std::move(corners)), fTriangles(fCorners.size() / 3) {
        fNumbers.add(fTriangles);
        for (size_t i = 0; i < fTriangles.size(); ++i) {
            ZYN::Triangle& triangle = fTriangles[i];
            triangle.mFlags = ZYN::kDefaultFaceFlags;
            triangle.mIndex = static_cast<uint32_t>(i);
            for (int k = 0; k < 3; ++k)
                triangle.mpVertices[k] = &fCorners[3 * i + k];
            fOrder.emplace_back(triangle, static_cast<uint32_t>(i));
        }
    }

    // Valid while this object lives; call again after changing the triangles.
    const ZYN::RayQueryTree& Build() {
        // The order left by an earlier build is kept; any order will do, as Split sorts its range
        // anew.
        fNodes.clear();
        ZYN::BuildNode root;
        Split(&root, 0, fOrder.size());
        fTree.assign(&root, fNumbers);
        return fTree;
    }

    std::vector<ZYN::Triangle>& Triangles() { return fTriangles; }

private:
    void Split(ZYN::BuildNode* node, size_t first, size_t end) {
        ZYN::BuildBox box;
        for (size_t i = first; i < end; ++i) // their vertices may have moved
            box.extend(ZYN::TriangleRef(fNumbers[fOrder[i].getNumber()], 0).getBox());
        if (end - first <= ZYN::BuildNode::kMostTriangles) {
            *node = ZYN::BuildNode(box, std::span(fOrder).subspan(first, end - first));
            return;
        }
        const float4 e = box.toBBox().extent();
        // The longest axis wins. The comparisons are strict, so a cube is split along z.
        const int axis = e.x > e.y && e.x > e.z ? 0 : e.y > e.z ? 1 : 2;
        // Halving by count, not by position, ends the recursion even when all centres coincide.
        const size_t middle = (first + end) / 2;
        // This only parts the range around the middle, which is all a split needs and cheaper than
        // sorting.
        std::nth_element(fOrder.begin() + first, fOrder.begin() + middle, fOrder.begin() + end,
                         [axis, this](const ZYN::TriangleRef& a, const ZYN::TriangleRef& b) {
                             return fNumbers[a.getNumber()].getCentre()[axis] <
                                    fNumbers[b.getNumber()].getCentre()[axis];
                         });
        fNodes.push_back({});
        // The recursion below appends more pairs while this reference is in use. A deque leaves
        // its elements in place when it grows at the end; a vector could move them.
        auto& children = fNodes.back();
        *node = ZYN::BuildNode(box, children, false);
        Split(&children[0], first, middle);
        Split(&children[1], middle, end);
    }

    // The conversion lets a pair be indexed like a plain array of two nodes.
    struct Pair {
        ZYN::BuildNode nodes[2];
        operator ZYN::BuildNode*() { return nodes; }
    };

    std::vector<float4> fCorners;
    std::vector<ZYN::Triangle> fTriangles;
    ZYN::TriangleNumbers fNumbers;
    std::vector<ZYN::TriangleRef> fOrder;
    std::deque<Pair> fNodes;
    ZYN::RayQueryTree fTree;
};
