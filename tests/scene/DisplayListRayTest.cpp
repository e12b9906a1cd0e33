#include <gtest/gtest.h>

#include <cmath>

#include "HostDisplayList.h"
#include "math/QelVector.h"
#include "scene/displaylist/QelDLRays.h"
#include "scene/displaylist/QelDLSceneBounds.h"
#include "scene/lights/QelLights.h"

namespace {

// Two triangles facing the z axis, at z = 2 and z = 5, and a light at the origin.
class DisplayListRayTest : public testing::Test {
protected:
    DisplayListRayTest() {
        for (float z : {5.0f, 2.0f}) {
            QelDLNode* node = fList.AddMesh(fList.Root(), 1);
            QelMesh* mesh = node->mesh;
            mesh->vertices = 3;
            mesh->vertex = fPositions;
            mesh->triangles = 1;
            mesh->triangle = fCorners;
            mesh->untransformedBBox = {-1, 1, 0, -1, 1, 0, 0, 0, 0};
            mesh->face[0].numPoints = 3;
            mesh->face[0].points = fCorners;
            node->matrix[14] = z;
        }
        fLight = fList.AddLight(fList.Root(), kQelLightPoint)->light;
    }

    HostDisplayList fList;
    QelVector3 fPositions[3] = {{-1, -1, 0}, {1, -1, 0}, {0, 1, 0}};
    uint32_t fCorners[3] = {0, 1, 2};
    QelLight* fLight;
    const QelBoundingBox9 fSceneBox = {-1, 1, 0, -1, 1, 0, 0, 5, 2.5f};
};

TEST_F(DisplayListRayTest, HitsTheNearestMesh) {
    const float4 origin(0, 0, 0, 1);
    const auto hit = QelDLIntersectRayNearest(fList.Root(), origin, float4(0, 0, 1, 0));
    ASSERT_TRUE(hit);
    EXPECT_FLOAT_EQ(hit->z, 2);
    EXPECT_FALSE(QelDLIntersectRayNearest(fList.Root(), origin, float4(1, 0, 0.1f, 0)));
}

TEST_F(DisplayListRayTest, LightsReachOnlyWhatStandsFree) {
    const auto shadowing = [&](float z) {
        return QelDLCollectShadowingLights(*fList.Get(), float4(0, 0, z, 1), fSceneBox).size();
    };
    fLight->intensity = 5e6f;
    EXPECT_EQ(shadowing(5), 1u);
    EXPECT_EQ(fLight->intensity, 5e6f) << "the host's light stays as bright as it was";
    EXPECT_EQ(shadowing(2), 0u) << "a surface doesn't shadow itself";
    EXPECT_EQ(shadowing(1), 0u);
}

// An infinite light stands far off, and the faces of a good model are small.
TEST_F(DisplayListRayTest, FineSurfacesStandInTheLight) {
    constexpr int kSide = 60;
    std::vector<QelVector3> positions;
    std::vector<uint32_t> corners;
    for (int i = 0; i <= kSide; ++i) {
        for (int j = 0; j <= kSide; ++j) {
            const float x = i / float(kSide), y = j / float(kSide);
            positions.push_back({x, y, 0.05f * std::sin(9 * x) * std::sin(7 * y)});
        }
    }
    for (uint32_t i = 0; i < kSide; ++i) {
        for (uint32_t j = 0; j < kSide; ++j) {
            const uint32_t a = i * (kSide + 1) + j, b = a + kSide + 1;
            corners.insert(corners.end(), {a, b, b + 1, a, b + 1, a + 1});
        }
    }
    HostDisplayList list;
    QelMesh* mesh = list.AddMesh(list.Root(), 0)->mesh;
    mesh->vertex = positions.data();
    mesh->vertices = int32_t(positions.size());
    mesh->triangle = corners.data();
    mesh->triangles = int32_t(corners.size() / 3);
    mesh->untransformedBBox = {0, 1, 0.5f, 0, 1, 0.5f, -0.05f, 0.05f, 0};
    QelLight light = {};
    light.type = kQelLightInfinite;
    light.transform = kQelIdentity;
    const QelVector3 position = {0, 0, 0}, target = {0.3f, -0.5f, -1};
    QelLightSetPositionAndTarget(&light, &position, &target);

    const QelBoundingBox9 sceneBox = {-100, 100, 0, -100, 100, 0, -100, 100, 0};
    int shadowed = 0;
    for (size_t i = 0; i < corners.size(); i += 3 * 37) {
        const QelVector3 centre =
            (positions[corners[i]] + positions[corners[i + 1]] + positions[corners[i + 2]]) / 3;
        shadowed += QelDLIsPointShadowedFromLight(list.Root(), ToPoint(centre), light, sceneBox);
    }
    EXPECT_EQ(shadowed, 0);
}

TEST_F(DisplayListRayTest, WhatLiesBehindALightThrowsNoShadow) {
    const float4 light(0, 0, 4, 1), toPoint(0, 0, 1, 0), point(0, 0, 9, 1);
    EXPECT_TRUE(QelDLIntersectRayNearest(fList.Root(), light, toPoint));
    fList.Root()->firstChild->matrix[14] = 20;
    EXPECT_FALSE(QelDLFindOccluder(fList.Root(), point, light, toPoint, fSceneBox));
    fList.Root()->firstChild->matrix[14] = 8;
    const auto hit = QelDLFindOccluder(fList.Root(), point, light, toPoint, fSceneBox);
    ASSERT_TRUE(hit);
    EXPECT_FLOAT_EQ(hit->z, 8);
}

TEST_F(DisplayListRayTest, SkinnedMeshesAreHitInTheirPose) {
    // One bone takes the nearer triangle 100 units along x, far out of its own box.
    QelMeshBone bone = {};
    QelMatrix pose = Translation({100, 0, 0});
    QelDLBoneInformation information = {&pose};
    QelDLNode* node = fList.Root()->firstChild->nextSibling;
    node->mesh->numBones = 1;
    node->mesh->bones = &bone;
    node->boneInformation = &information;

    const auto depthAt = [&](float x) {
        const float4 forward(0, 0, 1, 0);
        const auto hit = QelDLIntersectRayNearest(fList.Root(), float4(x, 0, 0, 1), forward);
        return hit ? hit->z : 0;
    };
    EXPECT_FLOAT_EQ(depthAt(100), 2);
    EXPECT_FLOAT_EQ(depthAt(0), 5) << "where the triangle was";

    QelScene scene = {};
    QelDLComputeSceneBoundingBox(fList.Root(), &scene);
    EXPECT_EQ(scene.globalBoundingBox.xMin, -1);
    EXPECT_EQ(scene.globalBoundingBox.xMax, 101);
}

TEST_F(DisplayListRayTest, SceneBoxHoldsAllMeshes) {
    QelDLNode* instance = fList.AddMesh(fList.Root(), 0);
    instance->mesh->isInstance = 1;
    instance->mesh->instanceSource = fList.Root()->firstChild->mesh;
    instance->matrix[12] = 10;
    QelScene scene = {};
    QelDLComputeSceneBoundingBox(fList.Root(), &scene);
    EXPECT_EQ(scene.globalBoundingBox.xMax, 11);
    EXPECT_EQ(scene.globalBoundingBox.zMin, 0);
    EXPECT_EQ(scene.globalBoundingBox.zMax, 5);
    EXPECT_EQ(scene.globalBoundingBox.zCentre, 2.5f);

    EXPECT_EQ(QelDLComputeWorldBoundingBox(fList.Root(), Scaling({2, 2, 2})).zMax, 10);

    QelDLNode* const nodes[] = {fList.Root(), fList.Root()->firstChild};
    const auto around = QelDLComputeNodesBoundingBox(nodes, Scaling({3, 3, 3}));
    ASSERT_TRUE(around);
    EXPECT_EQ(around->min.z, 15);
    EXPECT_EQ(around->max.x, 3);
}

} // namespace
