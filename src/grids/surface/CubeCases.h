// How the surface passes through a cube, depending on which corners are below it.
//
// One rule makes the tables: on every face the corners below stay connected. Two cubes therefore
// cut their common face alike, and the surface has no holes.
#pragma once

#include <array>
#include <cstdint>

namespace GRZ {

// The corners of a cube, here and in dual cubes: x + 2 y + 4 z.
struct CubeEdge {
    uint8_t lower, upper; // corners, along the edge's axis
};

struct CubeCases {
    static const CubeCases& Get(); // made on the first call

    static const std::array<CubeEdge, 12> kEdges;

    // By case: bit c is set if the c-th corner of kCornerOrder is below the surface.
    std::array<uint16_t, 256> crossedEdges; // one bit for each
    // Three edges per triangle, up to -1. Counter-clockwise seen from above the surface.
    std::array<std::array<int8_t, 16>, 256> triangles;

    static constexpr uint8_t kCornerOrder[8] = {0, 1, 5, 4, 2, 3, 7, 6};

private:
    CubeCases();
};

} // namespace GRZ
