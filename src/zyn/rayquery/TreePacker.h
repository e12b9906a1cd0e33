// Turns a build's binary tree into nodes of eight. Which of its nodes become the eight children of
// another, and which disappear between, is chosen from the leaves up, so that rays pay least.
#pragma once

#include "zyn/rayquery/BuildNode.h"
#include "zyn/rayquery/RayQueryTree.h"
#include "zyn/rayquery/TriangleNumbers.h"

namespace ZYN {

class TreePacker {
public:
    TreePacker(BuildNode* root, const TriangleNumbers& triangles);

    // What the tree takes, in cache lines.
    size_t getLines() const;

    // Writes the tree to the memory, from that cache line on, and returns its root.
    RayQueryRef pack(char* memory, uint32_t line) const;

private:
    BuildNode* mpRoot;
    const TriangleNumbers& mNumbers;
};

} // namespace ZYN
