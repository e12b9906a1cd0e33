// The cubes over which a surface is laid: eight leaves that meet at one point of the grid, with a
// larger one standing at several corners.
#pragma once

#include "grids/tree/TreeArray3D.h"

namespace GRZ {

using DualCube = std::array<TreeNodeId, 8>; // by x + 2 y + 4 z

// The cubes that a leaf owns: round its upper corner, round the middles of its upper edges where
// finer leaves meet, and round the centres of its upper faces where the neighbour is finer.
struct LeafDualCubes {
    int count = 0;
    std::array<DualCube, 7> cubes;

    const DualCube* begin() const { return cubes.data(); }
    const DualCube* end() const { return cubes.data() + count; }
};

// None for a leaf at the upper end of the grid, or with a neighbour two or more levels coarser.
LeafDualCubes CollectLeafDualCubes(const TreeArray3D& grid, TreeNodeId leaf);

} // namespace GRZ
