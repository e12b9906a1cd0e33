#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "HostScene.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/contents/QelSceneBounds.h"
#include "tests/base/LogCapture.h"

namespace {

// Seen from (0, 0, 10) by a camera of 42 degrees.
QelSceneDepth Compute(HostScene* scene, bool orthographic, bool withGround, float z = 10) {
    const QelBoundingBox9& box = (*scene)->globalBoundingBox;
    return QelSceneComputeNearFarPlanes(*scene->Get(), kQelIdentity, Extent(box),
                                        {{0, 0, z, 0, 0, 0}, orthographic, 42},
                                        withGround ? &box : nullptr);
}

TEST(SceneBounds, ClipPlanesHoldTheScene) {
    HostScene scene;
    scene.AddBox("box", -1, 1);
    EXPECT_TRUE(QelSceneComputeBoundingBox(scene.Get()));

    const float reach = 1.6f * std::sqrt(3.0f);
    QelSceneDepth planes = Compute(&scene, false, false);
    EXPECT_FLOAT_EQ(planes.distance, 10);
    EXPECT_FLOAT_EQ(planes.farPlane, 10 + reach);
    EXPECT_FLOAT_EQ(planes.nearPlane,
                    std::cos(21 * std::numbers::pi_v<float> / 180) * (10 - reach));

    planes = Compute(&scene, true, false, 1);
    EXPECT_FLOAT_EQ(planes.nearPlane, 1 - reach) << "an orthographic plane may lie behind the eye";
    planes = Compute(&scene, false, false, 1);
    EXPECT_FLOAT_EQ(planes.nearPlane, planes.farPlane / 16000) << "whatever the scene's size";
    planes = Compute(&scene, false, false, 1e5f);
    EXPECT_GT(planes.nearPlane, 9e4f);

    // The ground reaches 13 times the box's half width, at the bottom.
    planes = Compute(&scene, false, true);
    EXPECT_FLOAT_EQ(planes.radius, std::sqrt(13.0f * 13 + 13 * 13 + 1));
    EXPECT_FLOAT_EQ(planes.farPlane, 10 + 3.2f * planes.radius);
    EXPECT_FLOAT_EQ(planes.nearPlane, planes.farPlane / 16000);
}

TEST(SceneBounds, ClipPlanesLeaveOutWhatHasNoPlace) {
    HostScene scene;
    scene.AddBox("box", 99, 101);
    QelSceneComputeBoundingBox(scene.Get());
    const float farPlane = Compute(&scene, false, false).farPlane;
    QelAppendRecord(&scene->meshList, QelCreateMesh("empty", 0, 0, 0, 0, 0, 0));
    QelMesh* damaged = scene.AddBox("damaged", 0, 1);
    std::fill_n(damaged->vertex, damaged->vertices, QelVector3{NAN, NAN, NAN});
    QelSceneComputeBoundingBox(scene.Get());
    EXPECT_EQ(Compute(&scene, false, false).farPlane, farPlane);
}

TEST(SceneBounds, ClipPlanesFollowASceneWithoutMeasuredMeshes) {
    HostScene scene;
    scene.AddBox("box", -1, 1)->bbox = {};
    QelMatrix away = kQelIdentity;
    away[14] = -500;
    const QelSceneDepth planes =
        QelSceneComputeNearFarPlanes(*scene.Get(), away, {2, 2, 2}, {{}, false, 42});
    EXPECT_FLOAT_EQ(planes.distance, 500);
}

TEST(SceneBounds, BadCamerasAreReported) {
    HostScene scene;
    scene.AddBox("box", -1, 1);
    LogCapture log;
    Compute(&scene, false, false, NAN);
    EXPECT_TRUE(log.Contains("Bad Camera Position inside near/far plane calculation!!"));
    EXPECT_TRUE(log.Contains("Bad zDiff"));
    EXPECT_FALSE(log.Contains("Bad xDiff")) << "the log tells which of the numbers is wrong";
    EXPECT_TRUE(log.Contains("Bad Near-Far Plane(s)!"));
}

TEST(SceneBounds, InstancesAreAsLargeAsTheirSource) {
    HostScene scene;
    QelMesh* instance = scene.AddInstance(scene.AddBox("source", 0, 1));
    instance->hasObjectMatrix = 1;
    instance->objectMatrix = Translation({10, 0, 0});
    QelSceneComputeBoundingBox(scene.Get());
    EXPECT_EQ(scene->globalBoundingBox.xMax, 11);
}

TEST(SceneBounds, PassOverDamagedVertices) {
    for (const float damaged : {NAN, INFINITY, -1e20f, 1e15f}) {
        HostScene scene;
        scene.AddBox("box", -1, 1);
        QelMesh* turned = scene.AddBox("turned", -0.5f, 0.5f);
        turned->hasObjectMatrix = 1;
        turned->objectMatrix = RotationXYZ({1e-5f, 0.5f, 1});
        turned->vertex[0].x = damaged;
        EXPECT_TRUE(QelSceneComputeBoundingBox(scene.Get())) << damaged;
        EXPECT_EQ(scene->globalBoundingBox.xMin, -1) << damaged;
        EXPECT_EQ(scene->globalBoundingBox.xMax, 1) << damaged;
    }
}

TEST(SceneBounds, HoldLargeModels) {
    HostScene scene;
    scene.AddBox("box", -1e9f, 1e9f);
    EXPECT_TRUE(QelSceneComputeBoundingBox(scene.Get()));
    EXPECT_EQ(scene->globalBoundingBox.xMin, -1e9f);
    EXPECT_EQ(scene->globalBoundingBox.xMax, 1e9f);
}

TEST(SceneBounds, GroundPlanesDontCount) {
    HostScene scene;
    scene.AddBox("ground", -100, 100)->meshKind = kQelMeshGroundPlane;
    EXPECT_FALSE(QelSceneComputeBoundingBox(scene.Get()));

    scene.AddBox("box", 0, 2);
    QelAppendRecord(&scene->meshList, QelCreateMesh("empty", 0, 0, 0, 0, 0, 0));
    QelAnimation* node = scene.AddNode("box", 1);
    node->hasPivot = 1;
    node->pivot = {5, 0, 0};
    EXPECT_TRUE(QelSceneComputeBoundingBox(scene.Get()));
    EXPECT_EQ(scene->globalBoundingBox.xMin, -5);
    EXPECT_EQ(scene->globalBoundingBox.yCentre, 1);
    node->pivot.x = 0;
    QelSceneComputeBoundingBox(scene.Get());
    EXPECT_FALSE(node->hasPivot);
    EXPECT_EQ(scene->globalBoundingBox.xMin, 0);
}

} // namespace
