#include <gtest/gtest.h>

#include <span>

#include "editing/mesh/QelMeshPreparation.h"
#include "editing/operations/QelMeshMerging.h"
#include "math/QelVector.h"
#include "tests/base/LogCapture.h"
#include "tests/scene/HostScene.h"

namespace {

void Prepare(QelMesh* mesh) { QelPrepareMesh(mesh, {.materialCount = 9}); }

TEST(MeshMerging, JoinsWhatIsSeen) {
    HostScene scene;
    scene.AddMaterial("solid");
    scene.AddMaterial("glass", 1)->transparency = 0.8f;
    QelMesh* hidden = scene.AddBox("hidden", 50, 60);
    hidden->hidden = 1;
    QelMesh* first = scene.AddBox("first", 0, 1);
    QelMesh* second = scene.AddBox("second", 0, 1, 1);
    second->hasObjectMatrix = 1;
    second->objectMatrix = Translation({5, 0, 0});
    scene.AddInstance(first);
    scene.AddBox("ground", 0, 9)->meshKind = kQelMeshGroundPlane;
    scene.AddNode("second", 1);

    QelMesh* merged = QelSceneMergeMeshes(scene.Get(), 0.5f);
    ASSERT_EQ(merged, first);
    EXPECT_EQ(scene->meshList, merged);
    EXPECT_EQ(merged->next, nullptr);
    EXPECT_EQ(scene->animationList, nullptr);
    ASSERT_EQ(merged->vertices, 24);
    ASSERT_EQ(merged->faces, 18);
    EXPECT_EQ(merged->vertex[8].x, 5);
    EXPECT_EQ(merged->face[6].points[2], 8u + 3);
    EXPECT_TRUE(merged->face[0].flags);
    EXPECT_FALSE(merged->face[6].flags) << "more transparent than the threshold";
    EXPECT_TRUE(merged->face[12].flags);
    Prepare(merged);
    EXPECT_EQ(merged->triangles, 36);
}

// Prepared meshes share one index array for all streams; others don't.
TEST(MeshMerging, KeepsEveryStreamInStep) {
    HostScene scene;
    QelMesh* loose = scene.AddBox("loose", 0, 1);
    loose->normals = 1;
    loose->normal = QelAllocateArray<QelVector3>(1);
    loose->normal[0] = {0, 0, 1};
    for (int i = 0; i < 6; ++i)
        loose->face[i].normals = QelAllocateZeroed<uint32_t>(4);
    QelMesh* prepared = scene.AddBox("prepared", 0, 1);
    Prepare(prepared);
    const uint32_t corner = prepared->face[3].points[1];
    const QelVector3 normal = prepared->normal[corner];

    QelMesh* merged = QelSceneMergeMeshes(scene.Get(), -1);
    ASSERT_TRUE(merged);
    const QelMeshFace& face = merged->face[6 + 3];
    EXPECT_EQ(face.points[1], 8 + corner);
    EXPECT_GT(Dot(merged->normal[face.normals[1]], normal), 0.99f);
    Prepare(merged);
}

// Negative when the faces look inwards.
float VolumeOf(std::span<const QelMeshFace> faces, const QelMesh& mesh) {
    float volume = 0;
    for (const QelMeshFace& face : faces)
        for (int i = 2; i < face.numPoints; ++i)
            volume += Dot(mesh.vertex[face.points[0]],
                          Cross(mesh.vertex[face.points[i - 1]], mesh.vertex[face.points[i]])) /
                      6;
    return volume;
}

// One part with an index array for each stream, and one that shares its array among them.
TEST(MeshMerging, MirroredPartsKeepTheirOutside) {
    HostScene scene;
    QelMesh* textured = scene.AddBox("textured", 0, 1);
    textured->textures = 8;
    textured->texture = QelAllocateZeroed<QelVector2>(8);
    for (int i = 0; i < 6; ++i)
        textured->face[i].textures = PolygonMesh::NewArray(
            PolygonMesh::Indices(textured->face[i].points, textured->face[i].points + 4));
    QelMesh* shared = scene.AddBox("shared", 0, 1);
    Prepare(shared);
    for (QelMesh* mesh : {textured, shared}) {
        mesh->hasObjectMatrix = 1;
        mesh->objectMatrix = Scaling({-1, 1, 1});
    }
    QelMesh* merged = QelSceneMergeMeshes(scene.Get(), -1);
    ASSERT_TRUE(merged);
    const std::span faces(merged->face, merged->faces);
    EXPECT_FLOAT_EQ(VolumeOf(faces.first(6), *merged), 1);
    EXPECT_FLOAT_EQ(VolumeOf(faces.subspan(6), *merged), 1);
    for (const QelMeshFace& face : faces.first(6))
        EXPECT_TRUE(std::equal(face.points, face.points + 4, face.textures));
}

TEST(MeshMerging, LeavesTheSceneAloneWithoutMemoryOrFaces) {
    HostScene scene;
    EXPECT_EQ(QelSceneMergeMeshes(scene.Get(), -1), nullptr);
    QelMesh* mesh = scene.AddBox("one", 0, 1);
    scene.AddBox("two", 0, 1);
    for (int allocations = 0; allocations < 2; ++allocations) {
        scene.Memory().FailAfter(allocations);
        EXPECT_EQ(QelSceneMergeMeshes(scene.Get(), -1), nullptr);
    }
    scene.Memory().FailAfter(-1);
    for (QelMesh* each : {mesh, mesh->next}) {
        for (int i = 0; i < 6; ++i)
            each->face[i].flags = 0;
    }
    const QelMesh* instance = scene.AddInstance(mesh);
    EXPECT_EQ(QelSceneMergeMeshes(scene.Get(), 0.5f), nullptr) << "nothing is shown";
    EXPECT_TRUE(instance->isInstance);
    EXPECT_EQ(mesh->next->faces, 6);
}

// A host may mark a mesh as an instance although it has vertices of its own.
TEST(MeshMerging, TheResultIsNoInstance) {
    HostScene scene;
    QelMesh* first = scene.AddBox("first", 0, 1);
    first->isInstance = 1;
    first->instanceSource = scene.AddBox("second", 0, 1);
    ASSERT_EQ(QelSceneMergeMeshes(scene.Get(), -1), first);
    EXPECT_FALSE(first->isInstance);
    EXPECT_EQ(first->instanceSource, nullptr) << "the second mesh is gone";
    EXPECT_EQ(first->vertices, 16);
}

TEST(MeshMerging, CountsWithoutArraysAreNothing) {
    HostScene scene;
    scene.AddBox("whole", 0, 1);
    QelMesh* unloaded = QelCreateMesh("unloaded", 0, 0, 0, 0, 0, 0);
    unloaded->vertices = 8, unloaded->faces = 6;
    QelAppendRecord(&scene->meshList, unloaded);
    QelMesh* pale = scene.AddBox("without normals", 0, 1);
    pale->normals = pale->textures = 24;
    QelMesh* merged = QelSceneMergeMeshes(scene.Get(), -1);
    ASSERT_TRUE(merged);
    EXPECT_EQ(merged->vertices, 16);
    EXPECT_EQ(merged->faces, 12);
    EXPECT_EQ(merged->normals, 0);
    EXPECT_EQ(merged->textures, 0);
}

TEST(MeshReplacement, TakesTheGeometryOnly) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", 0, 1, 4);
    mesh->opacity = 0.5f;
    mesh->next = nullptr;
    Prepare(mesh);
    scene.AddBox("box", 0, 3, 1); // made as part of the scene, then taken out
    QelMesh* replacement = mesh->next;
    QelUnlinkRecord(&scene->meshList, replacement);
    replacement->face[5].materialID = 2;

    EXPECT_EQ(QelSceneReplaceMesh(scene.Get(), replacement, true), mesh);
    EXPECT_EQ(mesh->vertex[7].x, 3);
    EXPECT_EQ(mesh->faces, 6);
    EXPECT_EQ(mesh->numEdges, 0);
    EXPECT_EQ(mesh->face[0].materialID, 4);
    EXPECT_EQ(mesh->face[5].materialID, 5);
    EXPECT_EQ(mesh->opacity, 0.5f);
    EXPECT_EQ(mesh->next, nullptr);

    QelMesh* stranger = QelCreateMesh("stranger", 0, 0, 0, 0, 0, 0);
    EXPECT_EQ(QelSceneReplaceMesh(scene.Get(), stranger, false), nullptr);
    strcpy(stranger->name, "box");
    stranger->faces = 1; // which the host hasn't delivered
    EXPECT_EQ(QelSceneReplaceMesh(scene.Get(), stranger, true), mesh);
}

} // namespace
