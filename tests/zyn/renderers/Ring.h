/*
 * Builds a closed ring as a grid of vertices that wraps in both directions, with two triangles for
 * each grid cell.
 */
#pragma once

#include <cmath>
#include <numbers>

#include "../SceneParts.h"

// A tilted, wavy ring over the unit square: it hides parts of itself, and its triangles face all
// ways.
inline ZYN::Ref<OwnedMesh> MakeRing(int triangles) {
    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    // The count is approximate: 800 gives 40 around and 10 across, thus 800 triangles, but 1000
    // gives 44 and 11, thus 968. The least is 3 by 3, or 18 triangles.
    const int around = std::max(static_cast<int>(std::sqrt(triangles / 2.0f) * 2), 3);
    const int across = std::max(triangles / (2 * around), 3);
    std::vector<float> positions;
    std::vector<uint32_t> indices;
    for (int i = 0; i < around; ++i)
        for (int j = 0; j < across; ++j) {
            const float a = kTurn * i / around, b = kTurn * j / across;
            // Whole numbers of waves let the surface close without a seam.
            const float thickness = 0.11f + 0.01f * std::sin(9 * a) * std::sin(5 * b);
            const float radius = 0.28f + thickness * std::cos(b);
            const float x = radius * std::cos(a), y = radius * std::sin(a);
            const float z = thickness * std::sin(b);
            // The factors 0.8 and 0.6 are a pure rotation about the x axis, as their squares add
            // up to 1.
            positions.insert(positions.end(),
                             {0.5f + x, 0.5f + 0.8f * y - 0.6f * z, 0.35f + 0.6f * y + 0.8f * z});
            // The remainders join the last row and column to the first.
            const auto vertex = [&](int di, int dj) {
                return static_cast<uint32_t>((i + di) % around * across + (j + dj) % across);
            };
            indices.insert(indices.end(), {vertex(0, 0), vertex(1, 0), vertex(1, 1), //
                                           vertex(0, 0), vertex(1, 1), vertex(0, 1)});
        }
    return new OwnedMesh(positions, indices);
}
