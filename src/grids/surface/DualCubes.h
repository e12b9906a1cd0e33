// The cubes that the surface is built from: the eight leaves around a point of the grid. A large
// leaf may be at several corners.
#pragma once

#include "grids/tree/TreeArray3D.h"

namespace GRZ {

using DualCube = std::array<TreeNodeId, 8>; // by x + 2 y + 4 z

// The cubes that a leaf is responsible for: around its upper corner, around the middles of its
// upper edges where finer leaves meet, and around the centres of its upper faces if the neighbour
// is finer.
struct LeafDualCubes {
    int count = 0;
    std::array<DualCube, 7> cubes;

    const DualCube* begin() const { return cubes.data(); }
    const DualCube* end() const { return cubes.data() + count; }
};

// None for a leaf at the upper end of the grid, or with a neighbour two or more levels coarser.
LeafDualCubes CollectLeafDualCubes(const TreeArray3D& grid, TreeNodeId leaf);

} // namespace GRZ
