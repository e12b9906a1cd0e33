#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "tests/raytrace/HostStage.h"

namespace {

QelVector4 Sky(float u, float v) {
    const float height = 1 - 2 * v;
    if (std::abs(u - 0.62f) < 0.02f && std::abs(v - 0.3f) < 0.03f) return {160, 140, 110, 1};
    if (height > 0) return {0.85f - 0.6f * height, 0.87f - 0.5f * height, 0.9f - 0.25f * height, 1};
    return {0.33f, 0.28f, 0.22f, 1};
}

} // namespace

TEST(Surroundings, LightAndFillTheScene) {
    HostStage stage(360, 180);
    stage.AddMaterial({0.8f, 0.8f, 0.78f});
    stage.AddMaterial({0.5f, 0.04f, 0.05f}).reflection = 0.2f;
    stage.AddMaterial({0.1f, 0.1f, 0.1f}).reflection = 0.9f;
    QelMaterial& tiles = stage.AddMaterial({1, 1, 1});
    stage.AddMap(&tiles, QelDiffuseMap, 512, 512, [](float u, float v) {
        const bool dark = (int(u * 16) + int(v * 16)) % 2;
        return dark ? QelVector4{0.2f, 0.22f, 0.3f, 1} : QelVector4{0.8f, 0.78f, 0.7f, 1};
    });
    stage.AddSurroundings(1024, 512, Sky);
    for (int i = 0; i < 3; ++i)
        stage.AddBall({2.1f * (i - 1), 0.95f, 0}, 0.95f, i);
    stage.AddFloor(16, 3);
    stage.LookFrom({0, 2.2f, 10}, {0, 0.95f, 0}, 27);
    stage.state->backgroundFromIBL = 1;

    QelRayTracer tracer;
    stage.Render(&tracer, 12);
    stage.Save("raytrace-surroundings.png");
    const HostStage::Pixel sky = stage.At(180, 5), ground = stage.At(180, 50),
                           mirroredSky = stage.At(260, 66);
    EXPECT_GT(sky.blue, 200);
    EXPECT_GT(ground.red, ground.blue + 20);
    EXPECT_GT(mirroredSky.blue, mirroredSky.red + 20);
    EXPECT_LT(stage.At(75, 125).red, stage.At(300, 150).red / 2); // the sun throws shadows
}

// Half of an even light comes back from a grey surface, however the light is gathered.
TEST(Surroundings, AreNeitherCountedTwiceNorLost) {
    for (const uint32_t qualityFactor : {1u, 4u}) {
        HostStage stage(64, 64);
        QelMaterial& grey = stage.AddMaterial({0.5f, 0.5f, 0.5f});
        grey.specular = {0, 0, 0};
        stage.AddSurroundings(64, 32, [](float, float) { return QelVector4{1, 1, 1, 1}; });
        stage.AddBall({0, 0, 0}, 1, 0);
        stage.LookFrom({0, 0, 5}, {0, 0, 0}, 40);
        stage.state->currentRenderSettings.qualityFactor = qualityFactor;
        QelRayTracer tracer;
        stage.Render(&tracer, 16);
        int sum = 0;
        for (int i = 0; i < 256; ++i)
            sum += stage.At(24 + i % 16, 24 + i / 16).red;
        EXPECT_NEAR(sum / 256.0, 127.5, 4) << qualityFactor;
    }
}

namespace {

// Red on the left and green on the right, dark below.
QelVector4 FourFields(float u, float v) {
    const float light = v < 0.5f ? 0.8f : 0.3f;
    return u < 0.5f ? QelVector4{light, 0, 0, 1} : QelVector4{0, light, 0, 1};
}

} // namespace

// Every pixel of a draft, which has one sample, is what the finished picture comes to.
TEST(Surroundings, LightDraftsWithoutNoise) {
    HostStage stage(64, 64);
    stage.AddMaterial({1, 1, 1}).specular = {0, 0, 0};
    stage.AddSurroundings(64, 32, FourFields);
    stage.AddBall({0, 0, 0}, 1, 0);
    stage.LookFrom({0, 0, 5}, {0, 0, 0}, 40);
    QelRayTracer tracer;
    for (const QelVector2 place : {QelVector2{20, 20}, {38, 20}, {20, 38}, {38, 38}}) {
        const auto forEachPixel = [&](auto take) {
            for (int i = 0; i < 36; ++i)
                take(stage.At(int(place.x) + i % 6, int(place.y) + i / 6));
        };
        stage.state->renderQuality = kRenderQualityFinal;
        stage.Render(&tracer, 16);
        double red = 0, green = 0;
        forEachPixel([&](const HostStage::Pixel& pixel) {
            red += pixel.red / 36.0;
            green += pixel.green / 36.0;
        });
        stage.state->renderQuality = kRenderQualityLow;
        stage.Render(&tracer);
        forEachPixel([&](const HostStage::Pixel& pixel) {
            EXPECT_NEAR(pixel.red, red, 24);
            EXPECT_NEAR(pixel.green, green, 24);
        });
    }
}

TEST(Surroundings, ShowTheDocumentsImageWhereItLies) {
    HostStage stage(80, 40);
    QelMaterial& plane = stage.AddMaterial({0, 0, 0});
    plane.isGroundPlaneMaterial = 1;
    stage.AddMap(&plane, QelSphereEnvironmentMap, 160, 80, FourFields);
    stage.state->backgroundImageCount = 1;
    QelRayTracer tracer;
    for (const QelRect& place : {QelRect{0, 0, 40, 80}, QelRect{}}) { // without one: everywhere
        stage.state->backgroundRect = place;
        stage.Render(&tracer);
        EXPECT_NEAR(stage.At(10, 5).red, 204, 3);
        EXPECT_NEAR(stage.At(70, 5).green, 204, 3);
        EXPECT_NEAR(stage.At(10, 35).red, 77, 3);
    }

    // The image ends with the picture, not before.
    stage.Render(&tracer, 16);
    for (const auto& [x, y] : {std::pair{0, 5}, {79, 5}, {10, 0}, {10, 39}})
        EXPECT_EQ(stage.At(x, y).alpha, 255) << x << ", " << y;
    EXPECT_LT(stage.At(79, 5).red, 3);

    // The canvas is the right half of the document.
    stage.state->backgroundRect = {0, -80, 40, 80};
    stage.Render(&tracer);
    EXPECT_NEAR(stage.At(10, 5).green, 204, 3);

    // The image holds two views: one eye sees the left one.
    stage.state->backgroundRect = {0, 0, 40, 80};
    stage.state->backgroundImageCount = 2;
    stage.Render(&tracer);
    EXPECT_NEAR(stage.At(70, 5).red, 204, 3);
}

// It sheds no light, which would take all of it.
TEST(Surroundings, AskForNoMoreOfAPictureThanIsSeen) {
    HostStage stage(40, 40);
    QelMaterial& plane =
        stage.AddSurroundings(16, 8, [](float, float) { return QelVector4{0, 1, 0, 1}; });
    constexpr int kWidth = 2048, kHeight = 1024;
    int texels = 0;
    stage.AddMap(&plane, QelSphereEnvironmentMap, kWidth, kHeight, [&texels](float, float) {
        ++texels;
        return QelVector4{1, 1, 1, 1};
    });
    stage.state->backgroundImageCount = 1;
    stage.state->backgroundRect = {0, 0, 200, 400}; // the canvas shows the upper left
    QelRayTracer tracer;
    stage.Render(&tracer);
    EXPECT_EQ(stage.At(20, 20).red, 255);
    EXPECT_LT(texels, kWidth * kHeight / 4);

    stage.state->backgroundFromIBL = 1; // the sky in its place
    stage.Render(&tracer);
    EXPECT_EQ(stage.At(20, 20).red, 0);
    EXPECT_LT(texels, kWidth * kHeight / 4);
}

TEST(Surroundings, ShedAnotherLightOnceTheyAreRepainted) {
    HostStage stage(64, 64);
    stage.AddMaterial({1, 1, 1}).specular = {0, 0, 0};
    QelVector4 color = {0.6f, 0, 0, 1};
    const QelMaterial& plane =
        stage.AddSurroundings(64, 32, [&color](float, float) { return color; });
    stage.AddBall({0, 0, 0}, 1, 0);
    stage.LookFrom({0, 0, 5}, {0, 0, 0}, 40);
    QelRayTracer tracer;
    stage.Render(&tracer, 4);
    EXPECT_GT(stage.At(32, 32).red, 100);

    color = {0, 0.6f, 0, 1};
    QelTextureKey key = {};
    key.fQuillmereID = plane.maps[QelImageBasedLightingMap].textureID;
    strcpy(key.name, plane.maps[QelImageBasedLightingMap].textureName);
    tracer.UpdateTexture(key, {0, 0, 32, 64}, *stage.state, stage.displayList);
    stage.Render(&tracer, 4);
    EXPECT_GT(stage.At(32, 32).green, 100);
    EXPECT_LT(stage.At(32, 32).red, 20);
}

TEST(Surroundings, AreOfOneColorWhenTheirSlotHasNoImage) {
    HostStage stage(64, 64);
    stage.AddMaterial({1, 1, 1}).specular = {0, 0, 0};
    QelMaterial& plane = stage.AddSurroundings(64, 32, Sky);
    plane.maps[QelImageBasedLightingMap].textureID = -1;
    stage.scene->lightList->color = {0, 0.6f, 0};
    stage.AddBall({0, 0, 0}, 1, 0);
    stage.LookFrom({0, 0, 5}, {0, 0, 0}, 40);
    stage.state->getTextureSizeFunction = [](const QelTextureKey* key, QelDrawBuffer*, void*) {
        ADD_FAILURE() << "There is no image " << key->fQuillmereID;
        return int16_t(-1);
    };
    QelRayTracer tracer;
    QelMaterialPreviewRayTracer preview;
    for (QelRayTracer* each : std::initializer_list<QelRayTracer*>{&tracer, &preview}) {
        stage.Render(each, 4);
        EXPECT_GT(stage.At(32, 32).green, 100);
        EXPECT_LT(stage.At(32, 32).red, 20);
    }
}

// It is quick, since no image is fetched for its light.
TEST(Surroundings, LightThePreviewOfAMaterialInOneColor) {
    HostStage stage(64, 64);
    stage.AddMaterial({1, 1, 1}).specular = {0, 0, 0};
    bool isFetched = false;
    stage.AddSurroundings(64, 32, [&isFetched](float, float) {
        isFetched = true;
        return QelVector4{1, 0, 0, 1};
    });
    stage.scene->lightList->color = {0, 0.6f, 0};
    stage.AddBall({0, 0, 0}, 1, 0);
    stage.LookFrom({0, 0, 5}, {0, 0, 0}, 40);
    QelMaterialPreviewRayTracer preview;
    stage.Render(&preview, 4);
    EXPECT_GT(stage.At(32, 32).green, 100);
    EXPECT_LT(stage.At(32, 32).red, 20);
    EXPECT_FALSE(isFetched);
}
