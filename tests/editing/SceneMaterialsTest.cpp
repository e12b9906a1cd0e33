#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "editing/operations/QelSkeletonRoots.h"
#include "editing/operations/QelTextureNames.h"
#include "scene/contents/QelSceneQueries.h"
#include "tests/base/LogCapture.h"
#include "tests/scene/HostScene.h"

namespace {

std::vector<std::string> Names(HostScene* scene) {
    std::vector<std::string> names;
    for (const QelMaterial* material : (*scene)->matPropList)
        names.push_back(material->name);
    return names;
}

std::vector<int> FaceMaterials(const QelMesh& mesh) {
    std::vector<int> materials;
    for (int i = 0; i < mesh.faces; ++i)
        materials.push_back(mesh.face[i].materialID);
    return materials;
}

void SetMaterials(QelMesh* mesh, const std::vector<int>& materials) {
    for (int i = 0; i < mesh->faces; ++i)
        mesh->face[i].materialID = materials[i];
}

using Strings = std::vector<std::string>;
using Ints = std::vector<int>;

TEST(SceneMaterials, AreAddedOnceAndRemoved) {
    HostScene scene;
    QelMaterial* wood = scene.AddMaterial("wood");
    scene.AddMaterial("steel");
    EXPECT_EQ(QelSceneAddMaterial(scene.Get(), "wood"), wood);
    for (char letter = 'a'; letter < 'k'; ++letter)
        scene.AddMaterial(std::string(1, letter).c_str());
    EXPECT_EQ(Names(&scene).size(), 12u);
    wood->extension = QelAllocateZeroed<QelExtensionBlock>();
    QelSceneRemoveMaterialAt(scene.Get(), 0);
    QelSceneRemoveMaterialAt(scene.Get(), 11);
    QelMaterialListRemoveByName(&scene->matPropList, "c");
    memset(scene->matPropList.first[1]->id, 'x', 36);
    QelMaterialListRemoveById(&scene->matPropList, std::string(36, 'x').c_str());
    EXPECT_EQ(Names(&scene), (Strings{"steel", "b", "d", "e", "f", "g", "h", "i", "j"}));
}

TEST(SceneMaterials, AreFoundByNamesThatAreTooLong) {
    HostScene scene;
    const std::string name(300, 'x');
    QelMaterial* material = scene.AddMaterial(name.c_str());
    EXPECT_EQ(QelSceneAddMaterial(scene.Get(), name.c_str()), material);
    QelMaterialListRemoveByName(&scene->matPropList, name.c_str());
    EXPECT_EQ(QelSceneGetMaterialCount(*scene.Get()), 0);
}

TEST(SceneMaterials, MergeFromEightDuplicatesOn) {
    for (int duplicates : {7, 8}) {
        HostScene scene;
        scene.AddMaterial("other", 1);
        for (int i = 0; i <= duplicates; ++i)
            scene.AddMaterial(("same" + std::to_string(i)).c_str());
        scene.AddMaterial("last", 2);
        const int last = duplicates + 2;
        QelMesh* mesh = scene.AddBox("box", 0, 1);
        SetMaterials(mesh, {0, 1, 2, duplicates, last, -1});
        QelSceneMergeDuplicateMaterials(scene.Get());
        if (duplicates == 7) {
            EXPECT_EQ(Names(&scene).size(), 10u);
            continue;
        }
        EXPECT_EQ(Names(&scene), (Strings{"other", "same0", "last"}));
        EXPECT_EQ(FaceMaterials(*mesh), (Ints{0, 1, 1, 1, 2, -1}));
    }
}

TEST(SceneMaterials, UnusedOnesGoAndFacesFollow) {
    HostScene scene;
    for (const char* name : {"a", "b", "c", "ground", "d"})
        scene.AddMaterial(name);
    scene->matPropList.first[3]->isGroundPlaneMaterial = 1;
    QelMesh* mesh = scene.AddBox("box", 0, 1);
    SetMaterials(mesh, {4, 1, 4, 1, 1, 4});
    mesh->numFaceMaterials = 1;
    mesh->faceMaterials = QelAllocateArray<uint32_t>(1);
    mesh->faceMaterials[0] = 4;
    QelSceneRemoveUnusedMaterials(scene.Get());
    EXPECT_EQ(Names(&scene), (Strings{"b", "ground", "d"}));
    EXPECT_EQ(FaceMaterials(*mesh), (Ints{2, 0, 2, 0, 0, 2}));
    EXPECT_EQ(mesh->faceMaterials[0], 2u);

    const uint32_t* secondOfMaterial0 = mesh->face[3].points;
    QelSceneSortFacesByMaterial(scene.Get());
    EXPECT_EQ(FaceMaterials(*mesh), (Ints{0, 0, 0, 2, 2, 2}));
    EXPECT_EQ(mesh->face[1].points, secondOfMaterial0);
}

TEST(SceneMaterials, NamesBecomeUnique) {
    HostScene scene;
    const std::string longName(255, 'z');
    std::vector<QelMaterial*> materials;
    for (const std::string& name : {std::string("B"), std::string("A"), std::string("B"),
                                    std::string("A"), std::string("B 1"), longName, longName}) {
        QelMaterial* material = scene.AddMaterial(std::to_string(materials.size()).c_str());
        strcpy(material->name, name.c_str());
        materials.push_back(material);
    }
    QelAnimation* node = scene.AddNode("A", 1);
    strcpy(node->secondName, "A");
    materials.push_back(nullptr); // as in a host's list
    QelMakeMaterialNamesUnique(&materials, scene.Get());
    EXPECT_TRUE(materials.empty());
    Strings names = Names(&scene);
    std::sort(names.begin(), names.end());
    const std::string cutName = longName.substr(2) + " 3";
    EXPECT_EQ(names, (Strings{"A", "A 0", "B", "B 1", "B 2", cutName, longName}));
    EXPECT_STREQ(node->name, "A 0");
    EXPECT_STREQ(node->secondName, "A 0");
}

TEST(TextureNames, ExtensionsAndReplacements) {
    HostScene scene;
    QelMaterial* material = scene.AddMaterial("m");
    const auto extend = [&](const char* name, const char* extension) {
        strcpy(material->maps[3].map, name);
        QelSceneSetTextureExtensions(scene.Get(), extension);
        return std::string(material->maps[3].map);
    };
    EXPECT_EQ(extend("wood", nullptr), "wood.qmd");
    EXPECT_EQ(extend("wood.png", nullptr), "wood.png");
    EXPECT_EQ(extend("wood.png", "tif"), "wood.tif");
    EXPECT_EQ(extend("wood", "tif"), "wood.tif");
    EXPECT_EQ(extend("maps.v2/wood", "tif"), "maps.v2/wood.tif");

    int slot = -1;
    EXPECT_EQ(QelSceneReplaceTextureName(scene.Get(), "stone", "new", &slot), nullptr);
    EXPECT_EQ(QelSceneReplaceTextureName(scene.Get(), "woo", "new", &slot), material);
    EXPECT_EQ(slot, 3);
    EXPECT_STREQ(material->maps[3].map, "new");
    EXPECT_FALSE(material->maps[0].map[0]);
}

TEST(SkeletonRoots, TieMeshesAndBonesTogether) {
    HostScene scene;
    for (const char* name : {"body", "coat", "lost"}) {
        QelMesh* mesh = scene.AddBox(name, 0, 1);
        mesh->numBones = 1;
        mesh->bones = QelAllocateZeroed<QelMeshBone>();
        if (!strcmp(name, "lost")) continue;
        auto* bone = QelAllocateZeroed<QelMeshNameNode>();
        strcpy(bone->name, "foot");
        QelAppendRecord(&mesh->boneNameList, bone);
    }
    QelAnimation* hip = scene.AddNode("hip", 5);
    scene.AddNode("leg", 6, 5);
    scene.AddNode("foot", 7, 6);
    QelAnimation* body = scene.AddNode("body", 8, 99); // its parent doesn't exist

    LogCapture log;
    QelSceneBuildSkeletonRoots(scene.Get());
    EXPECT_TRUE(log.Contains("This skeleton does not have any bone roots"));
    const QelAnimation* skeleton = QelFindRecordByName(&scene->animationList, "lost_Skeleton");
    ASSERT_TRUE(skeleton);
    EXPECT_EQ(skeleton->nodeType, 7u);
    EXPECT_EQ(skeleton->nodeId, 11u);
    EXPECT_EQ(hip->parentId, skeleton->nodeId);
    EXPECT_EQ(body->parentId, skeleton->nodeId);
    EXPECT_EQ(QelFindRecordByName(&scene->animationList, "coat")->parentId, skeleton->nodeId);

    QelSceneBuildSkeletonRoots(scene.Get()); // there is one already
    QelSceneRemoveSkeletonNodes(scene.Get());
    EXPECT_EQ(QelFindRecordByName(&scene->animationList, "lost_Skeleton"), nullptr);
    EXPECT_EQ(hip->parentId, kQelNoAnimationParent);

    hip->parentId = 7; // a circle: it is left alone
    QelSceneBuildSkeletonRoots(scene.Get());
    EXPECT_EQ(hip->parentId, 7u);
    EXPECT_TRUE(QelFindRecordByName(&scene->animationList, "lost_Skeleton"));
}

} // namespace
