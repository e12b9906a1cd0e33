/*
 * Checks signed distances to flat blocks, positive outside and negative inside, both as they are
 * and with thin walls thickened to a least thickness.
 */
#include "host/samples/ShapeDistance.h"

#include <gtest/gtest.h>

namespace {

// From -1 to 1 in x and y.
Shape MakeBlock(float thickness) {
    Shape block;
    // Bits 0, 1 and 2 of the number choose the side in x, y and z: corner 5 is (1, -1, thickness /
    // 2).
    for (int corner = 0; corner < 8; ++corner)
        block.positions.push_back({corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f,
                                   corner & 4 ? thickness / 2 : -thickness / 2});
    block.triangles = {0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4,
                       2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5};
    return block;
}

} // namespace

TEST(ShapeDistance, GivesThinWallsTheLeastThickness) {
    constexpr float kLeast = 0.2f;
    for (const float thickness : {0.01f, 0.1f, 0.5f}) {
        const Shape block = MakeBlock(thickness);
        const ShapeDistance distance(block);
        // A wall of 0.01 counts as 0.2 thick, with its surface at 0.1; one of 0.5 keeps its own at
        // 0.25.
        const float surface = std::max(thickness, kLeast) / 2;
        for (const float beside : {-0.03f, 0.02f, 0.1f})
            for (const float side : {-1.0f, 1.0f})
                EXPECT_NEAR(distance.AtWithWalls({0.1f, 0.2f, side * (surface + beside)}, kLeast),
                            beside, 0.002f)
                    << thickness;
        EXPECT_NEAR(distance.At({0.1f, 0.2f, thickness}), thickness / 2, 1e-4f);
    }
}
