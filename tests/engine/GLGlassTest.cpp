// Clear glass, which OpenGL draws without bending the view.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

#include "tests/engine/EngineStage.h"

namespace {

constexpr int kWidth = 96, kHeight = 64, kLeft = 28; // of the ball

// A ball of clear glass, before a grey wall or before nothing.
class GlassStage : public EngineStage {
public:
    GlassStage(bool hasSky, bool hasWall, bool useCg) : EngineStage(kWidth, kHeight) {
        QelMaterial& glass = **displayList.materials.begin();
        glass.transparency = 1;
        glass.ior = 1.5f;
        QelMaterial& wall = AddMaterial({0, 0, 0});
        wall.specular = {0, 0, 0};
        wall.emissive = {0.6f, 0.6f, 0.6f};
        if (hasWall)
            AddSurface(
                [](float u, float v) {
                    return QelVector3{8 * u - 4, 8 * v - 4, -2};
                },
                1, 1, 1);
        if (hasSky)
            AddSurroundings(64, 32, [](float, float v) {
                return v < 0.5f ? QelVector4{0.3f, 0.5f, 1, 1} : QelVector4{0.4f, 0.3f, 0.1f, 1};
            });
        DrawWithGL();
        constexpr int kCgSurfaces = -2;
        if (useCg) RenderState().surfaceShaderGeneration = kCgSurfaces;
    }

    void Show(const std::string& name) {
        EXPECT_EQ(Render(), QEL_ERROR_NONE);
        Save(name + ".png");
    }
};

float Brightness(const HostStage::Pixel& pixel) {
    return 0.3f * pixel.red + 0.59f * pixel.green + 0.11f * pixel.blue;
}

TEST(GLGlass, ShinesAtItsRimAndDarkensNothing) {
    for (const bool hasSky : {false, true})
        for (const bool useCg : {false, true}) {
            const std::string name =
                std::string("glass") + (hasSky ? " under a sky" : "") + (useCg ? " in Cg" : "");
            GlassStage stage(hasSky, true, useCg);
            stage.Show(name);
            const float wall = Brightness(stage.At(1, kHeight / 2));
            const auto gleam = [&](int x, int y) { return Brightness(stage.At(x, y)) - wall; };
            for (int y = 0; y < kHeight; ++y)
                for (int x = 0; x < kWidth; ++x)
                    ASSERT_GT(gleam(x, y), -3) << name << " at " << x << ", " << y;
            for (const int x : {kLeft, kWidth - 1 - kLeft})
                EXPECT_GT(gleam(x, kHeight / 2), gleam(kWidth / 2, kHeight / 2) + 15) << name;
        }
}

// An empty layer has nothing that could get brighter: there the glass covers a little itself.
TEST(GLGlass, IsSeenBeforeNothing) {
    for (const bool hasSky : {false, true}) {
        GlassStage stage(hasSky, false, false);
        stage.Show(hasSky ? "glass alone under a sky" : "glass alone");
        EXPECT_EQ(stage.At(1, 1).alpha, 0);
        EXPECT_GT(stage.At(kLeft, kHeight / 2).alpha, 40) << hasSky;
        EXPECT_LT(stage.At(kWidth / 2, kHeight / 2).alpha, 60) << hasSky;
    }
}

// Leaves often have an index of refraction, too.
TEST(GLGlass, HasHolesWhereAnImageIsCutOut) {
    GlassStage stage(false, false, false);
    QelMaterial& leaf = **stage.displayList.materials.begin();
    leaf.transparency = 0;
    stage.AddMap(&leaf, QelDiffuseMap, 16, 16, [](float, float v) {
        return QelVector4{0, 1, 0, v < 0.5f ? 1.0f : 0.0f};
    });
    leaf.maps[QelOpacityMap] = leaf.maps[QelDiffuseMap];
    stage.Show("cut out");
    EXPECT_EQ(stage.At(kWidth / 2, kHeight / 2 - 10).alpha, 255);
    EXPECT_EQ(stage.At(kWidth / 2, kHeight / 2 + 10).alpha, 0);
}

TEST(GLGlass, IsDarkWhereNoLampShines) {
    GlassStage stage(false, true, false);
    stage.Settings().render_shadows = 1;
    const auto rim = [&](const char* name) {
        stage.Show(name);
        const auto at = [&](int x) { return Brightness(stage.At(x, kHeight / 2)); };
        return std::max(at(kLeft), at(kWidth - 1 - kLeft)) - at(1);
    };
    EXPECT_GT(rim("glass in the light"), 15);
    stage.AddSurface( // over all, and behind the viewer
        [](float u, float v) {
            return QelVector3{20 * u - 8, 5, 14 - 20 * v};
        },
        1, 1, 1);
    EXPECT_LT(rim("glass in the shade"), 3);
}

// The red pane stands before the green one, and comes first in the scene or last. Hosts without a
// list of faces say so with 0 or less.
TEST(GLGlass, ShowsTheFartherPaneThroughTheNearer) {
    for (const int listed : {-1, 0})
        for (const bool isFirst : {false, true}) {
            GlassStage stage(false, false, false);
            for (const bool isNear : {isFirst, !isFirst}) {
                QelMaterial& pane = stage.AddMaterial({0, 0, 0});
                pane.specular = {0, 0, 0};
                pane.emissive = isNear ? QelVector3{1, 0, 0} : QelVector3{0, 1, 0};
                pane.transparency = 0.3f;
                stage.AddSurface(
                    [=](float u, float v) {
                        return QelVector3{8 * u - 4, 8 * v - 4, isNear ? 2.0f : 1.5f};
                    },
                    1, 1,
                    int(stage.displayList.materials.end() - stage.displayList.materials.begin()) -
                        1);
            }
            stage.RenderState().faceListCount = listed;
            stage.Show("panes");
            const HostStage::Pixel pixel = stage.At(5, kHeight / 2);
            EXPECT_GT(pixel.red, 2 * pixel.green) << listed << isFirst;
            EXPECT_GT(pixel.green, 30) << listed << isFirst;
        }
}

TEST(GLGlass, HasABoxLikeOthers) {
    std::vector<uint8_t> pictures[2];
    for (const bool isGlass : {false, true}) {
        GlassStage stage(false, false, false);
        (*stage.displayList.materials.begin())->transparency = isGlass;
        stage.Settings().face_style = stage.Settings().edge_style = k3DStyleBoundingBox;
        stage.Settings().render_edges = 1;
        stage.Show("box");
        pictures[isGlass] = stage.pixels;
    }
    EXPECT_EQ(pictures[0], pictures[1]);
}

// It comes first in the scene.
TEST(GLGlass, LeavesNoHolesInAnyStyle) {
    for (const auto& [style, isBlended] : {std::pair{k3DStyleUnlitTexture, true},
                                           {k3DStyleUnlitTexture, false},
                                           {k3DStyleCartoon, true},
                                           {k3DStereoRedBlue, true}, // as in a preset
                                           {k3DStyleSketched, true}})
        for (const QelRenderQuality quality : {kRenderQualityLow, kRenderQualityHigh}) {
            EngineStage stage(kWidth, kHeight);
            stage.AddMaterial({0, 1, 0}).transparency = 0.5f;
            stage.AddSurface(
                [](float u, float v) {
                    return QelVector3{2 * u - 1, 2 * v - 1, 2};
                },
                1, 1, 1);
            stage.DrawWithGL();
            stage.RenderState().renderQuality = quality;
            stage.Settings().face_style = style;
            stage.Settings().unlitOverride = isBlended;
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            EXPECT_EQ(stage.At(kWidth / 2, kHeight / 2).alpha, 255) << style << ", " << quality;
        }
}

// Before nothing, too: the host gets colours that aren't multiplied by their alpha.
TEST(GLGlass, HasItsFullColorInEveryStyle) {
    for (const QelRenderStyle style : {k3DStyleSmooth, k3DStyleGeometryPreview, k3DStylePresetFaces,
                                       k3DDiffuseLightingOnly, k3DStyleCartoon}) {
        GlassStage stage(false, false, false);
        QelMaterial& glass = **stage.displayList.materials.begin();
        glass.transparency = 0.5f;
        glass.ior = 1;
        glass.diffuse = glass.specular = {0, 0, 0};
        glass.emissive = {0, 0.8f, 0};
        stage.Settings().face_style = style;
        stage.Show("full color");
        EXPECT_NEAR(stage.At(kWidth / 2, kHeight / 2).green, 204, 4) << style;
        EXPECT_NEAR(stage.At(kWidth / 2, kHeight / 2).alpha, 191, 4) << style;
    }
}

// Leaves often have an image of their holes. The red card stands before the green one.
TEST(GLGlass, CoversWhatIsBehindItsSolidParts) {
    for (const QelRenderStyle style : {k3DStyleSmooth, k3DStyleUnlitTexture, k3DStyleCartoon})
        for (const bool isFirst : {false, true}) {
            GlassStage stage(false, false, false);
            for (const bool isNear : {isFirst, !isFirst}) {
                QelMaterial& card = stage.AddMaterial({isNear ? 1.0f : 0, isNear ? 0 : 1.0f, 0});
                stage.AddMap(&card, QelOpacityMap, 4, 4, [](float, float) {
                    return QelVector4{0.96f, 0.96f, 0.96f, 1}; // nearly white, as after compression
                });
                stage.AddSurface(
                    [=](float u, float v) {
                        return QelVector3{2 * u - 1, 2 * v - 1, isNear ? 2.0f : 1.5f};
                    },
                    1, 1, isNear == isFirst ? 2 : 3);
            }
            stage.RenderState().renderQuality = kRenderQualityLow;
            stage.Settings().face_style = style;
            stage.Settings().unlitOverride = 1;
            stage.Show("cards");
            const HostStage::Pixel pixel = stage.At(kWidth / 2, kHeight / 2);
            EXPECT_GT(pixel.red, 2 * pixel.green) << style << isFirst;
        }
}

// While one works, too, where it is drawn before them.
TEST(GLGlass, TintsLeavesBehindIt) {
    GlassStage stage(false, false, false);
    QelMaterial& leaf = stage.AddMaterial({0, 0, 0});
    leaf.emissive = {0.8f, 0, 0};
    stage.AddMap(&leaf, QelOpacityMap, 4, 4, [](float, float) { return QelVector4{1, 1, 1, 1}; });
    QelMaterial& pane = stage.AddMaterial({0, 0, 0});
    pane.emissive = {0, 0, 0.8f};
    pane.transparency = 0.5f;
    for (const int material : {2, 3}) // the last one comes first
        stage.AddSurface(
            [=](float u, float v) {
                return QelVector3{2 * u - 1, 2 * v - 1, 0.5f * material};
            },
            1, 1, material);
    stage.RenderState().renderQuality = kRenderQualityLow;
    stage.Show("glass before a leaf");
    EXPECT_GT(stage.At(kWidth / 2, kHeight / 2).blue, 60);
    EXPECT_GT(stage.At(kWidth / 2, kHeight / 2).red, 60);
}

// The preview of one mesh shows its shape alone. Its near parts come first.
TEST(GLGlass, IsSolidInThePreviewOfAMesh) {
    std::vector<uint8_t> pictures[3];
    for (const int kind : {0, 1, 2}) { // paper, paper with holes, glass
        GlassStage stage(false, false, false);
        QelMaterial& paper = stage.AddMaterial({1, 1, 1});
        paper.twoSided = 1;
        paper.transparency = kind == 2;
        const auto wave = [](float u, float v) {
            return QelVector3{2 * std::sin(9 * u), 2 * v - 1, 2 - 3 * u};
        };
        strcpy(stage.AddSurface(wave, 24, 1, 2).mesh->meshID, "wave");
        if (kind == 1)
            stage.AddMap(&paper, QelOpacityMap, 4, 4, [](float, float) {
                return QelVector4{0, 0, 0, 1};
            });
        stage.RenderState().renderQuality = kRenderQualityLow;
        stage.Settings().face_style = k3DStyleGeometryPreview;
        strcpy(stage.RenderState().geometryPreview, "wave");
        stage.Show("preview of a wave");
        pictures[kind] = stage.pixels;
    }
    EXPECT_EQ(pictures[0], pictures[1]);
    EXPECT_EQ(pictures[0], pictures[2]);
}

// While one works, its faces keep the order of the scene.
TEST(GLGlass, ShowsBothItsSidesInEveryOrder) {
    GlassStage stage(false, false, false);
    (*stage.displayList.materials.begin())->transparency = 0.5f;
    stage.RenderState().renderQuality = kRenderQualityLow;
    stage.Show("tinted glass in a hurry");
    for (int y = 20; y <= 44; y += 6)
        for (int x = 36; x <= 60; x += 6)
            EXPECT_NEAR(stage.At(x, y).alpha, 191, 6) << x << ", " << y;
}

} // namespace
