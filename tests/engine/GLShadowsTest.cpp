#include "base/QelPaths.h"
#include "gl/draw/QelGLDrawTotals.h"
#include "math/QelVector.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/lights/QelLights.h"
#include "tests/base/LogCapture.h"
#include "tests/base/OwnFolder.h"
#include "tests/engine/GroundStage.h"

namespace {

void MakeGlass(GroundStage& stage) { (*stage.displayList.materials.begin())->transparency = 0.7f; }

} // namespace

// The sun shines from the right. Coarse triangles turn from it before the round surface does that
// they stand for.
TEST(GLShadows, LeaveCoarseBallsRound) {
    const auto draw = [](bool hasShadows, bool isCovered) {
        EngineStage stage(200, 150);
        stage.RemoveMesh(stage.displayList.rootNode->firstChild->nextSibling);
        const auto ball = [](float u, float v) {
            const float around = 2 * float(M_PI) * u, up = float(M_PI) * v;
            return QelVector3{std::sin(around) * std::sin(up), -std::cos(up),
                              std::cos(around) * std::sin(up)};
        };
        stage.AddSurface(ball, 12, 7, 0);
        const auto cover = [](float u, float v) {
            const float across = 3 * u - 1.5f, up = 3 * v - 1.5f; // before the sun
            return QelVector3{0.9f, 1.8f, 2.25f} + QelVector3{0.9f, -0.45f, 0} * across +
                   QelVector3{0, 0.78f, -0.62f} * up;
        };
        if (isCovered) stage.AddSurface(cover, 1, 1, 0);
        stage.Measure();
        stage.DrawWithGL();
        stage.Settings().render_shadows = hasShadows;
        stage.LookFrom({-5, 1, 4}, {0, 0, 0});
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.Save(isCovered ? "coarse ball in the shadow.png" : "coarse ball.png");
        return stage.pixels;
    };
    const auto countDarker = [&](bool isCovered) {
        const std::vector<uint8_t> lit = draw(false, isCovered), pixels = draw(true, isCovered);
        int darker = 0;
        for (size_t i = 2; i < lit.size(); i += 4) // red
            darker += lit[i] - pixels[i] > 12;
        return darker;
    };
    EXPECT_LT(countDarker(false), 20);
    EXPECT_GT(countDarker(true), 1000) << "what stands in the light throws its shadow still";
}

// How dark they are on white paper.
TEST(GLShadows, AreAsBrightOnAScreenWithEightViews) {
    for (const bool drawn : {false, true}) {
        const auto darkness = [&](bool eightViews) {
            GroundStage stage(drawn);
            stage.scene->lightList->softness = 4;
            stage.Settings().stereoEnabled = eightViews;
            stage.Settings().stereoType = k3DStereoAlioscopy;
            stage.Show(eightViews ? "shadow-eight-views" : "shadow-one-view");
            double sum = 0;
            for (int y = 120; y < 200; ++y)
                for (int x = 0; x < 320; ++x) {
                    const HostStage::Pixel pixel = stage.At(x, y);
                    if (pixel.red < 10) sum += pixel.alpha;
                }
            return sum;
        };
        const double plain = darkness(false);
        EXPECT_GT(plain, 1e4);
        EXPECT_NEAR(darkness(true) / plain, 1, 0.05) << (drawn ? "drawn" : "ray traced");
    }
}

TEST(GLShadows, FallWhereTheRayTracedOnesDo) {
    const struct {
        const char* name;
        QelLightType type;
        void (*prepare)(GroundStage&);
    } pictures[] = {
        {"sun", kQelLightInfinite, [](GroundStage&) {}},
        {"spot light", kQelLightSpot, [](GroundStage&) {}},
        {"lamp", kQelLightPoint, [](GroundStage&) {}},
        {"far lamp", kQelLightPoint,
         [](GroundStage& s) {
             QelLight& lamp = *s.scene->lightList->next;
             const QelVector3 place = {40, 60, 30};
             QelLightSetPositionAndTarget(&lamp, &place, nullptr);
             s.PlaceLights();
         }},
        {"wide spot light", kQelLightSpot,
         [](GroundStage& s) {
             s.scene->lightList->next->falloff = 176;
             s.scene->lightList->next->hotspot = 170;
         }},
        {"rough mirror", kQelLightInfinite,
         [](GroundStage& s) {
             s.ground->reflection = 0.6f;
             s.ground->roughness = 0.3f;
         }},
        {"soft sun", kQelLightInfinite, [](GroundStage& s) { s.scene->lightList->softness = 5; }},
        {"glass", kQelLightInfinite, MakeGlass},
        {"glass spot light", kQelLightSpot, MakeGlass},
        {"glass lamp", kQelLightPoint, MakeGlass},
        {"soft glass", kQelLightInfinite,
         [](GroundStage& s) {
             MakeGlass(s);
             s.scene->lightList->softness = 5;
         }},
        {"lamp in a glass bulb", kQelLightPoint,
         [](GroundStage& s) {
             s.scene->lightList->next->softness = 0.5f;
             s.AddMaterial({1, 1, 1}).transparency = 0.8f;
             s.AddBall({2, 3, 1.5f}, 0.2f, 2);
         }},
        {"unseen wall", kQelLightInfinite,
         [](GroundStage& s) {
             QelDLNode& wall = s.AddSurface(
                 [](float u, float v) {
                     return QelVector3{4 * u - 2.5f, 3 * v - 1, -1.5f};
                 },
                 1, 1, 0);
             wall.mesh->shadowCatcher = 1;
             wall.mesh->castShadows = 0;
         }},
        {"mirror", kQelLightInfinite, [](GroundStage& s) { s.ground->reflection = 0.6f; }},
        {"red mirror", kQelLightInfinite,
         [](GroundStage& s) {
             s.ground->reflection = 1;
             s.ground->specular = {1, 0.2f, 0};
         }},
        {"black mirror", kQelLightInfinite,
         [](GroundStage& s) {
             s.ground->reflection = 1;
             s.ground->specular = {0, 0, 0};
         }},
        {"cut", kQelLightInfinite,
         [](GroundStage& s) {
             s.RenderState().clipPlane.enabled = 1;
             s.ground->reflection = 0.6f;
         }},
    };
    for (const auto& picture : pictures) {
        GroundStage drawn(true, picture.type), traced(false, picture.type);
        for (GroundStage* stage : {&drawn, &traced}) {
            picture.prepare(*stage);
            stage->Show(std::string("shadows ") + picture.name);
        }
        EXPECT_LT(Difference(drawn, traced), 3) << picture.name;
    }
}

// Walls without a thickness that stand on the edges of the floor, and a sun or a lamp outside.
TEST(GLShadows, LetNoLightInAtTheFootOfAWall) {
    for (const QelLightType type : {kQelLightInfinite, kQelLightPoint, kQelLightSpot})
        for (const float distance : {8.0f, 40.0f, 1000.0f}) {
            EngineStage stage(320, 200);
            const auto add = [&](QelVector3 corner, QelVector3 across, QelVector3 up) {
                stage.AddSurface(
                    [=](float u, float v) {
                        return QelVector3{corner.x + across.x * u + up.x * v,
                                          corner.y + across.y * u + up.y * v,
                                          corner.z + across.z * u + up.z * v};
                    },
                    1, 1, 0);
            };
            stage.RemoveMeshes();
            add({-3, 0, 3}, {6, 0, 0}, {0, 0, -6});
            add({-3, 0, -3}, {6, 0, 0}, {0, 4, 0});
            add({-3, 0, 3}, {0, 0, -6}, {0, 4, 0});
            stage.scene->lightList->specularOn = 0;
            QelLight& light = stage.AddLight(
                type, {-0.64f * distance, 0.48f * distance, -0.6f * distance}, {0, 0, 0});
            light.hotspot = light.falloff = 60;
            stage.LookFrom({2, 3, 6}, {-1.5f, 0, -1.5f});
            stage.RenderState().fieldOfView = 40;
            stage.Measure();
            stage.DrawWithGL();
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            const std::string name = "foot of a wall " + std::to_string(type) + " " +
                                     std::to_string(int(distance)) + ".png";
            stage.Save(name);
            int bright = 0; // in the corner that the walls keep dark
            for (int y = 0; y < 200; ++y)
                for (int x = 0; x < 160; ++x)
                    bright += stage.At(x, y).red > 30;
            EXPECT_LT(bright, 10) << name;
        }
}

// A sun shines on a closed room whose walls have no thickness.
TEST(GLShadows, LetNoLightInAlongTheSeamsOfARoom) {
    EngineStage stage(480, 320);
    stage.RemoveMeshes();
    stage.scene->lightList->specularOn = 0;
    const auto add = [&](QelVector3 corner, QelVector3 across, QelVector3 up) {
        const auto wall = [=](float u, float v) { return corner + across * u + up * v; };
        stage.AddSurface(wall, 1, 1, 0);
    };
    for (const float y : {0.0f, 3.0f})
        add({-3, y, 4}, {6, 0, 0}, {0, 0, -7});
    for (const float z : {-3.0f, 4.0f})
        add({-3, 0, z}, {6, 0, 0}, {0, 3, 0});
    for (const float x : {-3.0f, 3.0f})
        add({x, 0, 4}, {0, 0, -7}, {0, 3, 0});
    stage.AddLight(kQelLightInfinite, {3, 5, 2}, {0, 0, 0});
    stage.RenderState().fieldOfView = 60;
    stage.LookFrom({-1.2f, 1.6f, 3.8f}, {0.4f, 1, -1});
    stage.Measure();
    stage.DrawWithGL();
    stage.RenderState().shadowQuality = 4;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("closed room.png");
    int bright = 0;
    for (int y = 0; y < 320; ++y)
        for (int x = 0; x < 480; ++x)
            bright += stage.At(x, y).red > 8;
    EXPECT_LT(bright, 40);
}

// The sun shines on the side of a house and on the street before it.
TEST(GLShadows, LeaveNoDotsAtTheFootOfALitWall) {
    const auto draw = [](bool hasShadows) {
        EngineStage stage(480, 320);
        stage.RemoveMeshes();
        stage.scene->lightList->specularOn = 0;
        const auto add = [&](QelVector3 corner, QelVector3 across, QelVector3 up) {
            const auto side = [=](float u, float v) { return corner + across * u + up * v; };
            stage.AddSurface(side, 1, 1, 0);
        };
        add({-8, 0, 6}, {16, 0, 0}, {0, 0, -6});
        add({-5, 0, 0}, {10, 0, 0}, {0, 6, 0});
        stage.AddLight(kQelLightInfinite, {5, 6, 4}, {0, 0, 0});
        stage.RenderState().fieldOfView = 45;
        stage.LookFrom({3, 2.5f, 10}, {0, 2.8f, 0});
        stage.Measure();
        stage.DrawWithGL();
        stage.RenderState().shadowQuality = 5;
        stage.Settings().render_shadows = hasShadows;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.Save("foot of a lit wall.png");
        return stage.pixels;
    };
    const std::vector<uint8_t> lit = draw(false), pixels = draw(true);
    int darker = 0;
    for (size_t i = 2; i < lit.size(); i += 4) // red
        darker += lit[i] - pixels[i] > 12;
    EXPECT_LT(darker, 20);
}

// Light that a candle hides from the table below it doesn't reach the floor either.
TEST(GLShadows, LetNoLightThroughATableBelowACandle) {
    EngineStage stage(320, 200);
    stage.RemoveMeshes();
    stage.scene->lightList->specularOn = 0;
    for (const float height : {0.0f, 0.8f})
        stage.AddSurface(
            [=](float u, float v) {
                return QelVector3{3 * u - 1.5f, height, 1.5f - 3 * v};
            },
            1, 1, 0);
    const auto candle = [](float u, float v) {
        const float around = 2 * float(M_PI) * u;
        return QelVector3{0.04f * std::sin(around), 0.8f + 0.25f * v, 0.04f * std::cos(around)};
    };
    stage.AddSurface(candle, 24, 1, 0);
    stage.AddLight(kQelLightPoint, {0, 1.1f, 0}, {0, 0, 0}).softness = 0.1f;
    stage.LookFrom({0, 0.5f, 5}, {0, 0, 0});
    stage.RenderState().fieldOfView = 25;
    stage.Measure();
    stage.DrawWithGL();
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("below a candle.png");
    int bright = 0;
    for (int y = 60; y < 200; ++y) // the floor
        for (int x = 0; x < 320; ++x)
            bright += stage.At(x, y).red > 10;
    EXPECT_EQ(bright, 0);
}

// A soft lamp blurs the shadows of high leaves so much that nobody can tell one from another, also
// where there are low ones between them.
TEST(GLShadows, HaveNoOutlinesOfLeavesThatAreBlurred) {
    EngineStage stage(320, 200);
    stage.RemoveMeshes();
    stage.scene->lightList->specularOn = 0;
    stage.AddFloor(6, 0);
    const auto spread = [](int i, float step) { return 2 * std::fmod(i * step, 1.0f) - 1; };
    for (int i = 0; i < 120; ++i) {
        const QelVector3 corner = {spread(i, 0.8192f), 1.8f + spread(i, 0.6711f),
                                   spread(i, 0.5497f)};
        stage.AddSurface(
            [=](float u, float v) {
                return corner + QelVector3{0.2f * u, 0, -0.2f * v};
            },
            1, 1, 0);
    }
    QelLight& lamp = stage.AddLight(kQelLightSpot, {-2.5f, 3, 2}, {0, 0, 0});
    lamp.falloff = lamp.hotspot = 70;
    lamp.softness = 5;
    stage.RenderState().fieldOfView = 15;
    stage.LookFrom({1.5f, 3, 6}, {1.7f, 0, -0.7f});
    stage.Measure();
    stage.DrawWithGL();
    stage.RenderState().shadowQuality = 5;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("blurred leaves.png");
    int specks = 0; // on the floor
    for (int y = 80; y < 160; ++y)
        for (int x = 20; x < 220; ++x)
            specks += std::abs(stage.At(x, y).red - stage.At(x + 1, y).red) > 20;
    EXPECT_LT(specks, 200);
}

// A panel stands before paper that bends up behind it, as in a photographer's studio.
TEST(GLShadows, AreSoftOnABentBackdrop) {
    EngineStage stage(320, 200);
    stage.RemoveMeshes();
    stage.scene->lightList->specularOn = 0;
    const auto paper = [](float u, float v) {
        const float angle = 0.5f * float(M_PI) * v;
        return QelVector3{14 * u - 7, 4 - 4 * std::cos(angle), 1 - 4 * std::sin(angle)};
    };
    const auto panel = [](float u, float v) { return QelVector3{1.6f * u - 0.8f, 2.6f * v, 0}; };
    stage.AddSurface(paper, 4, 16, 0);
    stage.AddSurface(panel, 1, 1, 0);
    stage.AddLight(kQelLightPoint, {-3, 5, 4}, {0, 0, 0}).softness = 3;
    stage.RenderState().fieldOfView = 24;
    stage.LookFrom({0, 2.2f, 11}, {0, 1.7f, 0});
    stage.Measure();
    stage.DrawWithGL();
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("bent backdrop.png");
    int steepest = 0; // from row to row beside the panel
    for (int y = 20; y < 130; ++y) {
        int step = 0;
        for (int x = 210; x < 250; ++x)
            step += stage.At(x, y + 1).red - stage.At(x, y).red;
        steepest = std::max(steepest, std::abs(step) / 40);
    }
    EXPECT_LT(steepest, 16);
}

// A lamp has six maps. Two of them meet on the floor in the middle of the picture.
TEST(GLShadows, GoOnFromOneMapOfASoftLampToTheNext) {
    EngineStage stage(320, 200);
    stage.RemoveMeshes();
    stage.scene->lightList->specularOn = 0;
    (*stage.displayList.materials.begin())->diffuse = {0.8f, 0.8f, 0.8f};
    stage.AddFloor(10, 0);
    const auto panel = [](float u, float v) {
        return QelVector3{0.2f + 2 * u, 1.1f, 0.9f - 2.5f * v};
    };
    stage.AddSurface(panel, 1, 1, 0);
    QelLight& lamp = stage.AddLight(kQelLightPoint, {0, 2, 0}, {0, 0, 0});
    stage.RenderState().fieldOfView = 40;
    stage.LookFrom({2, 9, 0.5f}, {2, 0, -1});
    stage.Measure();
    stage.DrawWithGL();
    for (const float softness : {1.0f, 3.0f, 10.0f}) {
        lamp.softness = softness;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.Save("maps of a lamp " + std::to_string(int(softness)) + ".png");
        constexpr int kMiddle = 160, kBeside = 4;
        int largest = 0; // step from one map to the other
        for (int top = 0; top < 200 - kBeside; ++top) {
            int step = 0;
            for (int y = top; y < top + kBeside; ++y)
                for (int x = kMiddle; x < kMiddle + kBeside; ++x)
                    step += stage.At(x - kBeside, y).red - stage.At(x, y).red;
            largest = std::max(largest, std::abs(step) / (kBeside * kBeside));
        }
        EXPECT_LT(largest, 9) << softness;
    }
}

// A glowing floor looks the same with shadows and mirror images on the ground in its plane, from
// above, from below, from near and from afar.
TEST(GLShadows, StayBehindAFloorThatLiesInTheGround) {
    const QelVector3 eyes[] = {
        {0, 1.5f, 7}, {3, -0.6f, 9}, {-30, 9, 40}, {0.5f, 12, 1}, {2, -3, 6}};
    for (const QelVector3& eye : eyes) {
        int floorPixels[2];
        for (const bool showsGround : {false, true}) {
            GroundStage stage(true);
            QelMaterial& glowing = stage.AddMaterial({0, 0, 0});
            glowing.ambient = glowing.specular = {0, 0, 0};
            glowing.emissive = {0, 0, 1};
            glowing.twoSided = 1;
            stage.AddSurface(
                [](float u, float v) {
                    return QelVector3{6 * u - 3, -1, 3 - 6 * v};
                },
                7, 5, 2);
            stage.ground->reflection = showsGround ? 0.6f : 0;
            stage.Settings().render_shadows = showsGround;
            stage.LookFrom(eye, {0, -0.8f, 0});
            stage.Show("floor " + std::to_string(&eye - eyes) + std::to_string(showsGround));
            floorPixels[showsGround] = 0;
            for (int y = 0; y < 200; ++y)
                for (int x = 0; x < 320; ++x)
                    floorPixels[showsGround] += stage.At(x, y).blue == 255 && !stage.At(x, y).red;
        }
        EXPECT_GT(floorPixels[0], 200);
        EXPECT_EQ(floorPixels[0], floorPixels[1]) << &eye - eyes;
    }
}

// A shadow on the far side of an unseen ball.
TEST(GLShadows, AreHiddenByTheNearSideOfWhatCatchesThem) {
    GroundStage stage(true);
    stage.ground->isGroundPlaneMaterial = 0;
    for (QelDLNode* node : QelDLWalk(stage.displayList.rootNode))
        if (QelMesh* mesh = QelDLMeshOf(*node)) {
            mesh->shadowCatcher = 1;
            mesh->castShadows = 0;
        }
    stage.AddBall({1.54f, 0, -3.57f}, 0.5f, 0);
    stage.AddLight(kQelLightInfinite, {3, 0, -5}, {0, 0, 0});
    stage.scene->lightList->specularOn = 0;
    stage.PlaceLights();
    stage.LookFrom({0, 0, 7}, {0, 0, 0});
    stage.Show("shadow on the far side");
    EXPECT_EQ(stage.At(160, 100).alpha, 0);
}

// A wall behind the red ball, green glass between them, and an unseen ball before all of that.
TEST(GLShadows, AreSeenThroughWhatCatchesOthers) {
    for (const bool isBehindBall : {false, true}) {
        GroundStage stage(true);
        stage.ground->isGroundPlaneMaterial = 0;
        const QelVector3 from = {-2, 0, 5}, to = {0, 0, 0};
        QelLightSetPositionAndTarget(stage.scene->lightList, &from, &to);
        stage.PlaceLights();
        const auto catchShadows = [](QelDLNode& node) {
            node.mesh->shadowCatcher = 1;
            node.mesh->castShadows = 0;
        };
        catchShadows(stage.AddSurface(
            [](float u, float v) {
                return QelVector3{8 * u - 4, 6 * v - 3, -2};
            },
            1, 1, 0));
        stage.AddMaterial({0, 1, 0}).transparency = 0.4f;
        stage.AddBall({-1.6f, 0, -1}, 0.4f, 2);
        if (isBehindBall) catchShadows(stage.AddBall({0, 0, 3}, 1.5f, 0));
        stage.LookFrom({0, 0, 7}, {0, 0, 0});
        stage.Show(isBehindBall ? "unseen wall behind an unseen ball" : "unseen wall");
        EXPECT_GT(stage.At(207, 100).alpha, 200) << "the shadow, " << isBehindBall;
        EXPECT_GT(stage.At(98, 100).green, 60) << "the glass, " << isBehindBall;
        EXPECT_GT(stage.At(98, 100).alpha, 100) << "the glass, " << isBehindBall;
    }
}

// An unseen floor in the ground has the shadows in its place.
TEST(GLShadows, AreThereOnceWhereAFloorLiesInTheGround) {
    int alpha[2];
    for (const bool hasFloor : {false, true}) {
        GroundStage stage(true);
        stage.AddLight(kQelLightInfinite, {-3, 4, 5}, {0, 0, 0}); // so that they aren't black
        stage.PlaceLights();
        if (hasFloor) {
            const auto floor = [](float u, float v) {
                return QelVector3{6 * u - 3, -1, 3 - 6 * v};
            };
            QelMesh& mesh = *stage.AddSurface(floor, 1, 1, 0).mesh;
            mesh.shadowCatcher = 1;
            mesh.castShadows = 0;
        }
        stage.Show(hasFloor ? "shadow on a floor in the ground" : "shadow on the ground");
        alpha[hasFloor] = stage.At(112, 110).alpha;
    }
    EXPECT_GT(alpha[0], 60);
    EXPECT_NEAR(alpha[0], alpha[1], 3);
}

// An open floor, drawn and ray traced.
TEST(GLShadows, ComeFromSoftLightsThatShineLess) {
    for (const QelLightType type : {kQelLightInfinite, kQelLightPoint, kQelLightSpot})
        for (const float softness : {0.0f, 18.0f, 50.0f, 100.0f}) {
            int brightness[2];
            for (const bool drawn : {false, true}) {
                EngineStage stage(32, 32);
                QelLight& light = *stage.scene->lightList;
                const QelVector3 from = {12, 4, 0}, to = {12, 0, 0}; // beside the ball
                QelLightSetPositionAndTarget(&light, &from, &to);
                light.type = type;
                light.softness = softness;
                light.falloff = 120;
                light.hotspot = 110;
                stage.AddMaterial({0.8f, 0.8f, 0.8f}).specular = {0, 0, 0};
                stage.AddFloor(40, 1);
                QelSceneComputeBoundingBox(stage.scene);
                stage.RenderState().initialBoundingBox = {-1, 1, 0, -1, 1, 0, -1, 1, 0};
                stage.LookFrom({12, 4, 4}, to);
                stage.PlaceLights();
                if (drawn) stage.DrawWithGL();
                int& pass = stage.RenderState().progressivePass;
                for (; pass < (drawn ? 1 : 4); ++pass)
                    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
                int sum = 0;
                for (int i = 0; i < 32 * 32; ++i)
                    sum += stage.At(i % 32, i / 32).red;
                brightness[drawn] = sum / (32 * 32);
            }
            EXPECT_NEAR(brightness[true], brightness[false], 4) << type << ", " << softness;
        }
}

// Over the ground lies a blue pane, and a red one over that. The blue one is in red light, and the
// red one in white light.
TEST(GLShadows, FallAwayFromTheLightThroughSeveralPanes) {
    GroundStage drawn(true), traced(false);
    for (GroundStage* stage : {&drawn, &traced}) {
        for (const bool isUpper : {false, true}) {
            QelMaterial& pane =
                stage->AddMaterial(isUpper ? QelVector3{1, 0, 0.3f} : QelVector3{0.3f, 0, 1});
            pane.specular = pane.ambient = {0, 0, 0};
            pane.transparency = 0.5f;
            pane.twoSided = 1;
            stage->AddSurface(
                [=](float u, float v) {
                    return QelVector3{2 * u + 1.5f, isUpper ? 1.0f : 0.0f, 1 - 2 * v};
                },
                1, 1, isUpper ? 3 : 2);
        }
        const QelVector3 above = {0, 5, 0}, below = {0, 0, 0};
        QelLightSetPositionAndTarget(stage->scene->lightList, &above, &below);
        stage->PlaceLights();
        stage->LookFrom({2.5f, 6, 6}, {2.5f, 0.5f, 0});
        stage->Show("panes");
    }
    EXPECT_LT(Difference(drawn, traced), 1.5);
}

// The far side of the ball lies near the ground, and takes as much light as the near one.
TEST(GLShadows, AreDarkInTheMiddleBelowGlass) {
    GroundStage stage(true);
    MakeGlass(stage);
    stage.scene->lightList->softness = 5;
    stage.Show("below soft glass");
    EXPECT_GT(stage.At(148, 118).alpha, 205);
}

// They come from all sides, so the shadow lies below the ball and has no edge.
TEST(GLShadows, FallUnderSurroundingsAlone) {
    GroundStage stage(true);
    const QelMemoryPtr<QelLight> upright(
        QelCreateImageBasedLight(stage.scene->upAxis, {1, 1, 1}, false, 1));
    stage.scene->lightList->specularOn = 0;
    stage.AddLight(kQelLightImageBased, {0, 0, 0}, {0, 0, 0}).transform = upright->transform;
    stage.PlaceLights();
    stage.Show("shadows surroundings");
    const auto shadowAt = [&](int x) { return stage.At(x, 135).alpha; };
    EXPECT_GT(shadowAt(160), 60);
    EXPECT_NEAR(shadowAt(130), shadowAt(190), 25);
    EXPECT_LT(shadowAt(20), 8);
    int widestStep = 0;
    for (int x = 20; x < 160; ++x)
        widestStep = std::max(widestStep, std::abs(shadowAt(x + 1) - shadowAt(x)));
    EXPECT_LT(widestStep, 30);
}

// Two balls with a map, and one without between them: programs come back after others.
TEST(GLShadows, DontDependOnTheOrderOfMaterials) {
    GroundStage stage(true);
    const auto white = [](float, float) { return QelVector4{1, 1, 1, 1}; };
    int material = 1; // after the ball's and the ground's
    for (const bool isMapped : {true, false, true}) {
        QelMaterial& own = stage.AddMaterial({1, 1, 1});
        if (isMapped) stage.AddMap(&own, QelDiffuseMap, 4, 4, white);
        stage.AddBall({1.5f * float(++material - 3), 0.8f, 1.2f}, 0.25f, material);
    }
    stage.RenderState().appData = stage.state->appData;
    stage.Show("shadows order");
    for (const int x : {77, 160, 242}) {
        int brightest = 0;
        for (int y = 0; y < 100; ++y)
            brightest = std::max(brightest, stage.At(x, y).green);
        EXPECT_GT(brightest, 200) << x;
    }
}

// Only those that cast a shadow need room for one.
TEST(GLShadows, ComeFromTheLastOfManyLights) {
    GroundStage stage(true);
    stage.scene->lightList->isOn = 0;
    const auto addLamps = [&](int count, bool castShadows) {
        for (int i = 0; i < count; ++i) {
            QelLight& lamp = stage.AddLight(kQelLightSpot, {2, 3, 1.5f}, {0, -0.5f, 0});
            lamp.falloff = 60;
            lamp.hotspot = 50;
            lamp.isOn = castShadows;
            lamp.intensity = castShadows ? 1 : 0.001f;
        }
        stage.PlaceLights();
    };
    const auto shadowAlpha = [&](const char* name) {
        stage.Show(name);
        return stage.At(80, 115).alpha; // on the ground, to the left of the ball
    };
    addLamps(70, false);
    EXPECT_EQ(shadowAlpha("seventy lights"), 0);
    addLamps(1, true);
    EXPECT_GT(shadowAlpha("seventy lights and one"), 50);
}

// The ground mirrors a ball whose faces have two materials that look alike.
TEST(GLShadows, MirrorEachMaterialTheSame) {
    GroundStage one(true), two(true);
    QelMaterial& twin = two.AddMaterial({0, 0, 0});
    twin = **two.displayList.materials.begin();
    for (int face = 0; face < two.scene->meshList->faces; face += 2)
        two.scene->meshList->face[face].materialID = 2;
    for (GroundStage* stage : {&one, &two}) {
        stage->ground->reflection = 0.6f;
        stage->Show(stage == &one ? "mirrored" : "mirrored twice");
    }
    EXPECT_LT(Difference(one, two), 0.02);
}

// A polished ball under a blue sky, and its image in the ground: that shows the sky at its foot.
TEST(GLShadows, LieInAGroundThatMirrorsTheSkyTheRightWayUp) {
    GroundStage stage(true);
    QelMaterial& steel = **stage.displayList.materials.begin();
    steel.diffuse = steel.specular = {0, 0, 0};
    steel.reflection = stage.ground->reflection = 1;
    stage.AddMap(stage.ground, QelImageBasedLightingMap, 64, 32, [](float, float v) {
        return v < 0.5f ? QelVector4{0, 0, 1, 1} : QelVector4{1, 0, 0, 1};
    });
    const QelMemoryPtr<QelLight> upright(
        QelCreateImageBasedLight(stage.scene->upAxis, {1, 1, 1}, true, 1));
    stage.AddLight(kQelLightImageBased, {0, 0, 0}, {0, 0, 0}).transform = upright->transform;
    stage.PlaceLights();
    stage.Show("mirrored steel");
    EXPECT_GT(stage.At(160, 60).blue, stage.At(160, 60).red + 100);
    EXPECT_GT(stage.At(160, 145).red, stage.At(160, 145).blue + 100);
    EXPECT_GT(stage.At(160, 195).blue, stage.At(160, 195).red + 100);
}

// Two glowing panes of glass over a ground that mirrors, the nearer one first in the scene.
TEST(GLShadows, MirrorTheNearerGlassBeforeTheFarther) {
    GroundStage stage(true);
    stage.ground->reflection = 0.6f;
    for (const bool isNear : {true, false}) {
        QelMaterial& glass = stage.AddMaterial({0, 0, 0});
        glass.emissive = isNear ? QelVector3{0, 1, 0} : QelVector3{1, 0, 0};
        glass.transparency = 0.5f;
        glass.ambient = glass.specular = {0, 0, 0};
        stage.AddSurface(
            [=](float u, float v) {
                return QelVector3{3 * u - 1.5f, v - 0.9f, isNear ? 1.6f : 1.3f};
            },
            1, 1, isNear ? 2 : 3);
    }
    stage.Show("mirrored glass");
    for (const int x : {100, 160, 220})
        EXPECT_GT(stage.At(x, 165).green, stage.At(x, 165).red + 20) << x;
}

// The end of the shadow lies where the lens is focused.
TEST(GLShadows, AreAsSharpAsTheGroundThatTheyLieOn) {
    GroundStage sharp(true), blurred(true);
    blurred.RenderState().focalBlur = 0.3f;
    blurred.RenderState().focusFraction = 1;
    sharp.Show("shadows sharp");
    blurred.Show("shadows in focus");
    int shadow = 0, different = 0;
    for (int y = 100; y < 200; ++y)
        for (int x = 0; x < 112; ++x) {
            shadow += sharp.At(x, y).alpha > 128;
            different += std::abs(sharp.At(x, y).alpha - blurred.At(x, y).alpha) > 64;
        }
    EXPECT_GT(shadow, 50);
    EXPECT_LT(different, shadow);
}

// From hosts that haven't measured the scene yet.
TEST(GLShadows, NeedNoInitialBox) {
    GroundStage measured(true);
    measured.Show("box measured");
    for (const float value : {0.0f, kQelUnsetBoxValue}) {
        GroundStage stage(true);
        stage.RenderState().initialBoundingBox = {value, value, value, value, value,
                                                  value, value, value, value};
        stage.Show("box not measured");
        EXPECT_LT(Difference(measured, stage), 0.5) << value;
    }
}

TEST(GLShadows, AreSwitchedOffByAFileInTheHostsFolder) {
    if (!RunsInOwnFolder()) return;
    GroundStage stage(true);
    ASSERT_TRUE(QelCreateHostFolderFile(kMarkerDisableShadows));
    stage.Show("without shadows");
    QelDeleteFileUTF8(QelHostFolderFilePath(kMarkerDisableShadows));
    EXPECT_EQ(stage.At(112, 115).alpha, 0);
    stage.Show("with shadows");
    EXPECT_GT(stage.At(112, 115).alpha, 50);
}

// Only the points of the plane change, in the place where they are.
TEST(GLShadows, FollowAGroundThatMoves) {
    for (const bool drawn : {true, false}) {
        GroundStage stage(drawn), fresh(drawn);
        stage.Show("ground");
        for (GroundStage* moved : {&stage, &fresh})
            for (QelMesh* mesh = moved->scene->meshList; mesh; mesh = mesh->next)
                if (mesh->meshKind == kQelMeshGroundPlane) {
                    for (int i = 0; i < mesh->vertices; ++i)
                        mesh->vertex[i].y -= 0.5f;
                    mesh->bbox.yMin -= 0.5f;
                    mesh->bbox.yMax -= 0.5f;
                    mesh->untransformedBBox = mesh->bbox;
                }
        stage.Show("ground moved");
        fresh.Show("ground there");
        EXPECT_LT(Difference(stage, fresh), 0.5) << drawn;
    }
}

TEST(GLShadows, HaveTheSameGrainInEveryTile) {
    GroundStage whole(true), tiled(true);
    for (GroundStage* stage : {&whole, &tiled})
        stage->scene->lightList->softness = 5;
    const QelRect tile = {93, 5, 200, 216};
    tiled.record->drawBuffer.tileRect = tile;
    EXPECT_EQ(whole.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(tiled.Render(), QEL_ERROR_NONE);
    int different = 0;
    for (int y = tile.top; y < tile.bottom; ++y)
        for (int x = tile.left; x < tile.right; ++x)
            different +=
                std::abs(whole.At(x, y).alpha - tiled.At(x - tile.left, y - tile.top).alpha) > 3;
    EXPECT_LT(different, 40) << "but for edges";
}

// From both sides, by lights that have the same id.
TEST(GLShadows, StayWithTheirLightsFromFrameToFrame) {
    GroundStage stage(true);
    QelLight& other = stage.AddLight(kQelLightInfinite, {-3, 4, 1}, {0, 0, 0});
    strcpy(other.id, stage.scene->lightList->id);
    stage.PlaceLights();
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> first = stage.pixels;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(stage.pixels == first);
}

// A lamp over a floor, in a scene that lies far from the origin.
TEST(GLShadows, HaveNoSpecksWhereNumbersAreCoarse) {
    std::vector<uint8_t> pictures[2];
    for (const bool isFar : {false, true}) {
        const float x = isFar ? 3000 : 0;
        EngineStage stage(160, 100);
        stage.RemoveMeshes();
        stage.AddBall({x, 0, 0}, 1, 0);
        stage.AddSurface(
            [=](float u, float v) {
                return QelVector3{x + 10 * u - 5, -1, 5 - 10 * v};
            },
            1, 1, 0);
        stage.scene->lightList->specularOn = 0;
        stage.AddLight(kQelLightSpot, {x - 3, 3, 2}, {x, 0, 0}).falloff = 70;
        stage.LookFrom({x, 3, 9}, {x, -0.3f, 0});
        stage.RenderState().fieldOfView = 40;
        stage.Measure();
        stage.DrawWithGL();
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        pictures[isFar] = stage.pixels;
    }
    int different = 0;
    for (size_t i = 0; i < pictures[0].size(); ++i)
        different += std::abs(pictures[0][i] - pictures[1][i]) > 30;
    EXPECT_LT(different, 40);
}

// Most of a picture's time went into maps that nobody had changed.
TEST(GLShadows, AreDrawnOnceWhileOnlyTheCameraMoves) {
    GroundStage stage(true);
    const auto drawnTriangles = [&] {
        gQelGLDrawTotals.gpuTriangles = 0;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        return gQelGLDrawTotals.gpuTriangles;
    };
    const uint64_t withMaps = drawnTriangles();
    stage.LookFrom({0.4f, 1.6f, 7}, {0, -0.4f, 0});
    EXPECT_EQ(2 * drawnTriangles(), withMaps);
}

// As a new render state has it.
TEST(GLShadows, AreThereWithoutAnAskedQuality) {
    const LogCapture log;
    GroundStage stage(true);
    stage.RenderState().shadowQuality = 0;
    for (const float softness : {0.0f, 0.1f, 0.2f}) { // new maps each time
        stage.scene->lightList->softness = softness;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    }
    EXPECT_GT(stage.At(112, 115).alpha, 50);
    const std::string text = log.Text(), complaint = "Could not determine shadow quality";
    EXPECT_EQ(text.find(complaint), text.rfind(complaint));
}

// The host tells of none of these.
TEST(GLShadows, AreThoseOfANewEngineAfterAnyChange) {
    const struct {
        const char* name;
        void (*change)(GroundStage&);
    } changes[] = {
        {"clearer",
         [](GroundStage& s) { s.displayList.materials.begin()[0]->transparency = 0.9f; }},
        {"solid", [](GroundStage& s) { s.displayList.materials.begin()[0]->transparency = 0; }},
        {"other color",
         [](GroundStage& s) {
             s.displayList.materials.begin()[0]->diffuse = {0, 1, 0};
         }},
        {"paler shadow", [](GroundStage& s) { s.scene->meshList->opacity = 0.4f; }},
        {"no shadow", [](GroundStage& s) { s.scene->meshList->castShadows = 0; }},
        {"softer light", [](GroundStage& s) { s.scene->lightList->softness = 4; }},
        {"nearer camera",
         [](GroundStage& s) {
             s.LookFrom({-0.8f, 0.2f, 2.5f}, {-1, -1, 0});
             s.RenderState().fieldOfView = 20;
         }},
    };
    for (const auto& [name, change] : changes) {
        GroundStage stage(true);
        stage.RenderState().shadowQuality = 2; // the largest maps take seconds
        MakeGlass(stage);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        const std::vector<uint8_t> before = stage.pixels;
        change(stage);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        const std::vector<uint8_t> changed = stage.pixels;
        EXPECT_TRUE(changed != before) << name;
        stage.engine.reset();
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(stage.pixels == changed) << name;
    }
}

// A low wall on the ground in front of the ball, whose corners lie outside the picture.
TEST(GLShadows, StayBehindFacesThatMakeRoomForDots) {
    int heights[2];
    for (const bool dotted : {false, true}) {
        GroundStage stage(true);
        stage.AddMaterial({1, 1, 1}).emissive = {1, 1, 1};
        stage.AddSurface(
            [](float u, float v) {
                return QelVector3{20 * u - 10, 0.2f * v - 1, 1.5f};
            },
            1, 1, 2);
        stage.Settings().render_points = dotted;
        stage.Settings().pointSize = 8;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.Save(dotted ? "wall with dots.png" : "wall.png");
        heights[dotted] = 0;
        for (int y = 0; y < 200; ++y)
            heights[dotted] += stage.At(40, y).green > 240;
    }
    EXPECT_GT(heights[0], 5);
    EXPECT_EQ(heights[0], heights[1]);
}
