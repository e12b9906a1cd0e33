// Node ids and root cell counts of the adaptive trees.
//
// A node is an index into the arrays of its tree. Its children are a block of consecutive ids,
// eight in space and four in the plane, that starts at a multiple of the block size: child k is the
// first id + k, where bit 0 of k means the upper half along x, bit 1 along y and bit 2 along z.
// Root cells are consecutive too, but may start anywhere.
#pragma once

#include <array>
#include <cstdint>

namespace GRZ {

using TreeNodeId = uint32_t;
constexpr TreeNodeId kNoNode = 0xFFFFFFFF;
constexpr TreeNodeId kBlockInUse = 0xFFFFFFFE; // a mark that names no node either

// Root cells have level 0.
constexpr uint32_t kMaxTreeLevel = 255;

// Cells along x, y and z. In the plane there is one layer of cells and no border along z.
using CellCounts = std::array<uint32_t, 3>;

} // namespace GRZ
