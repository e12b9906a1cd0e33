#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "host/editor/ShaderFiles.h"
#include "scene/print/QelPrintDefaults.h"
#include "tests/engine/EngineStage.h"

namespace {

// Red on the left, green on the right, blue above, and dark below.
QelVector4 Sky(float u, float v) {
    if (v < 0.3f) return {0.2f, 0.3f, 1, 1};
    if (v > 0.7f) return {0.1f, 0.1f, 0.1f, 1};
    return u < 0.5f ? QelVector4{1, 0.2f, 0.1f, 1} : QelVector4{0.2f, 0.9f, 0.2f, 1};
}

// A mirror and a white ball under that sky, without any other light.
class SkyStage : public EngineStage {
public:
    explicit SkyStage(bool drawn) : EngineStage(480, 240) {
        scene->lightList->specularOn = 0;
        QelMaterial& mirror = AddMaterial({0, 0, 0});
        mirror.reflection = 1;
        mirror.specular = {0, 0, 0};
        AddMaterial({1, 1, 1}).specular = {0, 0, 0};
        AddSurroundings(256, 128, Sky);
        AddBall({-2.2f, 0, 0}, 1, 1);
        AddBall({2.2f, 0, 0}, 1, 2);
        PlaceLights();
        RenderState().pixelAspectRatio = 1;
        if (drawn) DrawWithGL();
    }
};

} // namespace

TEST(GLSurroundings, LookLikeTheRayTracedOnes) {
    SkyStage drawn(true), traced(false);
    EXPECT_EQ(drawn.Render(), QEL_ERROR_NONE);
    drawn.Save("sky-drawn.png");
    for (int& pass = traced.RenderState().progressivePass; pass < 8; ++pass)
        traced.Render();
    traced.Save("sky-traced.png");

    for (const auto& [x, y] : {std::pair{30, 120}, {90, 120}, {72, 70}, {72, 170}})
        EXPECT_TRUE(IsNear(drawn.At(x, y), traced.At(x, y), 4)) << "mirror at " << x << ", " << y;

    // The traced light is noisy, so areas are compared: those that no other ball stands before.
    const auto mean = [](const HostStage& stage, int left, int top) {
        constexpr int kSide = 24;
        std::array<int, 3> sum = {};
        for (int i = 0; i < kSide * kSide; ++i) {
            const HostStage::Pixel pixel = stage.At(left + i % kSide, top + i / kSide);
            sum[0] += pixel.red, sum[1] += pixel.green, sum[2] += pixel.blue;
        }
        for (int& channel : sum)
            channel /= kSide * kSide;
        return sum;
    };
    for (const auto& [x, y] : {std::pair{395, 60}, {395, 160}, {445, 110}})
        for (size_t channel = 0; channel < 3; ++channel)
            EXPECT_NEAR(mean(drawn, x, y)[channel], mean(traced, x, y)[channel], 25)
                << x << ", " << y << ", " << channel;
}

// Those of a ball's own, moved by the width of their image.
TEST(GLSurroundings, BeginAgainWhereTheyEnd) {
    std::vector<uint8_t> pictures[2];
    for (const int offset : {0, 1}) {
        SkyStage stage(true);
        const auto materials = stage.displayList.materials;
        const auto sky = std::ranges::find_if(materials, [](const QelMaterial* material) {
            return material->maps[QelImageBasedLightingMap].map[0];
        });
        ASSERT_NE(sky, materials.end());
        QelTextureMatProp& own = materials.first[1]->maps[QelSphereEnvironmentMap];
        own = (*sky)->maps[QelImageBasedLightingMap];
        own.uOffset = float(offset);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        pictures[offset] = stage.pixels;
    }
    EXPECT_EQ(pictures[0], pictures[1]);
}

// A ball of steel, drawn and ray traced.
TEST(GLSurroundings, AreMirroredByPolishedAndByBrushedSteel) {
    const auto dusk = [](float, float v) {
        const float height = std::cos(v * float(M_PI));
        return QelVector4{0.5f - 0.5f * height, 0.3f, 0.5f + 0.5f * height, 1};
    };
    enum Around { kImage, kOwnImage, kColor, kHidden };
    const struct {
        const char* name;
        Around around;
        float roughness;
    } balls[] = {{"polished", kImage, 0},     {"brushed", kImage, 0.8f},
                 {"rough", kImage, 1},        {"brushed, own image", kOwnImage, 0.8f},
                 {"plain sky", kColor, 0.5f}, {"hidden sky", kHidden, 0}};
    for (const auto& ball : balls) {
        const auto show = [&](EngineStage& stage, bool drawn) {
            stage.scene->lightList->specularOn = 0;
            QelMaterial& steel = **stage.displayList.materials.begin();
            steel.diffuse = steel.specular = {0, 0, 0};
            steel.reflection = 1;
            steel.roughness = ball.roughness;
            if (ball.around == kOwnImage)
                stage.AddMap(&steel, QelSphereEnvironmentMap, 128, 64, dusk);
            QelMaterial& sky = stage.AddSurroundings(128, 64, dusk);
            if (ball.around == kColor) {
                sky.maps[QelImageBasedLightingMap] = {};
                stage.scene->lightList->next->color = {0.2f, 0.5f, 0.8f};
            }
            stage.RenderState().iblOff = ball.around == kHidden;
            stage.PlaceLights();
            if (drawn) stage.DrawWithGL();
            for (int& pass = stage.RenderState().progressivePass; pass < (drawn ? 1 : 64); ++pass)
                EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            stage.Save(std::string(ball.name) + (drawn ? "-drawn.png" : "-traced.png"));
        };
        EngineStage drawn, traced;
        show(drawn, true);
        show(traced, false);
        const auto rowsColor = [](const EngineStage& stage, int y) {
            constexpr int kLeft = 40, kWidth = 16;
            std::array<int, 2> sum = {};
            for (int x = kLeft; x < kLeft + kWidth; ++x) {
                sum[0] += stage.At(x, y).red;
                sum[1] += stage.At(x, y).blue;
            }
            return std::array{sum[0] / kWidth, sum[1] / kWidth};
        };
        for (const int y : {18, 27, 36, 45})
            for (size_t channel = 0; channel < 2; ++channel)
                EXPECT_NEAR(rowsColor(drawn, y)[channel], rowsColor(traced, y)[channel], 12)
                    << ball.name << " in row " << y << ", " << channel;
    }
}

// All rays lead into the red of the sky, close to where its green begins.
TEST(GLSurroundings, ShowOneColorToParallelRays) {
    SkyStage drawn(true), traced(false);
    for (SkyStage* stage : {&drawn, &traced}) {
        stage->LookFrom({0.5f, 0, 6}, {0, 0, 0});
        stage->RenderState().orthographic = 1;
        stage->RenderState().orthographicScale = 4;
        stage->RenderState().backgroundFromIBL = 1;
        EXPECT_EQ(stage->Render(), QEL_ERROR_NONE);
    }
    drawn.Save("parallel-sky-drawn.png");
    traced.Save("parallel-sky-traced.png");
    for (const auto& [x, y] : {std::pair{5, 5}, {475, 5}, {240, 5}, {5, 235}, {475, 235}}) {
        EXPECT_NEAR(drawn.At(x, y).red, traced.At(x, y).red, 4) << x << ", " << y;
        EXPECT_NEAR(drawn.At(x, y).green, traced.At(x, y).green, 4) << x << ", " << y;
    }
}

// A glossy ball shines as the light of the sky is strong. Its tint is that of the image alone.
TEST(GLSurroundings, GiveHighlightsAsStrongAsTheirLight) {
    for (const float intensity : {0.3f, 1.0f}) {
        SkyStage drawn(true), traced(false);
        for (SkyStage* stage : {&drawn, &traced}) {
            QelMaterial& glossy = **stage->displayList.materials.begin();
            glossy.diffuse = {0, 0, 0};
            glossy.specular = {1, 1, 1};
            glossy.shininess = 0.5f;
            for (QelLight* light = stage->scene->lightList; light; light = light->next) {
                light->intensity = intensity;
                light->color = {1, 0.3f, 0.3f};
            }
            int& pass = stage->RenderState().progressivePass;
            for (pass = 0; pass < (stage == &drawn ? 1 : 16); ++pass)
                EXPECT_EQ(stage->Render(), QEL_ERROR_NONE);
            stage->Save("glossy-" + std::to_string(intensity) +
                        (stage == &drawn ? "-drawn.png" : "-traced.png"));
        }
        const auto mean = [](const HostStage& stage, int left, int HostStage::Pixel::*channel) {
            constexpr int kSide = 20;
            int sum = 0;
            for (int i = 0; i < kSide * kSide; ++i)
                sum += stage.At(left + i % kSide, 110 + i / kSide).*channel;
            return sum / (kSide * kSide);
        };
        EXPECT_NEAR(mean(drawn, 205, &HostStage::Pixel::red),
                    mean(traced, 205, &HostStage::Pixel::red), 15);
        EXPECT_NEAR(mean(drawn, 255, &HostStage::Pixel::green),
                    mean(traced, 255, &HostStage::Pixel::green), 15);
    }
}

TEST(GLSurroundings, LeavePrintsToTheirOwnLights) {
    int brightness[2];
    for (const bool hasSky : {false, true}) {
        SkyStage stage(true);
        (*stage.displayList.materials.begin())->specular = {1, 1, 1};
        QelPrintSettings& print = stage.record->printSettings;
        QelInitPrintSettings(&print);
        stage.RenderState().printPreview = &print;
        stage.RenderState().iblOff = !hasSky;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.Save(hasSky ? "print below a sky.png" : "print.png");
        brightness[hasSky] = stage.At(225, 110).green;
    }
    EXPECT_GT(brightness[0], 10);
    EXPECT_EQ(brightness[0], brightness[1]);
}

// A dim light still shows a bright sky, in its own tint.
TEST(GLSurroundings, ShowASkyInTheTintOfItsLight) {
    SkyStage drawn(true), traced(false);
    for (SkyStage* stage : {&drawn, &traced}) {
        stage->RenderState().backgroundFromIBL = 1;
        for (QelLight* light = stage->scene->lightList; light; light = light->next)
            if (light->type == kQelLightImageBased) light->color = {0.05f, 0.1f, 0.1f};
        EXPECT_EQ(stage->Render(), QEL_ERROR_NONE);
    }
    drawn.Save("tinted-sky-drawn.png");
    traced.Save("tinted-sky-traced.png");
    for (const auto& [x, y] : {std::pair{150, 20}, {330, 20}, {150, 225}, {90, 120}, {72, 70}}) {
        const HostStage::Pixel a = drawn.At(x, y), b = traced.At(x, y);
        EXPECT_NEAR(a.red, b.red, 4) << x << ", " << y;
        EXPECT_NEAR(a.green, b.green, 4) << x << ", " << y;
        EXPECT_NEAR(a.blue, b.blue, 4) << x << ", " << y;
    }
    EXPECT_GT(drawn.At(330, 20).green, 200);
}

// The host has a picture for the left view and one for the right, in which a bar lies farther left.
TEST(GLSurroundings, MoveEvenlyBetweenTheHostsPictures) {
    constexpr int kWidth = 192, kHeight = 128, kViews = 5;
    for (const bool drawn : {true, false}) {
        EngineStage stage(kWidth, kHeight);
        QelMaterial& ground = stage.AddMaterial({0, 0, 0});
        ground.isGroundPlaneMaterial = 1;
        stage.AddMap(
            &ground, QelSphereEnvironmentMap, 4 * kWidth, 2 * kHeight, [](float u, float v) {
                const float bar = u < 0.5f ? 0.22f : 0.14f, x = u < 0.5f ? 2 * u : 2 * u - 1;
                const float light = std::exp(-800 * (x - bar) * (x - bar));
                return v < 0.5f ? QelVector4{light, light, 1, 1} : QelVector4{light, light, 0, 1};
            });
        stage.RenderState().backgroundImageCount = 2;
        stage.RenderState().backgroundRect = {0, 0, kHeight, kWidth};
        stage.RenderState().viewCount = kViews;
        stage.RenderState().pixelAspectRatio = 1;
        stage.RenderState().resolution = kViews * stage.Settings().linesPerInch;
        stage.Settings().stereoEnabled = 1;
        stage.Settings().stereoType = k3DStereoVerticalInterlaced;
        if (drawn) {
            stage.RenderState().useRaytracer = 0;
            stage.RenderState().renderQuality = kRenderQualityHigh;
            stage.RenderState().shaderProviderFunction = ServeShaderFile;
            stage.Settings().face_style = k3DStyleSmooth;
        }
        for (int view = 1; view <= kViews; ++view) { // from the right
            stage.Settings().stereoViewIndex = view;
            ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
            stage.Save("between " + std::to_string(view) + (drawn ? " drawn.png" : " traced.png"));
            double sum = 0, weighted = 0;
            for (int x = 0; x < kWidth / 3; ++x) {
                sum += stage.At(x, 100).red;
                weighted += x * stage.At(x, 100).red;
            }
            const float fromLeft = float(kViews - view) / (kViews - 1);
            EXPECT_NEAR(weighted / sum, kWidth * (0.22f - 0.08f * fromLeft), 1) << view << drawn;
            EXPECT_GT(stage.At(5, 10).blue, 200) << "the upper half";
            EXPECT_LT(stage.At(5, 118).blue, 50) << "the lower half";
        }
    }
}
