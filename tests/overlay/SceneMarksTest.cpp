/*
 * Draws a node's box in red and an axis line in green, then looks for these colours at projected
 * points. The list of nodes also holds a null and a light, which the drawing has to get past.
 */
#include "overlay/widgets/meshes/QelSceneMarks.h"

#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "tests/overlay/ControlStage.h"

namespace {

using SceneMarks = ControlStage;

TEST_F(SceneMarks, ShowBoxesAndAnAxis) {
    const auto mesh = std::make_unique<QelMesh>();
    // Moved up by 100, this box reaches from 80 to 120 in y.
    mesh->untransformedBBox = {-20, 20, 0, -20, 20, 0, -20, 20, 0};
    QelDLNode node = {}, light = {};
    node.nodetype = QelDLGeometryNode;
    node.mesh = mesh.get();
    node.matrix = QelSSEMatrix::Translation(0, 100, 0);
    light.nodetype = QelDLLightNode;
    DrawPicture([&](const QelControlFrame&) {
        const QelDLNode* const nodes[] = {&node, nullptr, &light};
        QelDrawNodeBoxes(nodes, float4(1, 0, 0, 1));
        QelDrawAxisLine(scene->globalBoundingBox, {0, 5, 0}, float4(0, 1, 0, 1));
    });
    Save("marks");
    const auto isMarked = [this](const float4& point, int channel) {
        const auto [x, y] = PixelOf(point);
        // Searches 3 x 3 pixels, from (-1, -1) at i = 0 to (1, 1) at i = 8, so rounding can't miss
        // a thin line.
        for (int i = 0; i < 9; ++i)
            if (ColorAt(x + i % 3 - 1, y + i / 3 - 1)[channel] > 200) return true;
        return false;
    };
    EXPECT_TRUE(isMarked(float4(5, 120, 20, 1), 0));
    EXPECT_FALSE(isMarked(float4(5, 105, 20, 1), 0));
    EXPECT_TRUE(isMarked(float4(0, 105, 0, 1), 1));
    EXPECT_FALSE(isMarked(float4(0, 0, 0, 1), 1)); // inside the block
}

} // namespace
