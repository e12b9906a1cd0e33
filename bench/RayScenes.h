// Models as people have them, for rays: something finely curved, something scattered, and rooms,
// where long walls stand among small things.
#pragma once

#include <array>
#include <cmath>
#include <random>

#include "tests/zyn/SceneParts.h"

// A tube that is tied, inside the unit ball.
inline ZYN::Ref<OwnedMesh> MakeTube(int triangles) {
    const int sides = static_cast<int>(std::sqrt(triangles / 32.0)), rings = triangles / 2 / sides;
    std::vector<float> positions;
    std::vector<uint32_t> indices;
    const auto centre = [](double t) {
        const double around = 2 * t, radius = 0.55 + 0.25 * std::cos(3 * t);
        return std::array{radius * std::cos(around), radius * std::sin(around),
                          0.25 * std::sin(3 * t)};
    };
    for (int ring = 0; ring <= rings; ++ring)
        for (int side = 0; side <= sides; ++side) {
            const double t = 2 * M_PI * ring / rings, s = 2 * M_PI * side / sides;
            const std::array c = centre(t);
            const double out = 0.1 * std::cos(s);
            positions.insert(positions.end(), {float(c[0] + out * std::cos(2 * t)),
                                               float(c[1] + out * std::sin(2 * t)),
                                               float(c[2] + 0.1 * std::sin(s))});
            if (ring == rings || side == sides) continue;
            const uint32_t a = ring * (sides + 1) + side, b = a + 1, d = a + sides + 1, e = d + 1;
            indices.insert(indices.end(), {a, d, b, b, d, e});
        }
    return new OwnedMesh(positions, indices);
}

// Loose triangles of about the same size everywhere in a cube.
inline ZYN::Ref<OwnedMesh> MakeShards(int triangles) {
    std::mt19937 engine;
    std::uniform_real_distribution<float> unit(-1, 1);
    const float size = 1 / std::cbrt(static_cast<float>(triangles));
    std::vector<float> positions;
    std::vector<uint32_t> indices;
    for (int i = 0; i < triangles; ++i) {
        const float centre[] = {unit(engine), unit(engine), unit(engine)};
        for (int corner = 0; corner < 3; ++corner) {
            indices.push_back(3 * i + corner);
            for (const float coordinate : centre)
                positions.push_back(coordinate + size * unit(engine));
        }
    }
    return new OwnedMesh(positions, indices);
}

// Four by four rooms with doors, full of boxes of all sizes.
inline ZYN::Ref<OwnedMesh> MakeRooms(int triangles) {
    std::mt19937 engine;
    std::uniform_real_distribution<float> unit(0, 1);
    std::vector<float> positions;
    std::vector<uint32_t> indices;
    const auto addBox = [&](std::array<float, 3> at, std::array<float, 3> size) {
        const uint32_t first = positions.size() / 3;
        for (int corner = 0; corner < 8; ++corner)
            for (int axis = 0; axis < 3; ++axis)
                positions.push_back(at[axis] + (corner >> axis & 1) * size[axis]);
        for (const uint32_t i : {0, 1, 3, 0, 3, 2, 4, 6, 7, 4, 7, 5, 0, 4, 5, 0, 5, 1,
                                 2, 3, 7, 2, 7, 6, 0, 2, 6, 0, 6, 4, 1, 5, 7, 1, 7, 3})
            indices.push_back(first + i);
    };
    constexpr float kWall = 0.01f, kRoom = 0.5f, kHeight = 0.3f, kDoor = 0.1f;
    addBox({-1, -1, -kWall}, {2, 2, kWall});
    addBox({-1, -1, kHeight}, {2, 2, kWall});
    for (int i = 0; i <= 4; ++i)
        for (int j = 0; j < 4; ++j) {
            const float across = -1 + kRoom * i, along = -1 + kRoom * j + kDoor;
            addBox({across, along, 0}, {kWall, kRoom - kDoor, kHeight});
            addBox({along, across, 0}, {kRoom - kDoor, kWall, kHeight});
        }
    while (indices.size() < 3 * static_cast<size_t>(triangles)) {
        const float size = 0.002f / (0.02f + unit(engine));
        addBox({2 * unit(engine) - 1, 2 * unit(engine) - 1, 0.2f * unit(engine) * unit(engine)},
               {size, size * unit(engine), size * unit(engine)});
    }
    return new OwnedMesh(positions, indices);
}
