// Divides the space between large flat faces, so that see-through things are drawn in the right
// order beside them: what lies behind a face, seen from the eye, is drawn before it and what lies
// in front of it after it. The distance of a large face's centre can't tell that.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "gl/passes/transparency/QelPaneGeometry.h"

class QelPaneTree {
public:
    using Face = QelSeeThroughFace;

    QelPaneTree() = default; // all in one cell
    QelPaneTree(std::span<const Face> faces, std::vector<uint32_t> panes);

    uint32_t CellOf(const Face& face) const;
    // By cell: how many are drawn before it. The eye is a point, or the direction to it with w 0.
    std::vector<uint32_t> FarthestFirst(const float4& eye) const;

private:
    // Each node has the cell of its own number: a leaf's is what is left there, that of a face what
    // lies in its plane.
    struct Node {
        float4 plane = float4(0.0f); // all zero: a leaf
        uint32_t behind = 0, before = 0;
    };

    uint32_t Build(std::span<const Face> faces, std::vector<uint32_t> panes);
    int SideOf(const Face& face, const float4& plane) const;

    std::vector<Node> fNodes = std::vector<Node>(1); // the root first
    float fTolerance = 0;                            // of a place in a plane
};
