#pragma once

#include <cmath>

#include "tests/zyn/SceneParts.h"

// A ball with bumps of all sizes, about as many triangles as asked for.
inline ZYN::Ref<OwnedMesh> MakeBall(int triangles) {
    const int rings = static_cast<int>(std::sqrt(triangles / 4.0)), sides = 2 * rings;
    std::vector<float> positions;
    std::vector<uint32_t> indices;
    for (int ring = 0; ring <= rings; ++ring)
        for (int side = 0; side <= sides; ++side) {
            const double polar = M_PI * ring / rings, azimuth = 2 * M_PI * side / sides;
            const double x = std::sin(polar) * std::cos(azimuth);
            const double y = std::sin(polar) * std::sin(azimuth), z = std::cos(polar);
            double radius = 1;
            for (double frequency = 3; frequency < 200; frequency *= 2.3)
                radius += 0.3 / frequency * std::sin(frequency * x + 1) *
                          std::sin(frequency * y + 2) * std::sin(frequency * z + 3);
            for (const double coordinate : {x, y, z})
                positions.push_back(static_cast<float>(coordinate * radius));
            if (ring == rings || side == sides) continue;
            const uint32_t a = ring * (sides + 1) + side, b = a + 1, c = a + sides + 1, d = c + 1;
            indices.insert(indices.end(), {a, c, b, b, c, d});
        }
    return new OwnedMesh(positions, indices);
}
