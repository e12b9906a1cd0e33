#include "scene/mesh/QelMeshTriangulation.h"

#include <cmath>

#include "PolygonMesh.h"
#include "editing/mesh/QelMeshNormals.h"

namespace {

using Indices = PolygonMesh::Indices;

// The area that the face's triangles cover towards +z; overlaps and turned triangles would show.
float CoveredArea(const QelMesh& mesh, int faceIndex) {
    const QelMeshFace& face = mesh.face[faceIndex];
    Indices vertices(3 * face.numTriangles + face.numPoints);
    vertices.resize(QelMeshGetFaceTriangleVertexIndices(mesh, faceIndex, vertices.data()));
    float area = 0;
    for (size_t i = 0; i < vertices.size(); i += 3) {
        const QelVector3 &a = mesh.vertex[vertices[i]], &b = mesh.vertex[vertices[i + 1]],
                         &c = mesh.vertex[vertices[i + 2]];
        const float doubled = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        EXPECT_GE(doubled, 0);
        area += doubled / 2;
    }
    return area;
}

TEST(MeshTriangulation, CoversEachPolygonExactly) {
    const struct {
        const char* what;
        std::vector<QelVector3> ring;
        uint32_t triangles;
        float area;
    } cases[] = {
        {"square", {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, 2, 1},
        {"arrow head", {{0, 0, 0}, {2, 1, 0}, {0, 2, 0}, {1, 1, 0}}, 2, 1},
        {"L", {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {1, 2, 0}, {0, 2, 0}}, 4, 3},
        {"starts straight", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}, 3, 4},
        {"starts twice", {{0, 0, 0}, {0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}, 3, 4},
        {"too small", {{0, 0, 0}, {1e-13f, 0, 0}, {1e-13f, 1e-13f, 0}, {0, 1e-13f, 0}}, 1, 0},
        {"ends where it starts", {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}}, 3, 4},
        {"starts at a notch", {{1, 1, 0}, {0, 0, 0}, {2, 1, 0}, {0, 2, 0}}, 2, 1},
        {"tiny", {{0, 0, 0}, {1e-4f, 0, 0}, {1e-4f, 1e-4f, 0}, {0, 1e-4f, 0}}, 2, 1e-8f},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Indices corners;
        for (uint32_t i = 0; i < c.ring.size(); ++i)
            corners.push_back(i);
        PolygonMesh mesh(c.ring, {corners});
        QelMeshComputeFaceNormal(mesh.Get(), 0);
        QelTriangulateFace(&mesh->face[0], mesh->vertex);
        EXPECT_NEAR(CoveredArea(*mesh, 0), c.area, 1e-5f * c.area + 1e-20f);
        EXPECT_NEAR(mesh->face[0].faceNormal.z, 1, 1e-6f);
        // A triangulator may leave out a corner that it finds in the place of another.
        EXPECT_LE(mesh->face[0].numTriangles, c.triangles);
    }
}

TEST(MeshTriangulation, NeedsMoreThanTheNumberOfFaces) {
    QelMesh mesh = {};
    uint32_t corners[3] = {};
    mesh.faces = mesh.triangles = 1;
    mesh.triangle = corners;
    EXPECT_EQ(QelMeshGetWinding(mesh), QelWinding::FollowsNormals);
    EXPECT_EQ(QelMeshGetFlippedNormalVertices(mesh, 0), 0);
    EXPECT_EQ(QelMeshGetFaceTriangleVertexIndices(mesh, 0, corners), 0);
    EXPECT_EQ(QelMeshCountFacePoints(mesh), 0);
    EXPECT_FALSE(QelMeshComputeFaceNormal(&mesh, 0));
    mesh.triangle = nullptr;
    QelMeshBuildTriangleList(&mesh);
    EXPECT_EQ(mesh.triangles, 0);

    QelMeshFace face = {};
    face.numPoints = 4;
    face.points = face.triangleCorners = corners;
    face.numTriangles = 0xFFFFFFFF;
    EXPECT_EQ(QelMeshFaceTriangleCount(face), 0);
}

// A face with crossing sides has no triangulation of its own; the next one keeps its notch.
TEST(MeshTriangulation, ABadFaceHarmsNoOther) {
    PolygonMesh mesh({{0, 0, 0},
                      {2, 1, 0},
                      {0, 2, 0},
                      {1, 1, 0},
                      {5, 0, 0},
                      {6, 1, 0},
                      {6, 0, 0},
                      {5, 1, 0},
                      {NAN, 0, 0}},
                     {{4, 5, 6, 7}, {8, 4, 5, 6}, {0, 1, 2, 3}});
    EXPECT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
    float area = 0;
    for (int i = 0; i < mesh->faces; ++i) {
        const QelMeshFace& face = mesh->face[i];
        ASSERT_EQ(face.numPoints, 3);
        if (mesh->vertex[face.points[0]].x < 3 && mesh->vertex[face.points[1]].x < 3 &&
            mesh->vertex[face.points[2]].x < 3)
            area += CoveredArea(*mesh, i);
    }
    EXPECT_NEAR(area, 1, 1e-5f);
    for (int i = 0; i < mesh->vertices; ++i)
        EXPECT_TRUE(std::isfinite(mesh->vertex[i].x));
}

TEST(MeshTriangulation, SplitFacesKeepWhatThePolygonHad) {
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2, 3}, {0, 2, 3}});
    mesh->face[0].materialID = 7;
    mesh->face[0].textures = mesh->face[0].points; // shared, as hosts do
    QelMeshSplitFacesIntoTriangles(mesh.Get());
    ASSERT_EQ(mesh->faces, 3);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(mesh->face[i].materialID, 7);
        EXPECT_EQ(mesh->face[i].flags, kQelNewFaceFlags);
        EXPECT_EQ(mesh->face[i].faceNormal.z, 1);
        EXPECT_TRUE(
            std::equal(mesh->face[i].points, mesh->face[i].points + 3, mesh->face[i].textures));
    }
    EXPECT_EQ(mesh->face[2].materialID, 0);
}

// Formats with four corners per face store a triangle with one corner twice.
TEST(MeshTriangulation, TrianglesWithARepeatedCornerGetEdges) {
    const std::vector<Indices> cases[] = {
        {{0, 1, 2, 0}, {0, 2, 3, 0}}, {{0, 1, 2, 2}, {0, 2, 3, 3}}, {{0, 0, 1, 2}, {0, 2, 3}}};
    for (const auto& faces : cases) {
        PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, faces);
        ASSERT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
        ASSERT_EQ(mesh->faces, 2);
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(mesh->face[i].numPoints, 3);
            EXPECT_FLOAT_EQ(CoveredArea(*mesh, i), 0.5f);
        }
        EXPECT_EQ(mesh->numEdges, 5);
    }
}

TEST(MeshTriangulation, SplittingFailsWithoutHarm) {
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2, 3}, {0, 1, 2, 3}});
    QelErrorCode error = QEL_ERROR_MEMORY;
    int allowed = 0;
    for (; error == QEL_ERROR_MEMORY; ++allowed) {
        ASSERT_EQ(mesh->faces, 2);
        mesh.Memory().FailAfter(allowed);
        error = ErrorOf([&] { QelMeshSplitFacesIntoTriangles(mesh.Get()); });
        mesh.Memory().FailAfter(-1);
    }
    EXPECT_GT(allowed, 3);
    EXPECT_EQ(mesh->faces, 4);

    PolygonMesh line({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
    EXPECT_EQ(ErrorOf([&] { QelMeshSplitFacesIntoTriangles(line.Get()); }),
              QEL_ERROR_RENDER_ABORTED);
    EXPECT_EQ(line->faces, 1);
}

TEST(MeshTriangulation, TrianglesFollowTheirVertexNormals) {
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    mesh->normals = 3;
    mesh->normal = PolygonMesh::NewArray<QelVector3>({{0, 0, -1}, {0, 0, -1}, {0, 0, 1}});
    const auto list = [&] {
        QelMeshBuildTriangleList(mesh.Get());
        return Indices(mesh->triangle, mesh->triangle + 3 * mesh->triangles);
    };
    EXPECT_EQ(list(), (Indices{0, 1, 2})) << "two of three";
    mesh->normal[2].z = -1;
    EXPECT_EQ(list(), (Indices{2, 1, 0}));
}

// The face looks up between two large ones that look down: so do the means at its corners.
TEST(MeshTriangulation, TrianglesDontFollowNormalsMadeFromFaces) {
    const std::vector<Indices> faces = {{0, 1, 2}, {0, 2, 1}, {1, 0, 2}};
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, faces);
    for (int time = 0; time < 2; ++time) {
        ASSERT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
        EXPECT_LT(mesh->normal[0].z, 0);
        ASSERT_EQ(mesh->triangles, 3);
        EXPECT_EQ(Indices(mesh->triangle, mesh->triangle + 3), (Indices{0, 1, 2}));
    }
}

} // namespace
