#include "scene/mesh/QelMeshReport.h"

#include <functional>

#include "HostScene.h"
#include "editing/mesh/QelMeshPreparation.h"
#include "tests/base/LogCapture.h"

namespace {

TEST(MeshReport, NamesTheMeshAndWhatItLacks) {
    HostScene scene;
    QelMesh* raw = scene.AddBox("raw", 0, 1);
    {
        const LogCapture log;
        QelReportIncompleteMesh(*raw);
        EXPECT_TRUE(log.Contains("Mesh 'raw' lacks a normal for each vertex."));
        EXPECT_TRUE(log.Contains("Mesh 'raw' lacks the triangleCorners of a face with more"));
        EXPECT_TRUE(log.Contains("Mesh 'raw' lacks the triangle list of its faces."));
    }

    QelMesh* mesh = scene.AddBox("box", 0, 1);
    QelPrepareMesh(mesh, {});
    const LogCapture log;
    QelReportIncompleteMesh(*mesh);
    EXPECT_TRUE(log.IsEmpty()) << log.Text();
    // As in a file that numbers its normals apart from its positions.
    uint32_t apart[] = {3, 2, 1, 0};
    uint32_t* const normals = std::exchange(mesh->face[0].normals, apart);
    QelReportIncompleteMesh(*mesh);
    mesh->face[0].normals = normals;
    EXPECT_TRUE(log.Contains("Mesh 'box' lacks one number for the position, normal and texture"));
}

} // namespace
