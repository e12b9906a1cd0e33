#include "raytrace/QelRayTracer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <memory>

#include "editing/operations/QelGroundPlaneMesh.h"
#include "math/matrix/QelMatrix.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "tests/base/LogCapture.h"
#include "tests/raytrace/HostStage.h"

namespace {

constexpr QelRaytraceResult::Status kDone = QelRaytraceResult::Done;

// A red ball on a grey floor under one sun.
class Raytracer : public testing::Test {
protected:
    Raytracer() : stage(240, 160) {
        stage.AddMaterial({0.8f, 0.2f, 0.15f});
        stage.AddMaterial({0.7f, 0.7f, 0.7f});
        ball = &stage.AddBall({0, 1, 0}, 1, 0);
        floor = &stage.AddFloor(8, 1);
        stage.AddLight(kQelLightInfinite, {3, 6, 4}, {0, 0, 0});
        stage.LookFrom({0, 2.5f, 7}, {0, 0.9f, 0}, 30);
    }

    HostStage stage;
    QelDLNode* ball;
    QelDLNode* floor;
    QelRayTracer tracer;
};

bool IsRed(const HostStage::Pixel& pixel) { return pixel.red > 2 * pixel.green; }

} // namespace

TEST_F(Raytracer, RendersTheHostsScene) {
    EXPECT_EQ(stage.Render(&tracer, 4).status, kDone);
    stage.Save("raytrace-scene.png");
    const HostStage::Pixel lit = stage.At(120, 55), shadow = stage.At(80, 112),
                           floorPixel = stage.At(200, 120), sky = stage.At(5, 5);
    EXPECT_TRUE(IsRed(lit));
    EXPECT_EQ(lit.alpha, 255);
    EXPECT_GT(floorPixel.red, 90);
    EXPECT_LT(shadow.red, floorPixel.red / 2);
    EXPECT_EQ(sky.alpha, 0);
}

// The host may never have filled in the light's own transform.
TEST_F(Raytracer, LightsTheSceneFromWhereNodesPlaceItsLights) {
    QelDLNode& sun = *stage.displayList.rootNode->firstChild;
    ASSERT_EQ(sun.nodetype, QelDLLightNode);
    const QelRaytraceRequest request = stage.Request();
    sun.light->transform = {};
    EXPECT_EQ(tracer.DoRaytrace(request).status, kDone);
    EXPECT_GT(stage.At(200, 120).red, 90);
}

TEST_F(Raytracer, TellsTheLogWhatIsInUseAndWhatIsWrong) {
    QelMaterial& glass = stage.AddMaterial({1, 1, 1});
    strcpy(glass.name, "glass");
    glass.ior = 7;
    QelLight& sky = stage.AddLight(kQelLightImageBased, {0, 0, 0}, {0, 0, 1});
    strcpy(sky.name, "sky");
    stage.target.allTileRect.right = 200;
    QelRaytraceRequest request = stage.Request();
    request.clipPlane = QelVector4{1, 0, 0, 0.5f};
    const LogCapture log;
    EXPECT_EQ(tracer.DoRaytrace(request).status, kDone);
    for (const char* line :
         {"Light 'sky' successfully bound", "ABCD = 1.00000 0.00000 0.00000 0.50000",
          "Right Frame boundary (240 > 200)", "7.00000 in material 'glass'"})
        EXPECT_TRUE(log.Contains(line)) << line;
}

TEST_F(Raytracer, LeavesEmptyWhatLiesBesideTheCanvas) {
    for (const QelRenderQuality quality : {kRenderQualityLow, kRenderQualityFinal}) {
        stage.state->renderQuality = quality;
        stage.target.allTileRect = stage.target.tileRect;
        EXPECT_EQ(stage.Render(&tracer).status, kDone);
        for (const auto& [x, y] : {std::pair{29, 140}, {200, 140}})
            EXPECT_EQ(stage.At(x, y).alpha, 255);
        std::fill(stage.pixels.begin(), stage.pixels.end(), 77);
        stage.target.allTileRect = {20, 30, 160, 200};
        EXPECT_EQ(stage.Render(&tracer).status, kDone);
        EXPECT_EQ(stage.At(120, 140).alpha, 255);
        for (const auto& [x, y] : {std::pair{29, 140}, {200, 140}, {120, 19}})
            EXPECT_EQ(stage.At(x, y).alpha, 0);
    }
}

TEST_F(Raytracer, FollowsWhatTheHostChanges) {
    stage.Render(&tracer);
    EXPECT_TRUE(IsRed(stage.At(120, 70)));

    // The mesh is gone for good: not even its memory may be read.
    stage.RemoveMesh(ball);
    EXPECT_EQ(stage.Render(&tracer).status, kDone);
    EXPECT_FALSE(IsRed(stage.At(120, 70)));

    floor->matrix.m[12] = 100;
    stage.Render(&tracer);
    EXPECT_EQ(stage.At(120, 140).alpha, 0);
}

TEST_F(Raytracer, DrawsPointsOnlyAsLongAsTheHostWantsThem) {
    QelRenderSettings& settings = stage.state->currentRenderSettings;
    settings.pointSize = 9;
    settings.pointColor = {0, 0, 1};
    const auto countPoints = [&] {
        EXPECT_EQ(stage.Render(&tracer).status, kDone);
        int count = 0;
        for (int x = 0; x < 240; ++x)
            count += stage.At(x, 70).blue > 200;
        return count;
    };
    EXPECT_EQ(countPoints(), 0);
    settings.render_points = 1;
    EXPECT_GT(countPoints(), 10);
    settings.render_points = 0;
    EXPECT_EQ(countPoints(), 0);
}

TEST_F(Raytracer, DrawsLinesThatLeadPastTheEye) {
    QelRenderSettings& settings = stage.state->currentRenderSettings;
    settings.render_edges = 1;
    settings.edge_style = k3DStyleBoundingBox;
    settings.edgeColor = {0, 0, 1};
    settings.lineWidth = 4;
    stage.scene->globalBoundingBox = {-4, 4, 0, -1, 2, 0, -4, 4, 0};
    stage.LookFrom({0, 1.5f, 3}, {0, 1.5f, -2}, 60);
    stage.Render(&tracer);
    int lines = 0; // left of the box's far side
    for (int y = 0; y < 160; ++y)
        lines += stage.At(20, y).blue > 200 && stage.At(20, y).red < 60;
    EXPECT_GT(lines, 2);

    stage.scene->globalBoundingBox = {100, 104, 102, 100, 104, 102, 100, 104, 102};
    stage.Render(&tracer);
    for (int y = 0; y < 160; ++y)
        EXPECT_LT(stage.At(20, y).blue, 200) << "the box has moved away";
}

TEST_F(Raytracer, ShowsHiddenFacesToNoRay) {
    QelDLVisibility hidden = {};
    hidden.kind = QelDLNodeVisibility;
    QelDLOverrides overrides = {};
    overrides.visibility = &hidden;
    ball->overrides = &overrides;
    stage.Render(&tracer);
    EXPECT_FALSE(IsRed(stage.At(120, 70)));
    const int open = stage.At(80, 112).red;

    // It is the same whether the mesh is hidden or all its faces.
    hidden.kind = QelDLFaceVisibility;
    const std::vector<uint8_t> none(size_t(ball->mesh->faces) / 8 + 1);
    hidden.hiddenFaces = none.data();
    ball->timestamp++;
    stage.Render(&tracer);
    EXPECT_FALSE(IsRed(stage.At(120, 70)));
    EXPECT_NEAR(stage.At(80, 112).red, open, 8);
}

TEST_F(Raytracer, LeavesOutMeshesWhoseArraysDontFit) {
    // A polygon without triangles, though the mesh counts three for it.
    QelMesh& mesh = *ball->mesh;
    QelMeshFace& face = mesh.face[0];
    QelMeshReleaseFaceArrays(&face);
    face.points = QelAllocateArray<uint32_t>(5);
    std::fill_n(face.points, 5, 0);
    face.numPoints = 5;
    face.numTriangles = 0;
    EXPECT_EQ(stage.Render(&tracer).status, kDone);
    EXPECT_FALSE(IsRed(stage.At(120, 70)));

    // A triangle that names a vertex beyond the last.
    floor->mesh->triangle[1] = uint32_t(floor->mesh->vertices) + 1000;
    floor->timestamp++;
    EXPECT_EQ(stage.Render(&tracer).status, kDone);
}

TEST_F(Raytracer, ShowsMeshesWithoutNormalsAndTextureCoordinates) {
    QelMesh& mesh = *ball->mesh;
    mesh.normals = mesh.textures = 5; // of many
    EXPECT_EQ(stage.Render(&tracer).status, kDone);
    EXPECT_TRUE(IsRed(stage.At(120, 60)));
    QelRelease(&mesh.normal);
    QelRelease(&mesh.texture);
    QelRelease(&mesh.tangent);
    QelRelease(&mesh.binormal);
    mesh.normals = mesh.textures = mesh.tangents = mesh.binormals = 0;
    EXPECT_EQ(stage.Render(&tracer).status, kDone);
    EXPECT_TRUE(IsRed(stage.At(120, 60)));
}

TEST_F(Raytracer, KeepsPointsInsideTheMesh) {
    QelRenderSettings& settings = stage.state->currentRenderSettings;
    settings.render_points = 1;
    settings.point_style = k3DStyleFlat;
    settings.pointSize = 3;
    ball->mesh->face[0].points[0] = uint32_t(ball->mesh->vertices) + 1000;
    EXPECT_EQ(stage.Render(&tracer).status, kDone);
    EXPECT_EQ(stage.state->viewRect.right, 240) << "the host learns which picture they fit";
}

TEST_F(Raytracer, GivesFaceIDsAsPickingCountsThem) {
    stage.state->currentRenderSettings.face_style = k3DStyleFaceIDs;
    stage.state->renderQuality = kRenderQualityLow;
    EXPECT_EQ(stage.Render(&tracer).status, kDone);
    uint32_t ids[2]; // the floor comes first: nodes are added at the front
    memcpy(&ids[0], &stage.pixels[4 * (240 * 150 + 120)], 4);
    memcpy(&ids[1], &stage.pixels[4 * (240 * 70 + 120)], 4);
    EXPECT_LT(ids[0] & 0xFFFFFF, uint32_t(floor->mesh->faces));
    EXPECT_GE(ids[1] & 0xFFFFFF, uint32_t(floor->mesh->faces));
    EXPECT_EQ(ids[1] >> 24, 0xFFu);
}

TEST_F(Raytracer, BendsMeshesIntoTheirPose) {
    QelMesh& mesh = *ball->mesh;
    mesh.numBones = 1;
    mesh.bones = QelAllocateZeroed<QelMeshBone>(1);
    mesh.bones->weightCount = 1; // the other vertices follow the first bone anyway
    mesh.bones->weights = QelAllocateZeroed<QelMeshBoneWeight>(1);
    mesh.bones->weights->weight = 1;
    QelMatrix aside = kQelIdentity;
    aside.m[12] = 1.5f;
    QelDLBoneInformation pose = {&aside};
    ball->boneInformation = &pose;
    QelRenderSettings& settings = stage.state->currentRenderSettings;
    for (const bool wires : {false, true}) {
        settings.render_edges = wires;
        settings.render_faces = !wires;
        settings.edgeFlag = 0;
        settings.lineWidth = 5;
        settings.edgeColor = {1, 0, 0};
        stage.Render(&tracer);
        EXPECT_FALSE(IsRed(stage.At(80, 70))) << wires;
        EXPECT_TRUE(IsRed(stage.At(180, 70))) << wires;
    }
}

TEST_F(Raytracer, CutsTheSceneAtAPlane) {
    QelRaytraceRequest request = stage.Request();
    request.clipPlane = QelVector4{0, -1, 0, 1}; // what is above height 1 goes
    tracer.DoRaytrace(request);
    EXPECT_EQ(stage.At(120, 40).alpha, 0);
    EXPECT_TRUE(IsRed(stage.At(120, 95)));
}

namespace {

class OnTheGround : public Raytracer {
protected:
    OnTheGround() { stage.AddMaterial({0, 0, 0}).isGroundPlaneMaterial = 1; }

    QelRaytraceRequest Request() {
        QelRaytraceRequest request = stage.Request();
        request.groundPlane = ground.get();
        return request;
    }

    // At height 0, below everything.
    const std::unique_ptr<QelMesh, void (*)(QelMesh*)> ground{
        QelCreateGroundPlaneMesh({-4, 4, 0, 0, 2, 1, -4, 4, 0}, kQelYUp, 2, 2, true),
        QelReleaseRecord};
};

} // namespace

TEST_F(OnTheGround, AModelsOwnFloorIsSeenInItsPlace) {
    stage.displayList.materials.begin()[1]->emissive = {0, 0.5f, 0};
    for (const float height : {2.5f, -2.5f}) {
        stage.LookFrom({0, height, 7}, {0, 0.9f, 0}, 30);
        ASSERT_EQ(tracer.DoRaytrace(Request()).status, kDone);
        stage.Save(height > 0 ? "raytrace-floor.png" : "raytrace-floor-below.png");
        int shown = 0;
        for (int i = 0; i < 400; ++i) {
            const HostStage::Pixel pixel = stage.At(100 + i % 40, 125 + i / 40);
            shown += pixel.alpha == 255 && pixel.green > 100;
        }
        EXPECT_EQ(shown, 400) << height;
    }
}

TEST_F(OnTheGround, ACutLeavesTheShadowWhole) {
    stage.RemoveMesh(floor);
    QelRaytraceRequest request = Request();
    request.clipPlane = QelVector4{1, 0, 0, 0}; // the left half of the ball goes
    ASSERT_EQ(tracer.DoRaytrace(request).status, kDone);
    stage.Save("raytrace-cut-ground.png");
    EXPECT_TRUE(IsRed(stage.At(140, 60)));
    EXPECT_FALSE(IsRed(stage.At(100, 60)));
    int shadow = 0; // left of the cut
    for (int i = 0; i < 1500; ++i)
        shadow += stage.At(60 + i % 50, 100 + i / 50).alpha > 128;
    EXPECT_GT(shadow, 50);
}

// Surfaces that are shown in their own colour are no lamps: their light would be grain in a draft.
TEST_F(OnTheGround, ShadowsKeepTheirPlaceUnderUnlitModels) {
    stage.RemoveMesh(floor);
    stage.state->renderQuality = kRenderQualityLow;
    QelRenderSettings& settings = stage.state->currentRenderSettings;
    std::vector<int> opacities[2];
    for (const auto style : {k3DStyleRayTraced, k3DStyleUnlitTexture}) {
        settings.face_style = style;
        ASSERT_EQ(tracer.DoRaytrace(Request()).status, kDone);
        for (int i = 0; i < 240 * 50; ++i)
            opacities[style == k3DStyleUnlitTexture].push_back(
                stage.At(i % 240, 100 + i / 240).alpha);
    }
    EXPECT_EQ(opacities[0], opacities[1]);
}

TEST_F(Raytracer, TakesChangedTexturesFromTheHost) {
    QelMaterial& material = *stage.displayList.materials.begin()[0];
    material.diffuse = {1, 1, 1};
    QelVector4 color = {0.8f, 0, 0, 1};
    stage.AddMap(&material, QelDiffuseMap, 32, 32, [&](float, float) { return color; });
    stage.Render(&tracer);
    EXPECT_TRUE(IsRed(stage.At(120, 60)));

    QelTextureKey key = {};
    key.fQuillmereID = material.maps[QelDiffuseMap].textureID;
    strcpy(key.name, material.maps[QelDiffuseMap].textureName);
    const auto update = [&] {
        tracer.UpdateTexture(key, {0, 0, 32, 32}, *stage.state, stage.displayList);
        stage.Render(&tracer);
        return stage.At(120, 60);
    };
    color = {0, 0.8f, 0, 1};
    EXPECT_GT(update().green, 100);

    key.fQuillmereID = ~key.fQuillmereID; // hidden
    EXPECT_GT(update().blue, 100);
    key.fQuillmereID = ~key.fQuillmereID;
    EXPECT_LT(update().blue, 70);
}

TEST_F(Raytracer, AsksAgainForPixelsThatTheHostDidNotDeliver) {
    QelMaterial& material = *stage.displayList.materials.begin()[0];
    material.diffuse = {1, 1, 1};
    stage.AddMap(&material, QelDiffuseMap, 32, 32, [](float, float) {
        return QelVector4{0.8f, 0, 0, 1};
    });
    const QelGetTextureFunction deliver = stage.state->getTextureFunction;
    stage.state->getTextureFunction = [](const QelTextureKey*, QelDrawBuffer*, void*) -> int16_t {
        return -1;
    };
    stage.Render(&tracer);
    EXPECT_FALSE(IsRed(stage.At(120, 60)));
    stage.state->getTextureFunction = deliver;
    stage.Render(&tracer);
    EXPECT_TRUE(IsRed(stage.At(120, 60)));
}

TEST_F(Raytracer, ShowsOneMapAsItIsUnlessItIsHidden) {
    QelMaterial& material = *stage.displayList.materials.begin()[0];
    material.diffuse = {1, 1, 1};
    const auto blue = [](float, float) { return QelVector4{0, 0, 1, 1}; };
    QelRenderSettings& settings = stage.state->currentRenderSettings;
    settings.face_style = k3DStyleUnlitTexture;
    settings.passParameter = QelDiffuseMap;
    stage.AddMap(&material, QelDiffuseMap, 32, 32, blue);
    const auto isBlue = [&] {
        EXPECT_EQ(stage.Render(&tracer).status, kDone);
        return stage.At(120, 60).blue > 200 && stage.At(120, 60).red < 50;
    };
    EXPECT_TRUE(isBlue());
    QelTextureKey hidden = {};
    hidden.fQuillmereID = ~material.maps[QelDiffuseMap].textureID;
    strcpy(hidden.name, material.maps[QelDiffuseMap].textureName);
    tracer.UpdateTexture(hidden, {0, 0, 32, 32}, *stage.state, stage.displayList);
    EXPECT_FALSE(isBlue());
    material.maps[QelDiffuseMap].textureID = -1;
    EXPECT_FALSE(isBlue());
}

TEST(Scene, IsSeenThroughWhatOnlyCatchesShadows) {
    HostStage stage(96, 64);
    QelMaterial& painted = stage.AddMaterial({0.8f, 0.2f, 0.2f});
    stage.AddMap(&painted, QelDiffuseMap, 8, 8, [](float u, float) {
        return QelVector4{u, 1, 0, 1};
    });
    stage.AddMaterial({0.2f, 0.2f, 0.9f});
    const auto wall = [](float u, float v) { return QelVector3{6 * u - 3, 6 * v - 3, -2}; };
    stage.AddSurface(wall, 6, 6, 1);
    QelDLNode& ball = stage.AddBall({0, 0, 0}, 1, 0);
    ball.mesh->shadowCatcher = 1;
    ball.mesh->castShadows = 0;
    stage.AddLight(kQelLightInfinite, {0, 0, 5}, {0, 0, 0});
    stage.LookFrom({0, 0, 6}, {0, 0, 0}, 40);
    stage.state->renderQuality = kRenderQualityLow;

    const auto renderLooks = [&] {
        QelRayTracer tracer;
        QelRenderSettings& settings = stage.state->currentRenderSettings;
        std::vector<std::vector<uint8_t>> pictures;
        for (const auto& [style, hasFaces] : {std::pair{k3DStyleRayTraced, false},
                                              {k3DStyleRayTraced, true},
                                              {k3DStyleUnlitTexture, true},
                                              {k3DStyleFaceIDs, true}}) {
            settings.face_style = style;
            settings.render_faces = hasFaces;
            settings.render_edges = !hasFaces;
            EXPECT_EQ(stage.Render(&tracer).status, kDone);
            pictures.push_back(stage.pixels);
        }
        return pictures;
    };
    const auto with = renderLooks();
    QelDLVisibility hidden = {QelDLNodeVisibility, 0, {}, nullptr};
    QelDLOverrides overrides = {};
    overrides.visibility = &hidden;
    ball.overrides = &overrides;
    const auto without = renderLooks();
    for (size_t look = 0; look < with.size(); ++look) {
        int different = 0;
        for (size_t i = 0; i < with[look].size(); ++i)
            different += std::abs(with[look][i] - without[look][i]) > 8;
        EXPECT_LT(different, 100) << look;
    }
}

TEST(Scene, HasItsShadowsInAnySize) {
    for (const float size : {0.0005f, 1.0f, 5000.0f}) {
        HostStage stage(64, 48);
        stage.AddMaterial({0.8f, 0.8f, 0.8f});
        stage.AddFloor(6 * size, 0);
        stage.AddBall({0, size, 0}, 0.5f * size, 0);
        stage.AddLight(kQelLightInfinite, {0, 1, 0}, {0, 0, 0});
        stage.LookFrom({0, 3 * size, 8 * size}, {0, 0.5f * size, 0}, 40);
        stage.state->initialBoundingBox = {-size, size, 0, 0, size, 0, -size, size, 0};
        QelRayTracer tracer;
        stage.Render(&tracer);
        EXPECT_LT(stage.At(32, 28).red, 20) << size;
        EXPECT_GT(stage.At(8, 28).red, 150) << size;
    }
}

// In a round room each place gets half of all light once again from grey walls. Stored scenes rely
// on walls that don't throw on what other surfaces glow.
TEST(Scene, WallsThrowTheLightOfLampsBack) {
    for (const bool glows : {false, true}) {
        HostStage stage(64, 64);
        QelMaterial& wall = stage.AddMaterial({0.5f, 0.5f, 0.5f});
        QelMaterial& lamp = stage.AddMaterial({0, 0, 0});
        wall.specular = lamp.specular = {0, 0, 0};
        stage.AddBall({0, 0, 0}, 3, 0);
        if (glows) {
            lamp.emissive = {60, 60, 60};
            stage.AddBall({0, 0, 0}, 0.2f, 1);
        } else {
            stage.AddLight(kQelLightPoint, {0, 0, 0}, {0, 0, 1}).intensity = 0.5f;
        }
        stage.LookFrom({1, 0, 0}, {3, 0, 0}, 60);
        QelRayTracer tracer;
        const auto brightness = [&](bool throwsBack) {
            stage.state->currentRenderSettings.progressiveInterreflection = throwsBack;
            EXPECT_EQ(stage.Render(&tracer, 16).status, kDone);
            double sum = 0;
            for (int i = 0; i < 64 * 64; ++i)
                sum += stage.At(i % 64, i / 64).green / 4096.0;
            return sum;
        };
        const double direct = brightness(false);
        EXPECT_GT(direct, 30) << glows;
        EXPECT_NEAR(brightness(true) / direct, glows ? 1 : 1.5, 0.1) << glows;
    }
}

// Architects draw houses so. A draft has one sample for each pixel, which hides nothing.
TEST(Scene, HasEvenWallsWhereOthersEndInThem) {
    HostStage stage(120, 120);
    stage.AddMaterial({0.8f, 0.8f, 0.8f}).specular = {0, 0, 0};
    const auto facade = [](float u, float v) { return QelVector3{8 * u - 4, 8 * v - 4, 0}; };
    stage.AddSurface(facade, 1, 1, 0);
    for (const float x : {-0.4f, -0.2f, 0.0f, 0.2f, 0.4f}) {
        const auto inside = [=](float u, float v) { return QelVector3{x, 8 * v - 4, -40 * u}; };
        stage.AddSurface(inside, 1, 1, 0);
    }
    stage.AddLight(kQelLightInfinite, {-2, 1, 2}, {0, 0, 0});
    stage.state->renderQuality = kRenderQualityHigh;
    stage.state->orthographicScale = 3;
    for (const float away : {1.0f, 100.0f}) {
        stage.state->orthographic = away > 1;
        stage.LookFrom({4 * away, 2 * away, 4 * away}, {0.7f, 0, 0}, 30);
        QelRayTracer tracer;
        EXPECT_EQ(stage.Render(&tracer).status, kDone);
        int dots = 0;
        for (int i = 0; i < 120 * 120; ++i)
            dots += stage.At(i % 120, i / 120).red != stage.At(0, 0).red;
        EXPECT_EQ(dots, 0) << away;
    }
}

TEST(MaterialPreview, FetchesTexturesOnlyWhenTheyChange) {
    HostStage stage(64, 64);
    QelMaterial& material = stage.AddMaterial({0.2f, 0.3f, 0.8f});
    strcpy(material.name, "sphere");
    stage.AddBall({0, 0, 0}, 1, 0);
    stage.AddLight(kQelLightInfinite, {0, 0, 5}, {0, 0, 0});
    stage.LookFrom({0, 0, 5}, {0, 0, 0}, 40);

    QelMaterialPreviewRayTracer tracer;
    EXPECT_TRUE(tracer.SetPreviewMaterial(material));
    EXPECT_EQ(stage.Render(&tracer).status, kDone);
    EXPECT_GT(stage.At(32, 32).blue, 100);

    material.diffuse = {0.8f, 0.2f, 0.2f};
    EXPECT_FALSE(tracer.SetPreviewMaterial(material));
    stage.Render(&tracer);
    EXPECT_GT(stage.At(32, 32).red, stage.At(32, 32).blue + 50);

    stage.AddMap(&material, QelDiffuseMap, 8, 8, [](float, float) {
        return QelVector4{0, 1, 0, 1};
    });
    EXPECT_TRUE(tracer.SetPreviewMaterial(material));
    strcpy(material.name, "sphere_recache");
    EXPECT_TRUE(tracer.SetPreviewMaterial(material));
}
