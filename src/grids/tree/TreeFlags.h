#pragma once

#include <cstdint>

namespace GRZ {

// What a tree knows about each node.
struct TreeFlags {
    uint32_t level : 8 = 0;
    uint32_t outside : 1 = 0; // in a root cell of the border ring
    uint32_t root : 1 = 0;
    uint32_t leaf : 1 = 0; // as of the last FlagRootsAndLeaves; IsLeaf() always knows

    // Set by code that refines a field and read when the tree is coarsened.
    uint32_t noCoarsen : 1 = 0;
    uint32_t mergeable : 1 = 0;
    uint32_t keepRefined : 1 = 0;

    // Used by the surface extraction.
    uint32_t activeCorner : 1 = 0;
    uint32_t cubeOrigin : 1 = 0;

    uint32_t unused : 16 = 0;

    // The low nine bits of the word, which children inherit.
    uint32_t LevelAndOutside() const { return level | outside << 8; }
};
static_assert(sizeof(TreeFlags) == 4);

} // namespace GRZ
