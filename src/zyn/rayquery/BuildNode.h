#pragma once

#include "zyn/rayquery/TriangleRef.h"

namespace ZYN {

// A node of the binary tree that a build produces. `mBounds` holds what is inside: of a triangle
// that was cut only the part that belongs here.
struct BuildNode {
    BBox mBounds;
    BuildNode* mpChildren = nullptr;          // two, next to each other; null for a leaf
    const TriangleRef* mpTriangles = nullptr; // of a leaf
    uint32_t mnCount = 0; // of a leaf's triangles: no more than a RayQueryRef counts
    bool mbLarge = false; // what is below is worth several threads

    // Which nodes rays will see, and what each takes in memory; see TreePacker.
    uint32_t mnChoices;
    uint32_t mnLines;
    float mfCosts[7];
};

} // namespace ZYN
