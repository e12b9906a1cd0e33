#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "FailingHeap.h"
#include "editing/operations/QelDefaultContents.h"
#include "editing/operations/QelGroundPlaneMesh.h"
#include "editing/operations/QelScenePreparation.h"
#include "scene/camera/QelCameras.h"
#include "scene/contents/QelSceneQueries.h"
#include "scene/lights/QelLights.h"
#include "scene/mesh/QelMeshBounds.h"
#include "tests/scene/HostScene.h"

namespace {

TEST(ScenePreparation, CompletesWhatTheHostLeftOut) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("", 0, 1, 7);
    for (const char* name : {"", "named", "", ""}) {
        QelCamera* camera = QelCreateCamera();
        strcpy(camera->name, name);
        QelAppendRecord(&scene->cameraList, camera);
    }
    for (int i = 0; i < 5; ++i) {
        QelLight* light = QelAddPointLight(&scene->lightList, {0, 0, 0}, {1, 1, 1}, false);
        light->name[0] = 0;
        light->specularOn = i != 1;
    }
    const uint32_t switchedOff = QelPrepareScene(scene.Get(), {.maxLights = 2});
    EXPECT_STREQ(mesh->name, "Quillmere Mesh 0");
    EXPECT_STREQ(scene->cameraList->next->next->next->name, "Quillmere Camera 2");
    EXPECT_STREQ(scene->lightList->next->name, "Quillmere Light 1");
    EXPECT_EQ(switchedOff, 2u);
    EXPECT_TRUE(scene->lightList->next->next->specularOn);
    EXPECT_FALSE(scene->lightList->next->next->next->specularOn);
    ASSERT_EQ(QelSceneGetMaterialCount(*scene.Get()), 1);
    EXPECT_STREQ(scene->matPropList.first[0]->name, "__QM_3D_Default");
    EXPECT_EQ(mesh->face[0].materialID, 0);
    EXPECT_EQ(mesh->triangles, 12);
    EXPECT_EQ(mesh->numEdges, 18);
    EXPECT_EQ(scene->totalFaceCount, 12u);

    // A scene with edges is ready.
    scene->cameraList->name[0] = 0;
    QelPrepareScene(scene.Get());
    EXPECT_FALSE(scene->cameraList->name[0]);
    EXPECT_EQ(ErrorOf([] { QelPrepareScene(nullptr); }), QEL_ERROR_RENDER_ABORTED);
}

TEST(ScenePreparation, StopsAtTheFirstError) {
    HostScene scene;
    scene.AddBox("box", 0, 1);
    scene.AddMaterial("");
    scene.Memory().FailAfter(20);
    EXPECT_EQ(ErrorOf([&] { QelPrepareScene(scene.Get()); }), QEL_ERROR_MEMORY);
    EXPECT_FALSE(scene->matPropList.first[0]->name[0]);

    scene.Memory().FailAfter(-1); // what failed is done again
    QelPrepareScene(scene.Get());
    EXPECT_EQ(scene->meshList->triangles, 12);
    EXPECT_STREQ(scene->matPropList.first[0]->name, "QM Material 0");
}

TEST(ScenePreparation, EachMeshIsPreparedOnce) {
    HostScene scene;
    QelAppendRecord(&scene->meshList, QelCreateMesh("no positions", 0, 2, 0, 0, 0, 0));
    QelMesh* first = scene.AddBox("first", 0, 1);
    first->numEdges = 3; // which the host hasn't delivered
    QelPrepareScene(scene.Get());
    EXPECT_EQ(first->numEdges, 18);

    const QelMeshEdge* edges = first->edge;
    const QelMesh* later = scene.AddBox("later", 0, 1);
    QelPrepareScene(scene.Get());
    EXPECT_EQ(later->numEdges, 18);
    EXPECT_EQ(first->edge, edges);
}

// Edges tell a prepared mesh, but the host may have made them.
TEST(ScenePreparation, BringsIndicesIntoRangeBesideTheHostsEdges) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", 0, 1);
    mesh->normals = mesh->numEdges = mesh->edgesSupplied = 1;
    mesh->normal = QelAllocateZeroed<QelVector3>(1);
    mesh->edge = QelAllocateZeroed<QelMeshEdge>(1);
    mesh->face[0].points[0] = 1'000'000'000;
    mesh->face[1].numPoints = -100;
    scene.AddBox("other", 0, 1);
    QelPrepareScene(scene.Get());
    EXPECT_TRUE(mesh->streamsUnified);
    EXPECT_LT(mesh->face[0].points[0], uint32_t(mesh->vertices));
}

TEST(ScenePreparation, InstancesFollowTheirSource) {
    HostScene scene;
    QelMesh* source = scene.AddBox("source", 0, 1);
    QelMesh* instance = scene.AddInstance(source);
    instance->vertices = source->vertices;
    instance->faces = source->faces;
    scene.AddMaterial("unused");
    scene.AddMaterial("unused too", 1);
    QelPrepareScene(scene.Get());
    QelSceneRemoveUnusedMaterials(scene.Get());
    EXPECT_EQ(QelSceneGetMaterialCount(*scene.Get()), 1);
    QelMeshComputeBoundingBox(instance);
    EXPECT_EQ(instance->bbox.zMax, 1);
}

TEST(ScenePreparation, CopiesArePreparedOnRequest) {
    HostScene scene;
    scene.AddMaterial("one");
    QelMesh* mesh = scene.AddBox("box", 0, 1, 5);
    QelMesh* copy = QelSceneCopyMesh(*mesh, *scene.Get(), false, true);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->triangles, 12);
    EXPECT_EQ(copy->face[0].materialID, 0);
    EXPECT_EQ(mesh->faces, 6);
    QelReleaseRecord(copy);

    QelMesh* empty = QelCreateMesh("empty", 0, 0, 0, 0, 0, 0);
    EXPECT_THROW(QelSceneCopyMesh(*empty, *scene.Get(), false, true), qel_exception);
    QelReleaseRecord(empty);
}

TEST(DefaultContents, LightsComeOnlyWithoutOthers) {
    HostScene scene;
    QelAppendRecord(&scene->lightList, QelCreateLight()); // of no type yet
    QelSceneAddDefaultLights(scene.Get());
    const QelLight* sun = scene->lightList->next;
    ASSERT_TRUE(sun && sun->next);
    EXPECT_STREQ(sun->name, "Infinite Light 1");
    EXPECT_EQ(sun->intensity, 0.9f);
    EXPECT_EQ(sun->next->type, uint32_t(kQelLightImageBased));
    QelSceneAddDefaultLights(scene.Get());
    EXPECT_EQ(sun->next->next, nullptr);
}

TEST(DefaultContents, GroundPlaneBringsMaterialAndNode) {
    HostScene scene;
    scene.AddMaterial("first");
    scene.AddNode("other", 4);
    const QelBoundingBox9 box = {0, 1, 0.5f, 0, 1, 0.5f, 0, 1, 0.5f};
    QelSceneAddGroundPlane(scene.Get(), box);
    QelMesh* plane = QelSceneFindGroundPlane(*scene.Get());
    ASSERT_TRUE(plane);
    EXPECT_EQ(plane->face[0].materialID, 1);
    EXPECT_EQ(QelSceneGetGroundPlaneMaterial(*scene.Get()), scene->matPropList.first[1]);
    EXPECT_EQ(QelSceneFindGroundPlaneMaterial(scene.Get())->transparency, 0.4f);
    EXPECT_STREQ(scene->animationList->next->name, "Ground Plane");
    EXPECT_EQ(scene->animationList->next->nodeId, 5u);

    scene.Memory().FailAfter(3);
    EXPECT_THROW(QelSceneAddGroundPlane(scene.Get(), box), qel_exception);
    scene.Memory().FailAfter(-1);
    EXPECT_EQ(plane->next, nullptr);
}

TEST(DefaultContents, GroundPlaneKeepsItsLookToItself) {
    for (const int material : {0, 1}) { // of a scene without any
        HostScene scene;
        const QelMesh* box = scene.AddBox("box", 0, 1, material);
        QelSceneAddGroundPlane(scene.Get(), {0, 1, 0.5f, 0, 1, 0.5f, 0, 1, 0.5f});
        QelPrepareScene(scene.Get());
        const QelMaterial* look = QelSceneGetMaterial(scene.Get(), box->face[0].materialID);
        ASSERT_TRUE(look);
        EXPECT_FALSE(look->isGroundPlaneMaterial);
    }
}

struct Extent {
    QelVector3 minimum, maximum;
};

Extent Measure(const QelMesh& mesh) {
    return {
        {mesh.untransformedBBox.xMin, mesh.untransformedBBox.yMin, mesh.untransformedBBox.zMin},
        {mesh.untransformedBBox.xMax, mesh.untransformedBBox.yMax, mesh.untransformedBBox.zMax}};
}

TEST(GroundPlaneMesh, LiesUnderTheBox) {
    const QelBoundingBox9 unit = {0, 1, 0.5f, 0, 1, 0.5f, 0, 1, 0.5f};
    const QelBoundingBox9 flat = {0, 4, 2, 0, 3, 1.5f, 0, 0, 0};
    const float half = std::sqrt(1.5f), lift = std::sqrt(3.0f) * 0.0001f;
    const float thin = 5 / std::sqrt(2.0f) * 0.05f;
    const struct {
        const char* what;
        QelBoundingBox9 box;
        QelUpAxis up;
        bool square;
        Extent extent;
    } cases[] = {
        {"square",
         unit,
         kQelYUp,
         true,
         {{0.5f - half, 0, 0.5f - half}, {0.5f + half, 0, 0.5f + half}}},
        {"square, z up",
         unit,
         kQelZUp,
         true,
         {{0.5f - half, 0.5f - half, 0}, {0.5f + half, 0.5f + half, 0}}},
        {"outline", unit, kQelYUp, false, {{0, lift, 0}, {1, lift, 1}}},
        {"outline of a flat box", flat, kQelYUp, false, {{0, 0.0005f, -thin}, {4, 0.0005f, thin}}},
    };
    for (const auto& c : cases) {
        QelMesh* mesh = QelCreateGroundPlaneMesh(c.box, c.up, 1, 3, c.square);
        const Extent extent = Measure(*mesh);
        for (int axis = 0; axis < 3; ++axis) {
            EXPECT_NEAR(extent.minimum[axis], c.extent.minimum[axis], 1e-6f) << c.what;
            EXPECT_NEAR(extent.maximum[axis], c.extent.maximum[axis], 1e-6f) << c.what;
        }
        const QelVector3 up = c.up == kQelYUp ? QelVector3{0, 1, 0} : QelVector3{0, 0, 1};
        ASSERT_EQ(mesh->faces, 2);
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(mesh->face[i].materialID, 3);
            EXPECT_EQ(mesh->face[i].flags, kQelFaceShown);
            EXPECT_FLOAT_EQ(mesh->face[i].faceNormal.y, up.y) << c.what;
            EXPECT_FLOAT_EQ(mesh->face[i].faceNormal.z, up.z) << c.what;
        }
        EXPECT_TRUE(mesh->receiveShadows && !mesh->castShadows && mesh->shadowCatcher);
        EXPECT_EQ(mesh->tangents, 4);
        EXPECT_EQ(mesh->numEdges, 5);
        QelReleaseRecord(mesh);
    }
}

QelMesh* MakePlane() {
    return QelCreateGroundPlaneMesh({0, 1, 0, 0, 1, 0, 0, 1, 0}, kQelYUp, 16, 0, true);
}

TEST(GroundPlaneMesh, NeedsMemoryButNoExtent) {
    HostMemory memory;
    QelReleaseRecord(QelCreateGroundPlaneMesh({}, kQelYUp, 16, 0, true));
    int allocations = 0;
    for (QelErrorCode error = QEL_ERROR_MEMORY; error; ++allocations) {
        memory.FailAfter(allocations);
        error = ErrorOf([] { QelReleaseRecord(MakePlane()); });
        EXPECT_TRUE(error == QEL_ERROR_NONE || error == QEL_ERROR_MEMORY);
        EXPECT_EQ(memory.BlocksOut(), 0u) << allocations;
    }
    EXPECT_GT(allocations, 10);
}

TEST(GroundPlaneMesh, NeedsWorkingMemoryToo) {
    QelReleaseRecord(MakePlane()); // TBB never returns when its very first task finds no memory
    QelMesh* mesh = nullptr;
    int allocations = 0;
    for (; !mesh; ++allocations) {
        const FailingHeap heap(allocations);
        const QelErrorCode error = ErrorOf([&] { mesh = MakePlane(); });
        ASSERT_EQ(error, mesh ? QEL_ERROR_NONE : QEL_ERROR_MEMORY) << allocations;
    }
    EXPECT_GT(allocations, 1);
    QelReleaseRecord(mesh);
}

} // namespace
