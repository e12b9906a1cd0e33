#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "HostDisplayList.h"
#include "scene/displaylist/QelBits.h"
#include "scene/displaylist/QelDLBounds.h"
#include "scene/displaylist/QelDLFaces.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "tests/base/LogCapture.h"

namespace {

TEST(DisplayListWalk, GoesLevelByLevel) {
    HostDisplayList list;
    QelDLNode* a = list.Add(list.Root(), QelDLGroupNode);
    QelDLNode* b = list.Add(list.Root(), QelDLGroupNode);
    QelDLNode* b1 = list.Add(b, QelDLGroupNode);
    QelDLNode* a1 = list.Add(a, QelDLGroupNode);
    QelDLNode* a2 = list.Add(a, QelDLGroupNode);
    QelDLNode* a11 = list.Add(a1, QelDLGroupNode);

    const auto walk = [](QelDLNode* start) {
        std::vector<QelDLNode*> nodes;
        for (QelDLNode* node : QelDLWalk(start))
            nodes.push_back(node);
        return nodes;
    };
    EXPECT_EQ(walk(list.Root()), (std::vector{list.Root(), a, b, a1, a2, b1, a11}));
    EXPECT_EQ(walk(a), (std::vector{a, a1, a2, a11})) << "the start's siblings aren't visited";
    EXPECT_TRUE(walk(nullptr).empty());

    QelDLNode* parent = a11;
    for (int i = 0; i < 3000; ++i)
        parent = list.Add(parent, QelDLGroupNode);
    EXPECT_EQ(walk(list.Root()).size(), 3007u);
}

TEST(DisplayListFaces, AreNumberedAcrossMeshes) {
    HostDisplayList list;
    QelDLNode* first = list.AddMesh(list.Root(), 10);
    list.AddMesh(list.Root(), 0);
    list.Add(list.Root(), QelDLCameraNode);
    QelDLNode* second = list.AddMesh(first, 5);

    const auto place = QelDLFindFace(list.Root(), 12);
    ASSERT_TRUE(place);
    EXPECT_EQ(place->node, second);
    EXPECT_EQ(&place->Face(), &second->mesh->face[2]);
    EXPECT_EQ(QelDLFindFace(list.Root(), 9)->mesh, first->mesh);
    EXPECT_FALSE(QelDLFindFace(list.Root(), 15));
    EXPECT_FALSE(QelDLFindFace(list.Root(), -1));

    EXPECT_EQ(QelDLCountFaces(*list.Get()), 15);
    first->mesh->faces = second->mesh->faces = 1 << 30;
    LogCapture log;
    EXPECT_EQ(QelDLCountFaces(*list.Get()), 0x7FFFFFFF);
    EXPECT_TRUE(log.Contains("exceeds the limits of int32 type"));
}

TEST(DisplayListFaces, AreShownWhereTheirBitIsSet) {
    HostDisplayList list;
    QelDLNode* node = list.AddMesh(list.Root(), 2);
    const QelMesh& mesh = *node->mesh;
    mesh.face[1].flags = 0;
    EXPECT_TRUE(QelDLIsMeshFaceVisible(mesh, 0, node));
    EXPECT_FALSE(QelDLIsMeshFaceVisible(mesh, 1, nullptr));

    uint8_t bits = 0;
    QelSetBit(1, true, &bits);
    QelDLVisibility visibility = {QelDLFaceVisibility, 0, {}, &bits};
    list.Override(node)->visibility = &visibility;
    EXPECT_FALSE(QelDLIsMeshFaceVisible(mesh, 0, node));
    EXPECT_TRUE(QelDLIsMeshFaceVisible(mesh, 1, node));

    LogCapture log;
    EXPECT_FALSE(QelDLIsMeshFaceVisible(mesh, 2, node));
    EXPECT_TRUE(log.Contains("The mesh has no such face"));
}

TEST(DisplayListNodes, RenderFlagsFollowTheOverrides) {
    HostDisplayList list;
    QelDLNode* node = list.AddMesh(list.Root(), 1);
    EXPECT_EQ(QelDLGetNodeRenderFlags(node), QEL_DL_CASTS_SHADOWS | QEL_DL_RECEIVES_SHADOWS);

    const struct {
        QelDLShadowSettings shadows;
        uint32_t flags;
    } cases[] = {
        {{0, 1, 1, 0, 1}, 18}, {{1, 1, 1, 0, 1}, 14}, {{1, 1, 1, 0, 0}, 12}, {{0, 0, 0, 0, 1}, 0}};
    QelDLShadowSettings shadows;
    list.Override(node)->shadowSettings = &shadows;
    for (const auto& c : cases) {
        shadows = c.shadows;
        EXPECT_EQ(QelDLGetNodeRenderFlags(node), c.flags);
        EXPECT_EQ(QelDLIsNodeVisible(node), !c.shadows.shadowCatcher);
    }
    // Without them the mesh itself tells.
    node->overrides->shadowSettings = nullptr;
    EXPECT_TRUE(QelDLIsNodeVisible(node));
    node->mesh->shadowCatcher = 1;
    EXPECT_FALSE(QelDLIsNodeVisible(node));

    QelDLVisibility hidden = {QelDLNodeVisibility, 0, {}, nullptr};
    node->overrides->visibility = &hidden;
    EXPECT_EQ(QelDLGetNodeRenderFlags(node), QEL_DL_HIDDEN);
    EXPECT_FALSE(QelDLIsNodeVisible(node));
    EXPECT_TRUE(QelDLIsNodeVisible(nullptr));
}

TEST(DisplayListNodes, GroundPlaneAndLightsAreFound) {
    HostDisplayList list;
    EXPECT_EQ(QelDLGetVisibleGroundPlaneMesh(list.Get()), nullptr);
    list.AddMesh(list.Root(), 1);
    QelDLNode* ground = list.AddMesh(list.Root(), 1);
    ground->mesh->meshKind = kQelMeshGroundPlane;
    EXPECT_EQ(QelDLGetVisibleGroundPlaneMesh(list.Get()), ground->mesh);
    ground->mesh->hidden = 1;
    EXPECT_EQ(QelDLGetVisibleGroundPlaneMesh(list.Get()), nullptr);
    QelDLVisibility shown = {QelDLNodeVisibility, 1, {}, nullptr};
    list.Override(ground)->visibility = &shown;
    EXPECT_EQ(QelDLGetVisibleGroundPlaneMesh(list.Get()), ground->mesh);

    const QelDLNode* spot = list.AddLight(list.Root(), kQelLightSpot);
    const QelDLNode* image = list.AddLight(ground, kQelLightImageBased);
    EXPECT_EQ(QelDLFindImageBasedLight(list.Get()), image->light);
    EXPECT_EQ(QelDLGetSurroundingsNode(list.Get()), image);
    const QelDLNode* last = list.AddLight(ground, kQelLightImageBased);
    EXPECT_EQ(QelDLFindImageBasedLight(list.Get()), image->light);
    EXPECT_EQ(QelDLGetSurroundingsNode(list.Get()), last);
    EXPECT_EQ(QelDLGetLight(list.Get(), 0), spot->light);
    EXPECT_EQ(QelDLGetLight(list.Get(), 1), image->light);
    EXPECT_EQ(QelDLGetLight(list.Get(), 3), nullptr);
}

TEST(DisplayListMaterials, AreFoundById) {
    HostDisplayList list;
    EXPECT_EQ(QelDLFindMaterialByID(list.Get(), nullptr), -1);
    const QelMaterial wanted = *list.AddMaterial('a');
    QelMaterial* ground = list.AddMaterial('b');
    EXPECT_EQ(QelDLGetMaterialCount(*list.Get()), 2);
    EXPECT_EQ(QelDLGetMaterial(list.Get(), 1), ground);
    EXPECT_EQ(QelDLGetMaterial(list.Get(), 2), nullptr);
    EXPECT_EQ(QelDLGetMaterial(list.Get(), -1), nullptr);
    EXPECT_EQ(QelDLFindMaterialByID(list.Get(), &wanted), 0);
    EXPECT_EQ(QelDLFindMaterialIndexByIDString(list.Get(), std::string(36, 'b').c_str()), 1);
    EXPECT_EQ(QelDLFindMaterialIndexByIDString(list.Get(), std::string(36, 'c').c_str()), 0);

    EXPECT_EQ(QelDLGetGroundPlaneMaterialIndex(list.Get()), -1);
    EXPECT_FALSE(QelDLGetGroundPlaneIBLTextureKey(list.Get()));
    ground->isGroundPlaneMaterial = 1;
    strcpy(ground->maps[QelImageBasedLightingMap].map, "sky.hdr");
    ground->maps[QelImageBasedLightingMap].textureID = 12;
    EXPECT_EQ(QelDLGetGroundPlaneMaterial(list.Get()), ground);
    const auto key = QelDLGetGroundPlaneIBLTextureKey(list.Get());
    ASSERT_TRUE(key);
    EXPECT_EQ(key->fQuillmereID, 12);
    EXPECT_FALSE(QelDLGetGroundPlaneEnvironmentKey(list.Get()));

    QelMesh mesh = {};
    uint32_t used[] = {1};
    mesh.numFaceMaterials = 1;
    mesh.faceMaterials = used;
    EXPECT_EQ(QelDLCountMeshTextureMaps(*list.Get(), mesh), 1u);
    used[0] = 0;
    EXPECT_EQ(QelDLCountMeshTextureMaps(*list.Get(), mesh), 0u);
    list.Get()->materials.first[0] = nullptr;
    EXPECT_EQ(QelDLCountMeshTextureMaps(*list.Get(), mesh), 0u);
    mesh.faceMaterials = nullptr;
    EXPECT_EQ(QelDLCountMeshTextureMaps(*list.Get(), mesh), 0u);

    LogCapture log;
    EXPECT_EQ(QelDLGetGroundPlaneMaterial(nullptr), nullptr);
    EXPECT_TRUE(log.Contains("There is no display list"));
}

TEST(DisplayListBounds, HoldWhatTheMaskSelects) {
    HostDisplayList list;
    QelDLNode* group = list.Add(list.Root(), QelDLGroupNode);
    QelDLNode* near = list.AddMesh(group, 1);
    QelDLNode* far = list.AddMesh(group, 1);
    far->matrix[12] = 10;
    far->mesh->castShadows = 0;
    list.AddMesh(group, 1)->mesh->meshKind = kQelMeshGroundPlane;
    const QelMatrix doubled = Scaling({2, 2, 2});
    const auto measure = [&](uint32_t mask) {
        return QelDLComputeBoundingBox(list.Get(), doubled, mask);
    };
    EXPECT_EQ(measure(QEL_DL_RECEIVES_SHADOWS).min.x, 0);
    EXPECT_EQ(measure(QEL_DL_RECEIVES_SHADOWS).max.x, 22);
    EXPECT_EQ(measure(QEL_DL_RECEIVES_SHADOWS).Corner(7).y, 2);
    EXPECT_EQ(measure(QEL_DL_CASTS_SHADOWS).max.x, 2);
    EXPECT_FALSE(measure(QEL_DL_CATCHES_SHADOWS).IsValid());

    group->matrix = doubled;
    const auto measureNodes = [](const std::vector<QelDLNode*>& nodes) {
        return QelDLComputeGroupBoundingBox(nodes);
    };
    EXPECT_NEAR(measureNodes({group, near, far})->max.x, 5.5f, 1e-5f);
    EXPECT_EQ(measureNodes({group})->max.x, 0);
    LogCapture log;
    EXPECT_FALSE(measureNodes({near, far}));
    EXPECT_TRUE(log.Contains("Passed node is not a group Node!"));
}

TEST(DisplayListBounds, LightsFadeOverTheGeometry) {
    HostDisplayList list;
    list.AddMesh(list.Root(), 1);
    QelLight* light = list.AddLight(list.Root(), kQelLightPoint)->light;
    light->transform[14] = 3;
    QelDLFitLightAttenuation(light, list.Get(), kQelIdentity);
    EXPECT_FLOAT_EQ(light->attenuationInner, 2);
    EXPECT_FLOAT_EQ(light->attenuationOuter, std::sqrt(11.0f));
}

} // namespace
