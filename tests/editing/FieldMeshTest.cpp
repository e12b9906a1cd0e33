#include <algorithm>

#include "base/QelMemory.h"
#include "editing/mesh/QelVadozadMeshConverter.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

TEST(FieldMesh, SurroundsWhatLiesBelowZero) {
    QelGrid3DGeom grid;
    ASSERT_TRUE(grid.SetupFromFrame());
    grid.FillLeaves(1, true);
    QelMesh* mesh = QelCreateMesh("field", 0, 0, 0, 0, 0, 0);
    EXPECT_TRUE(QelVadozadConvertToMesh(&grid, mesh));
    EXPECT_EQ(mesh->vertices, 0);

    // Cells of a quarter around the origin: this one's centre lies at -0.125.
    grid.Value(grid.RootCellId(1, 1, 1)) = -1;
    for (int time = 1; time <= 2; ++time) {
        EXPECT_TRUE(QelVadozadConvertToMesh(&grid, mesh));
        ASSERT_EQ(mesh->vertices, 6 * time);
        ASSERT_EQ(mesh->faces, 8 * time);
    }
    float lowest = 1;
    for (int v = 0; v < mesh->vertices; ++v)
        lowest = std::min(lowest, mesh->vertex[v].x);
    EXPECT_FLOAT_EQ(lowest, -0.25f);
    for (int f = 0; f < mesh->faces; ++f)
        for (int corner = 0; corner < 3; ++corner) {
            EXPECT_EQ(mesh->face[f].points[corner] / 6, uint32_t(f / 8)) << "its own vertices";
            EXPECT_EQ(mesh->face[f].textures[corner], mesh->face[f].points[corner]);
        }
    QelKillMesh(mesh);
    QelMemoryFree(mesh);
}

} // namespace
