// How the surface runs through a cube whose corners lie above or below it.
//
// The tables are made by one rule: on every face the corners below stay joined. So two cubes that
// share a face cut it alike, and the surface has no holes.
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

    // By the case, in which bit c is set when the c-th corner of kCornerOrder lies below the
    // surface.
    std::array<uint16_t, 256> crossedEdges; // one bit for each
    // Three edges for each triangle, up to -1. Seen from above the surface it runs
    // counter-clockwise.
    std::array<std::array<int8_t, 16>, 256> triangles;

    static constexpr uint8_t kCornerOrder[8] = {0, 1, 5, 4, 2, 3, 7, 6};

private:
    CubeCases();
};

} // namespace GRZ
