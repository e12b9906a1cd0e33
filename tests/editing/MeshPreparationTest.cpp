#include "editing/mesh/QelMeshPreparation.h"

#include <cmath>
#include <ctime>
#include <set>
#include <span>

#include "editing/mesh/QelMeshCopy.h"
#include "editing/mesh/QelMeshNormals.h"
#include "editing/mesh/QelMeshStreams.h"
#include "math/QelVector.h"
#include "scene/mesh/QelMeshBounds.h"
#include "tests/scene/PolygonMesh.h"

namespace {

using Indices = PolygonMesh::Indices;

const std::vector<QelVector2> kSquare = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

// Each side of the cube shows the whole texture.
void TextureCube(PolygonMesh* cube) {
    cube->SetTexture(kSquare, std::vector<Indices>(6, {0, 1, 2, 3}));
}

TEST(MeshPreparation, MakesOneVertexForEachCombination) {
    PolygonMesh cube(CubePositions(), CubeSides());
    TextureCube(&cube);
    ASSERT_EQ(cube.Prepare(), QEL_ERROR_NONE);
    EXPECT_TRUE(cube->streamsUnified);
    EXPECT_EQ(cube->triangles, 12);
    EXPECT_EQ(cube->faces, 12);

    std::set<std::vector<float>> combinations;
    for (int i = 0; i < cube->vertices; ++i) {
        const QelVector3& p = cube->vertex[i];
        combinations.insert({p.x, p.y, p.z, cube->texture[i].x, cube->texture[i].y});
        const uint32_t first = cube->positionIDs[i];
        EXPECT_TRUE(cube->vertex[first] == p);
        EXPECT_LE(first, uint32_t(i));
        EXPECT_EQ(cube->positionIDs[first], first);
    }
    EXPECT_EQ(int(combinations.size()), cube->vertices);
    EXPECT_GT(cube->vertices, 8);
    EXPECT_EQ(cube->normals, cube->vertices);
    EXPECT_EQ(cube->tangents, cube->vertices);
    EXPECT_EQ(cube->binormals, cube->vertices);
    for (const QelMeshFace& face : std::span(cube->face, cube->faces)) {
        EXPECT_EQ(face.textures, face.points);
        EXPECT_EQ(face.normals, face.points);
    }
}

// As when a part is scaled to nothing. Each corner has a texture coordinate of its own.
TEST(MeshPreparation, ManyCornersInOnePlaceTakeNoLongerThanOthers) {
    constexpr uint32_t kCorners = 90'000;
    double seconds[2];
    for (const bool collapsed : {false, true}) {
        std::vector<QelVector3> positions;
        std::vector<QelVector2> texture;
        std::vector<Indices> faces;
        for (uint32_t i = 0; i < kCorners; ++i) {
            const float place = collapsed ? 0 : float(i);
            positions.push_back({place, float(i % 3 == 1 && !collapsed), 0});
            texture.push_back({float(i), 0});
            if (i % 3 == 2) faces.push_back({i - 2, i - 1, i});
        }
        PolygonMesh mesh(positions, faces);
        mesh.SetTexture(texture, faces);
        const std::clock_t start = std::clock();
        ASSERT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
        seconds[collapsed] = double(std::clock() - start) / CLOCKS_PER_SEC;
        EXPECT_EQ(mesh->vertices, int(kCorners));
        EXPECT_EQ(mesh->positionIDs[kCorners - 1], collapsed ? 0 : kCorners - 1);
    }
    EXPECT_LT(seconds[1], 10 * seconds[0] + 0.1);
}

TEST(MeshPreparation, VertexNormalsAreTheMeanOfTheirFaces) {
    PolygonMesh cube(CubePositions(), CubeSides());
    ASSERT_EQ(cube.Prepare(), QEL_ERROR_NONE);
    for (int i = 0; i < cube->vertices; ++i) {
        for (int axis = 0; axis < 3; ++axis) {
            const float outwards = cube->vertex[i][axis] > 0.5f ? 1 : -1;
            EXPECT_NEAR(cube->normal[i][axis], outwards / std::sqrt(3.0f), 0.002f);
        }
    }
}

TEST(MeshPreparation, BringsIndicesIntoRange) {
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}},
                     {{0, 1, 2}, {0, 1, 9}, {0, 1, 2}, {0, 1, 2}});
    constexpr int32_t kMaterials[] = {-5, 0, 7, 0};
    for (int i = 0; i < 4; ++i)
        mesh->face[i].materialID = kMaterials[i];
    ASSERT_EQ(mesh.Prepare(3), QEL_ERROR_NONE);
    EXPECT_EQ(mesh->face[1].points[2], mesh->face[0].points[2]);
    EXPECT_EQ(Indices(mesh->faceMaterials, mesh->faceMaterials + mesh->numFaceMaterials),
              (Indices{0, 2, 0}));
}

TEST(MeshPreparation, RefusesFacesWithoutPositions) {
    PolygonMesh mesh({{0, 0, 0}}, {{0, 0, 0}});
    mesh->normals = 1;
    mesh->normal = PolygonMesh::NewArray<QelVector3>({{0, 0, 1}});
    QelRelease(&mesh->vertex);
    mesh->vertices = 0;
    EXPECT_EQ(mesh.Prepare(), QEL_ERROR_BAD_DATA);
}

TEST(MeshPreparation, TakesNegativeCountsForNone) {
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    mesh->normal = PolygonMesh::NewArray<QelVector3>({{0, 0, 1}});
    mesh->normals = -1;
    EXPECT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
    EXPECT_EQ(mesh->normals, 3);
    mesh->faces = -1;
    EXPECT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
    EXPECT_EQ(mesh->faces, 0);
    mesh->faces = 1; // for its release
}

TEST(MeshPreparation, ReadsNoArrayWithoutACount) {
    for (const int count : {-1, 0}) {
        PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
        mesh.SetTexture({{0, 0}}, {{0, 0, 1'000'000'000}});
        mesh->textures = count;
        EXPECT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
        EXPECT_EQ(mesh->textures, 0);
    }
}

TEST(MeshPreparation, SurvivesEveryLackOfMemory) {
    int allowed = 0;
    QelErrorCode error = QEL_ERROR_MEMORY;
    for (; error == QEL_ERROR_MEMORY; ++allowed) {
        PolygonMesh cube(CubePositions(), CubeSides());
        TextureCube(&cube);
        cube.Memory().FailAfter(allowed);
        error = cube.Prepare();
        cube.Memory().FailAfter(-1);
    }
    EXPECT_EQ(error, QEL_ERROR_NONE);
    EXPECT_GT(allowed, 10);
}

// The host's own triangles keep separate streams: here 8 positions and 4 texture coordinates.
TEST(MeshPreparation, ExtrusionsKeepTheirStreams) {
    PolygonMesh cube(CubePositions(), {{0, 3, 1}, {4, 5, 7}, {6, 7, 5}});
    cube.SetTexture(kSquare, {{0, 1, 2}, {1, 2, 3}, {3, 2, 1}});
    cube->tangents = 2; // of an older state
    cube->tangent = PolygonMesh::NewArray<QelVector3>({{}, {}});
    int hostData = 0;
    cube->meshKind = kQelMeshExtrusion;
    cube->extraMeshData = &hostData;
    EXPECT_EQ(cube.Prepare(), QEL_ERROR_NONE);
    EXPECT_EQ(cube->vertices, 8);
    EXPECT_EQ(cube->textures, 4);
    EXPECT_EQ(cube->tangents, 4);
    EXPECT_EQ(cube->triangles, 3);
    cube->extraMeshData = nullptr;
}

TEST(MeshPreparation, BonesFollowTheNewVertices) {
    PolygonMesh cube(CubePositions(), CubeSides());
    TextureCube(&cube);
    cube->numBones = 2;
    cube->bones = QelAllocateZeroed<QelMeshBone>(2);
    cube->bones[1].weightCount = 2; // which the host hasn't delivered
    cube->bones->weightCount = 2;
    cube->bones->weights = PolygonMesh::NewArray<QelMeshBoneWeight>({{3, 0.25f}, {6, 0.75f}});
    const QelVector3 pulled[] = {cube->vertex[3], cube->vertex[6]};
    ASSERT_EQ(cube.Prepare(), QEL_ERROR_NONE);

    int expected = 0;
    for (int i = 0; i < cube->vertices; ++i)
        expected += cube->vertex[i] == pulled[0] || cube->vertex[i] == pulled[1];
    EXPECT_EQ(cube->bones->weightCount, expected);
    EXPECT_EQ(cube->bones[1].weightCount, 0);
    for (const auto& weight : std::span(cube->bones->weights, cube->bones->weightCount)) {
        const QelVector3& p = cube->vertex[weight.position];
        EXPECT_TRUE(p == pulled[weight.weight > 0.5f]);
    }
}

TEST(MeshPreparation, DefaultTextureCoordinatesSpareThePoints) {
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    mesh->face->textures = mesh->face->points;
    QelMeshCreateDefaultTexCoords(mesh.Get());
    EXPECT_EQ(mesh->textures, 3);
    EXPECT_EQ(Indices(mesh->face->points, mesh->face->points + 3), (Indices{0, 1, 2}));
    EXPECT_EQ(Indices(mesh->face->textures, mesh->face->textures + 3), (Indices{0, 0, 0}));
}

TEST(MeshCopy, OwnsEverythingThatItHolds) {
    PolygonMesh cube(CubePositions(), CubeSides());
    TextureCube(&cube);
    ASSERT_EQ(cube.Prepare(), QEL_ERROR_NONE);
    QelMesh* copy = nullptr;
    int allowed = 0;
    while (!copy) { // whatever a failed copy had got is released
        const size_t before = cube.Memory().BlocksOut();
        cube.Memory().FailAfter(allowed++);
        copy = QelCopyMesh(*cube, false);
        cube.Memory().FailAfter(-1);
        ASSERT_TRUE(copy || cube.Memory().BlocksOut() == before);
    }
    EXPECT_GT(allowed, 10);
    EXPECT_EQ(copy->vertices, cube->vertices);
    EXPECT_EQ(copy->numEdges, cube->numEdges);
    EXPECT_TRUE(std::equal(copy->triangle, copy->triangle + 36, cube->triangle));
    EXPECT_NE(copy->face->points, copy->face->textures);
    EXPECT_TRUE(std::equal(copy->face->textures, copy->face->textures + 3, cube->face->points));
    QelReleaseRecord(copy);
}

TEST(MeshBounds, AreThoseOfTheScene) {
    PolygonMesh mesh({{2, 3, 4}, {4, 3, 4}}, {{0, 1, 0}});
    mesh->hasObjectMatrix = true;
    mesh->objectMatrix = {{2, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 10, 0, 0, 1}};
    QelMeshComputeBoundingBox(mesh.Get());
    EXPECT_EQ(mesh->untransformedBBox.xMin, 2);
    EXPECT_EQ(mesh->untransformedBBox.xMax, 4);
    EXPECT_EQ(mesh->bbox.xMin, 14);
    EXPECT_EQ(mesh->bbox.xMax, 18);
    EXPECT_EQ(mesh->bbox.xCentre, 16);
    EXPECT_EQ(mesh->bbox.yMax, 3);
}

TEST(MeshNormals, FaceNormalsNeedATriangle) {
    PolygonMesh mesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}, {2, 1, 0}, {1, 1, 2}});
    constexpr float kZ[] = {1, -1, 1};
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(QelMeshComputeFaceNormal(mesh.Get(), i), i < 2);
        EXPECT_NEAR(mesh->face[i].faceNormal.z, kZ[i], 1e-6f);
    }
}

TEST(MeshNormals, SmallFacesHaveThemToo) {
    PolygonMesh mesh({{0, 0, 0}, {0, 1e-7f, 0}, {0, 0, 1e-7f}}, {{0, 1, 2}});
    EXPECT_TRUE(QelMeshComputeFaceNormal(mesh.Get(), 0));
    EXPECT_NEAR(mesh->face[0].faceNormal.x, 1, 1e-6f);
}

TEST(MeshNormals, TangentsFollowTheTexture) {
    PolygonMesh mesh({{0, 0, 0}, {0, 2, 0}, {-2, 0, 0}}, {{0, 1, 2}}); // u runs along y
    mesh.SetTexture({{0, 0}, {1, 0}, {0, 1}}, {{0, 1, 2}});
    ASSERT_EQ(mesh.Prepare(), QEL_ERROR_NONE);
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(mesh->tangent[i].y, 2, 1e-5f);
        EXPECT_NEAR(mesh->binormal[i].x, -2, 0.01f);
    }

    mesh->texture[1].x = NAN;
    QelMeshComputeTangents(mesh.Get(), true);
    EXPECT_EQ(mesh->texture[1].x, 0) << "repaired";
    EXPECT_TRUE(std::isfinite(mesh->tangent[0].x));
}

} // namespace
