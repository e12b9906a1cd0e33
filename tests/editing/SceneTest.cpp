#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "editing/animation/QelAnimationNodes.h"
#include "editing/contents/QelSceneFaces.h"
#include "editing/contents/QelSceneLifecycle.h"
#include "records/engine/QelErrorCode.h"
#include "scene/camera/QelCameras.h"
#include "scene/contents/QelSceneQueries.h"
#include "scene/frame/QelBoundRecord.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/material/QelMaterials.h"
#include "scene/mesh/QelMeshArrays.h"
#include "tests/base/LogCapture.h"
#include "tests/scene/HostMemory.h"

namespace {

// A scene as the host builds one: three meshes with 4, 0 and 6 faces, two materials, one camera,
// two lights and an animation node.
class SceneTest : public testing::Test {
protected:
    SceneTest() : fScene(QelCreateScene()) {
        for (int faces : {4, 0, 6}) {
            QelMesh* mesh =
                QelCreateMesh(("mesh" + std::to_string(faces)).c_str(), 8, faces, 0, 0, 0, 0);
            memset(mesh->meshID, 'a' + faces, 36);
            QelAppendRecord(&fScene->meshList, mesh);
        }
        SetMaterials({"steel", "wood"});
        strcpy(fScene->matPropList.first[1]->maps[4].map, "C:\\maps\\darkwood.png");

        QelCamera* camera = QelCreateCamera();
        strcpy(camera->name, "eye");
        camera->extension = QelAllocateZeroed<QelExtensionBlock>();
        QelAppendRecord(&fScene->cameraList, camera);
        QelAddPointLight(&fScene->lightList, {1, 2, 3}, {1, 1, 1}, false);
        QelAppendRecord(&fScene->lightList, QelCreateImageBasedLight(kQelYUp, {1, 1, 1}, false, 1));

        QelAnimation* node = QelCreateAnimation();
        strcpy(node->name, "joint");
        QelAnimationSetTrack(kQelPositionTrack, node, QelCreateAnimationTrack(0, 3));
        QelAppendRecord(&fScene->animationList, node);
    }
    ~SceneTest() override {
        QelKillScene(fScene);
        EXPECT_EQ(fMemory.BlocksOut(), 0u);
    }

    void SetMaterials(const std::vector<const char*>& names) {
        QelMaterialList& list = fScene->matPropList;
        list.first = static_cast<QelMaterial**>(operator new(names.size() * sizeof(void*)));
        list.last = list.capacityEnd = list.first + names.size();
        for (size_t i = 0; i < names.size(); ++i) {
            list.first[i] = QelCreateMaterial();
            strcpy(list.first[i]->name, names[i]);
        }
    }

    HostMemory fMemory;
    QelScene* fScene;
};

TEST_F(SceneTest, IsReleasedWithEverythingInIt) {
    fScene->host648 = QelAllocateZeroed<char>(10);
    fScene->auxiliaryLists = QelAllocateZeroed<QelSceneAuxiliaryLists>();
    QelAppendRecord(&fScene->auxiliaryLists->entry[3].list, QelAllocateZeroed<QelMeshNameNode>());
}

TEST_F(SceneTest, InitialisingKeepsTheMaterialsOnly) {
    QelScene* scene = QelCreateScene();
    strcpy(scene->sceneName, "My own");
    scene->upAxis = kQelZUp;
    scene->matPropList = fScene->matPropList;
    QelSceneInitGlobals(scene);
    EXPECT_STREQ(scene->sceneName, "Scene");
    EXPECT_EQ(scene->upAxis, kQelYUp);
    EXPECT_EQ(scene->host336, 30.0f);
    EXPECT_EQ(scene->matPropList.first, fScene->matPropList.first);
    scene->matPropList = {};
    QelFreeSceneRecord(scene);

    LogCapture log;
    QelSceneInitGlobals(nullptr);
    EXPECT_TRUE(log.Contains("There is no scene to initialise"));
}

TEST_F(SceneTest, FaceIdsRunOverAllMeshes) {
    const struct {
        uint32_t id;
        int mesh, face;
    } cases[] = {{0, 0, 0}, {3, 0, 3}, {5, 2, 1}};
    for (const auto& c : cases) {
        const auto place = QelSceneFindFace(*fScene, c.id);
        ASSERT_TRUE(place) << c.id;
        EXPECT_EQ(place->meshIndex, c.mesh) << c.id;
        EXPECT_EQ(&place->Face(), &QelSceneGetMeshByIndex(*fScene, c.mesh)->face[c.face]) << c.id;
    }
    EXPECT_FALSE(QelSceneFindFace(*fScene, 10));
}

TEST_F(SceneTest, FindsThingsByNameAndId) {
    EXPECT_EQ(QelSceneCountMeshes(*fScene), 3);
    EXPECT_EQ(QelSceneFindMeshIndexByName(*fScene, "mesh0"), 1);
    EXPECT_EQ(QelSceneFindMeshIndexByName(*fScene, "mesh"), 3); // none
    const std::string id(36, 'a' + 6);
    EXPECT_EQ(QelSceneFindMeshIndexById(*fScene, (id + " and more").c_str()), 2);
    EXPECT_EQ(QelSceneFindObjectById(*fScene, id.c_str()), QelSceneGetMeshByIndex(*fScene, 2));

    EXPECT_EQ(QelSceneFindMaterialIndexByName(fScene, "wood"), 1);
    EXPECT_EQ(QelSceneFindMaterialIndexByName(fScene, "woo"), -1);
    EXPECT_EQ(QelSceneFindMaterialIndexByName(fScene, nullptr), 0);
    EXPECT_EQ(QelSceneGetMaterial(fScene, 2), nullptr);
    EXPECT_EQ(QelSceneGetMaterial(fScene, -1), nullptr);

    EXPECT_EQ(QelSceneFindObjectByName(*fScene, "eye"), fScene->cameraList);
    EXPECT_EQ(QelSceneFindObjectByName(*fScene, "wood"), fScene->matPropList.first[1]);
    EXPECT_EQ(QelFindImageBasedLight(&fScene->lightList), fScene->lightList->next);
}

TEST_F(SceneTest, FindsTextures) {
    const auto place = QelSceneFindTextureMap(*fScene, "wood.png");
    ASSERT_TRUE(place);
    EXPECT_STREQ(place->Map().map, "C:\\maps\\darkwood.png");
    EXPECT_EQ(place->slot, 4);
    EXPECT_EQ(place->material, fScene->matPropList.first[1]);
    EXPECT_FALSE(QelSceneFindTextureMap(*fScene, "a name as long as none of them.png"));

    LogCapture log;
    QelSceneGetMeshByIndex(*fScene, 2)->face[0].materialID = 1;
    EXPECT_EQ(QelSceneFindMeshUsingTexture(*fScene, "C:\\maps\\darkwood.png", 4),
              QelSceneGetMeshByIndex(*fScene, 2));
    EXPECT_TRUE(log.Contains("Bad Mesh: No faces!"));
    EXPECT_EQ(QelSceneFindMeshUsingTexture(*fScene, "C:\\maps\\darkwood.png", 32), nullptr);
    EXPECT_TRUE(log.Contains("Bad Texture Type Index!"));
}

TEST_F(SceneTest, TransparencyOfAMaterialOutsideTheListIsReported) {
    EXPECT_TRUE(QelSceneMaterialIsTransparent(*fScene, 1)); // has an opacity map
    EXPECT_FALSE(QelSceneMaterialIsTransparent(*fScene, 0));
    for (int index : {-1, 2}) {
        LogCapture log;
        EXPECT_FALSE(QelSceneMaterialIsTransparent(*fScene, index));
        EXPECT_FALSE(log.IsEmpty());
    }
}

TEST_F(SceneTest, RemovesTheFirstMatch) {
    using enum QelRecordKind;
    QelMesh* second = fScene->meshList->next;
    QelRemoveRecordByName(&fScene->meshList, Mesh, *fScene->meshList);
    EXPECT_EQ(fScene->meshList, second);

    QelRemoveRecordById(&fScene->meshList, Mesh, std::string(36, 'a' + 6).c_str());
    EXPECT_EQ(second->next, nullptr);
    QelRemoveRecordById(&fScene->meshList, Mesh, "no such id");
    EXPECT_EQ(QelSceneCountMeshes(*fScene), 1);

    QelRemoveRecordByName(&fScene->animationList, AnimationNode, *fScene->animationList);
    EXPECT_EQ(fScene->animationList, nullptr);

    LogCapture log;
    QelRemoveRecordByName(&fScene->lightList, Material, *fScene->lightList);
    EXPECT_TRUE(log.Contains("This function should not be used with materials!"));
    EXPECT_TRUE(fScene->lightList);
}

TEST_F(SceneTest, DroppingDerivedDataKeepsTheGeometry) {
    QelMesh* mesh = fScene->meshList;
    mesh->normals = mesh->triangles = 2;
    mesh->normal = QelAllocateZeroed<QelVector3>(2);
    mesh->triangle = QelAllocateZeroed<uint32_t>(6);
    mesh->edge = QelAllocateZeroed<QelMeshEdge>(2);
    QelSceneReleaseDerivedMeshData(fScene);
    EXPECT_TRUE(!mesh->normal && !mesh->triangle && !mesh->edge && !mesh->normals);
    EXPECT_TRUE(mesh->vertex && mesh->face);
    EXPECT_EQ(mesh->face[3].halfEdgeIndexes[1], kQelNoHalfEdge);
}

TEST_F(SceneTest, TellsPointCloudsAndVolumes) {
    EXPECT_TRUE(QelSceneHasPointsOrSeveralMeshes(*fScene));
    EXPECT_FALSE(QelSceneIsVolume(fScene));
    fScene->meshList->isVolume = 1;
    EXPECT_TRUE(QelSceneIsVolume(fScene));
    fScene->meshList->isVolume = 2;
    EXPECT_FALSE(QelSceneIsVolume(fScene));
    fScene->meshList->face[2].numPoints = 7;
    EXPECT_EQ(QelSceneGetMaxFacePointCount(*fScene), 7);
    EXPECT_EQ(QelSceneGetVertexBufferSize(*fScene), 3u * 8 * 14 * 4);
}

// A host that unloads a mesh keeps its counts.
TEST_F(SceneTest, AsksNoMeshForFacesThatItLacks) {
    QelMesh* mesh = fScene->meshList;
    QelMeshFace* faces = std::exchange(mesh->face, nullptr);
    EXPECT_EQ(QelSceneFindFace(*fScene, 0)->meshIndex, 2);
    QelSceneGetMaxFacePointCount(*fScene);
    LogCapture log;
    QelSceneFindMeshUsingTexture(*fScene, "no such file", 0);
    EXPECT_TRUE(log.Contains("Bad Mesh: No faces!"));
    mesh->face = faces;
}

} // namespace
