// The cubes that the surface is built from: the eight leaves around a point of the grid. A large
// leaf may be at several corners.
#pragma once

#include <optional>

#include "grids/tree/TreeArray3D.h"

namespace GRZ {

using DualCube = std::array<TreeNodeId, 8>; // by x + 2 y + 4 z

// The cubes that a leaf is responsible for, as bits: around the centres of its upper faces if the
// neighbour is finer, around the middles of its upper edges where finer leaves meet, and around its
// upper corner.
enum DualCubeKinds : uint8_t {
    kFaceCubeX = 1 << 0, // on the face across the x axis
    kFaceCubeY = 1 << 1,
    kFaceCubeZ = 1 << 2,
    kEdgeCubeX = 1 << 3, // on the edge along the x axis
    kEdgeCubeY = 1 << 4,
    kEdgeCubeZ = 1 << 5,
    kVertexCube = 1 << 6,
    kAllDualCubes = 0x7F,
};

struct LeafDualCubes {
    uint8_t kinds = 0; // of these cubes, in the order of the bits
    int count = 0;
    std::array<DualCube, 7> cubes;

    const DualCube* begin() const { return cubes.data(); }
    const DualCube* end() const { return cubes.data() + count; }
};

// None for a leaf at the upper end of the grid, or with a neighbour two or more levels coarser.
LeafDualCubes CollectLeafDualCubes(const TreeArray3D& grid, TreeNodeId leaf,
                                   uint8_t kinds = kAllDualCubes);

// The same one by one, for callers that have the leaf's neighbours: the leaf itself and those on
// its upper sides, by x + 2 y + 4 z, each of its size or larger.
using UpperNeighbours = std::array<TreeNodeId, 8>;
std::optional<UpperNeighbours> FindUpperNeighbours(const TreeArray3D& grid, TreeNodeId leaf);

// Axes are 0, 1 and 2. None if nothing finer meets there.
std::optional<DualCube> MakeFaceDualCube(const TreeArray3D& grid, const UpperNeighbours& neighbours,
                                         int across);
std::optional<DualCube> MakeEdgeDualCube(const TreeArray3D& grid, const UpperNeighbours& neighbours,
                                         int along);
DualCube MakeVertexDualCube(const TreeArray3D& grid, const UpperNeighbours& neighbours);

} // namespace GRZ
