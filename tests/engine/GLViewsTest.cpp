// What lies between the scene and the eyes that look at it: see-through things, lines, lenses and
// several views.
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "tests/engine/EngineStage.h"

namespace {

// The red ball in the middle, and whatever else a test puts there.
class ViewsStage : public EngineStage {
public:
    explicit ViewsStage(int width = 96, int height = 64) : EngineStage(width, height) {
        DrawWithGL();
        RenderState().resolution = 160; // four views at 40 lines per inch
        Settings().eyeSeparation = 60;
    }

    // A white ball in front, to be seen at different places by the eyes.
    void AddNearBall() {
        AddMaterial({1, 1, 1});
        AddBall({0.3f, 0, 3}, 0.3f, 1);
        Measure();
    }
    void Look(const QelVector3& eye) { LookFrom(eye, {0, 0, 0}); }

    Pixel Middle() const { return At(target.sceneSize.width / 2, target.sceneSize.height / 2); }

    std::vector<uint8_t> Draw() {
        EXPECT_EQ(Render(), QEL_ERROR_NONE);
        return pixels;
    }
    std::vector<uint8_t> DrawView(uint32_t type, int number) {
        Settings().stereoEnabled = 1;
        Settings().stereoType = type;
        Settings().stereoViewIndex = number;
        return Draw();
    }
};

TEST(GLTransparency, ShowsTheFarThroughTheNearFromBothSides) {
    ViewsStage stage;
    stage.AddMaterial({0.1f, 0.8f, 0.1f});
    stage.AddBall({0, 0, 3}, 0.4f, 1);
    stage.AddBall({0, 0, -3}, 0.4f, 1);
    stage.AddMaterial({0.1f, 0.1f, 0.9f});
    stage.AddBall({0, 0, -2}, 0.4f, 2);
    stage.Measure();
    for (QelMaterial* material : stage.displayList.materials)
        material->transparency = 0.5f;
    stage.AddLight(kQelLightInfinite, {2, 4, -5}, {0, 0, 0});

    stage.Settings().render_shadows = 0; // of one colour of glass on another: black
    stage.Look({0, 0, 9});
    stage.Draw();
    stage.Save("see-through front.png");
    const HostStage::Pixel front = stage.Middle();
    EXPECT_GT(front.green, front.red);
    EXPECT_GT(front.red, front.blue);
    EXPECT_GE(front.alpha, 246) << "eight layers, each of which lets half of the light through";

    stage.Look({0, 0, -9});
    stage.Draw();
    stage.Save("see-through back.png");
    const HostStage::Pixel back = stage.Middle();
    EXPECT_GT(back.green, back.blue);
    EXPECT_GT(back.blue, back.red) << "the blue ball is nearer from here";
}

TEST(GLTransparency, HasNoSeamWhereATileCutsAGlass) {
    constexpr int kRounding = 4; // of colours that were divided by a small alpha
    for (const bool isUpright : {true, false}) {
        ViewsStage stage(64, 64);
        stage.AddMaterial({0.1f, 0.1f, 0.9f});
        stage.AddBall({isUpright ? 2.0f : 0, isUpright ? 0 : 2.0f, -1}, 1, 1);
        QelMaterial& glass = stage.AddMaterial({1, 1, 1});
        glass.transparency = 0.95f;
        glass.ior = 1.5f;
        stage.AddBall({isUpright ? 0.3f : 0, isUpright ? 0 : 0.3f, 3}, 0.6f, 2);
        stage.Measure();
        stage.Look({0, 0, 9});
        const auto draw = [&](const QelRect& tile) {
            stage.record->drawBuffer.tileRect = tile;
            return stage.Draw();
        };
        const auto whole = draw({0, 0, 64, 64});
        for (const bool isSecond : {false, true}) {
            const int from = isSecond ? 32 : 0, to = from + 32;
            const QelRect half = isUpright ? QelRect{0, from, 64, to} : QelRect{from, 0, to, 64};
            const auto tile = draw(half);
            const int rowBytes = stage.record->drawBuffer.rowBytes;
            int different = 0;
            for (int y = half.top; y < half.bottom; y++)
                for (int x = 4 * half.left; x < 4 * half.right; x++)
                    different +=
                        std::abs(whole[size_t(256 * y + x)] -
                                 tile[size_t(rowBytes * (y - half.top) + x - 4 * half.left)]) >
                        kRounding;
            EXPECT_EQ(different, 0) << isUpright << isSecond;
        }
    }
}

// A large pane, a small one near its rim on either side, and one that goes right through it. What
// is nearest has the greatest share of a pixel.
TEST(GLTransparency, KeepsSmallAndCrossingPanesInTheirPlaces) {
    const auto draw = [](const QelVector3& eye) {
        auto stage = std::make_unique<ViewsStage>();
        stage->RemoveMesh(stage->displayList.rootNode->firstChild->nextSibling);
        const auto add = [&](const QelVector3& light, const HostStage::Surface& surface) {
            QelMaterial& material = stage->AddMaterial({0, 0, 0});
            material.emissive = light;
            material.transparency = 0.5f;
            material.ambient = material.specular = {0, 0, 0};
            stage->AddSurface(
                surface, 1, 1,
                int(stage->displayList.materials.last - stage->displayList.materials.first) - 1);
        };
        const auto upright = [](float left, float bottom, float size, float z) {
            return [=](float u, float v) {
                return QelVector3{left + size * u, bottom + size * v, z};
            };
        };
        add({0, 1, 0}, upright(-1.5f, -1.5f, 3, 0));
        add({1, 0, 0}, upright(0.8f, 0.8f, 0.4f, 0.1f));
        add({0, 0, 1}, upright(0.8f, -1.2f, 0.4f, -0.1f));
        add({1, 0, 0}, [](float u, float v) {
            return QelVector3{0.4f * u - 1, 2 * v - 1, 1 - 2 * u};
        });
        stage->Measure();
        stage->Look(eye);
        stage->Draw();
        stage->Save(eye.z > 0 ? "panes front.png" : "panes back.png");
        return stage;
    };
    const auto front = draw({0, 0, 8}), back = draw({0, 0, -8});
    const auto at = [](const ViewsStage& stage, float x, float y) {
        const float perUnit = 32 / (8 * std::tan(15 * float(M_PI) / 180));
        return stage.At(int(std::lround(48 + x * perUnit)), int(std::lround(32 - y * perUnit)));
    };
    EXPECT_GT(at(*front, 1, 1).red, at(*front, 1, 1).green + 30);
    EXPECT_GT(at(*back, -1, 1).green, at(*back, -1, 1).red + 30);
    EXPECT_GT(at(*front, 1, -1).green, at(*front, 1, -1).blue + 30);
    EXPECT_GT(at(*back, -1, -1).blue, at(*back, -1, -1).green + 30);
    // The crossing pane comes out of the large one on the left.
    for (const float y : {-0.8f, -0.3f, 0.3f, 0.8f}) {
        EXPECT_GT(at(*front, -0.97f, y).red, at(*front, -0.97f, y).green + 30) << y;
        EXPECT_GT(at(*front, -0.65f, y).green, at(*front, -0.65f, y).red + 30) << y;
        EXPECT_GT(at(*back, 0.97f, y).green, at(*back, 0.97f, y).red + 30) << y;
        EXPECT_GT(at(*back, 0.65f, y).red, at(*back, 0.65f, y).green + 30) << y;
    }
}

// A half clear pane in three times as much light as makes it white, before a black wall.
TEST(GLTransparency, MixesWhatIsBrighterThanWhite) {
    ViewsStage stage;
    for (const bool isPane : {false, true}) {
        QelMaterial& material = stage.AddMaterial({0, 0, 0});
        material.ambient = material.specular = {0, 0, 0};
        if (isPane) material.emissive = {1.6f, 0.8f, 0};
        if (isPane) material.transparency = 0.5f;
        stage.AddSurface(
            [=](float u, float v) {
                return QelVector3{4 * u - 2, 4 * v - 2, isPane ? 2.0f : 1.5f};
            },
            1, 1, isPane ? 2 : 1);
    }
    stage.Measure();
    stage.Draw();
    EXPECT_NEAR(stage.Middle().red, 204, 4);
    EXPECT_NEAR(stage.Middle().green, 102, 4);
}

// A disc by its opacity map, on a square.
TEST(GLTransparency, HasNoDarkRims) {
    ViewsStage stage;
    QelMaterial& material = stage.AddMaterial({0, 0, 0});
    material.emissive = {1, 1, 1};
    stage.AddMap(&material, QelOpacityMap, 64, 64, [](float u, float v) {
        const float away = std::hypot(u - 0.5f, v - 0.5f);
        const float opacity = std::clamp((0.4f - away) * 8, 0.0f, 1.0f);
        return QelVector4{opacity, opacity, opacity, 1};
    });
    stage.AddSurface(
        [](float u, float v) {
            return QelVector3{2 * u - 1, 2 * v - 1, 1.5f};
        },
        1, 1, 1);
    for (QelDLNode* node : QelDLWalk(stage.displayList.rootNode))
        if (const QelMesh* mesh = QelDLMeshOf(*node); mesh && mesh->faces > 2)
            stage.RemoveMesh(node);
    stage.Measure();
    stage.Draw();
    stage.Save("disc.png");
    int soft = 0;
    for (int x = 0; x < 96; x++) {
        const HostStage::Pixel pixel = stage.At(x, 32);
        if (pixel.alpha < 20) continue;
        EXPECT_GT(pixel.red, 225) << x << " " << pixel.alpha;
        soft += pixel.alpha < 235;
    }
    EXPECT_GT(soft, 2);
    EXPECT_EQ(stage.Middle().alpha, 255);
}

TEST(GLEdges, AreAsBrightAsTheSurfaceThatTheyLieOn) {
    for (const QelRenderStyle style : {k3DStyleSmooth, k3DStyleFlat}) {
        ViewsStage stage(320, 200);
        stage.Draw();
        const std::vector<uint8_t> faces = stage.pixels;
        stage.Settings().render_faces = 0;
        stage.Settings().render_edges = 1;
        stage.Settings().edge_style = style;
        stage.Settings().lineWidth = 3;
        stage.Settings().creaseAngle = 0;
        stage.Draw();
        stage.Save("lit edges.png");
        int seen = 0, different = 0;
        for (int y = 60; y < 140; y++)
            for (int x = 120; x < 200; x++) {
                const HostStage::Pixel pixel = stage.At(x, y);
                if (pixel.alpha < 250) continue;
                seen++;
                different += std::abs(pixel.red - faces[size_t(4 * (320 * y + x) + 2)]) > 30;
            }
        EXPECT_GT(seen, 500);
        EXPECT_LT(different, seen / 50) << style;
    }
}

TEST(GLEdges, HaveNoNotchesAtTheCornersOfASquare) {
    for (const QelRenderStyle style : {k3DStyleConstant, k3DStyleBoundingBox}) {
        ViewsStage stage(320, 200);
        stage.RemoveMeshes();
        stage.AddSurface(
            [](float u, float v) {
                return QelVector3{2 * u - 1, 2 * v - 1, 0};
            },
            1, 1, 0);
        stage.Measure();
        stage.Settings().render_faces = 0;
        stage.Settings().render_edges = 1;
        stage.Settings().edge_style = style;
        stage.Settings().lineWidth = 16;
        stage.Draw();
        stage.Save("wide lines.png");
        const float half = 100 / (6 * std::tan(15 * float(M_PI) / 180)); // of its side, in pixels
        for (const float side : {-1.0f, 1.0f}) {
            const int aside = int(half + 4); // from the middle: outside of both lines' ends
            EXPECT_GT(stage.At(160 + int(side) * aside, 100 + int(side) * aside).alpha, 200);
        }
    }
}

// The picture of a closed body is the same without its back faces, also of one that a transform
// mirrors.
TEST(GLViews, CullWhatIsTheBackOfMirroredThings) {
    const QelVector3 kScales[] = {{1, 1, 1}, {-1, 1, 1}, {-1, -1, -1}};
    for (const QelRenderStyle style : {k3DStyleSmooth, k3DStyleConstant})
        for (const bool isGlass : {false, true})
            for (const bool byHost : {false, true}) // who places the whole object
                for (const QelVector3& scale : kScales) {
                    std::vector<uint8_t> pictures[2];
                    for (const bool culls : {false, true}) {
                        ViewsStage stage;
                        if (byHost) stage.RenderState().objectPlacement.scales = scale;
                        for (QelDLNode* node : QelDLWalk(stage.displayList.rootNode))
                            if (QelDLMeshOf(*node) && !byHost) node->matrix = Scaling(scale);
                        QelMaterial& ball = **stage.displayList.materials.begin();
                        ball.twoSided = !culls;
                        if (isGlass) ball.transparency = 0.01f;
                        stage.Settings().face_style = style;
                        stage.Settings().passFlag = culls;
                        pictures[culls] = stage.Draw();
                        stage.Save("culled.png");
                    }
                    int different = 0;
                    for (size_t i = 0; i < pictures[0].size(); i++)
                        different += std::abs(pictures[0][i] - pictures[1][i]) > 8;
                    EXPECT_LT(different, 20)
                        << style << isGlass << byHost << scale.x << scale.y << scale.z;
                }
}

TEST(GLEdges, DrawTheOutlineOfABallWithoutGaps) {
    ViewsStage stage;
    stage.Settings().render_faces = 0;
    stage.Settings().render_edges = 1;
    stage.Settings().edgeFlag = 1;
    stage.Settings().edge_style = k3DStyleConstant;
    stage.Settings().creaseAngle = 40;
    stage.Settings().lineWidth = 2;
    stage.Settings().edgeColor = {1, 1, 1};
    stage.Draw();
    stage.Save("edges.png");
    for (int y = 18; y < 46; y++) {
        int lines = 0;
        for (int x = 1; x < 96; x++)
            lines += stage.At(x, y).alpha > 100 && stage.At(x - 1, y).alpha <= 100;
        EXPECT_EQ(lines, 2) << "row " << y;
    }
}

// How many pixels of the middle row are neither body nor background.
int CountSoftPixels(const ViewsStage& stage) {
    int soft = 0;
    const QelImageSize& size = stage.target.sceneSize;
    for (int x = 0; x < size.width; x++) {
        const int alpha = stage.At(x, size.height / 2).alpha;
        soft += alpha > 10 && alpha < 245;
    }
    return soft;
}

TEST(GLDepthOfField, IsSoftOutsideTheFocusAtAnySize) {
    int soft[2];
    for (const int scale : {1, 2}) {
        ViewsStage stage(96 * scale, 64 * scale);
        stage.RenderState().focalBlur = 0.5f;
        stage.RenderState().focusFraction = 0.5f; // where the outline of the ball is
        stage.Draw();
        stage.Save("in focus.png");
        EXPECT_LE(CountSoftPixels(stage), 4 * scale);
        stage.RenderState().focusFraction = 0;
        stage.Draw();
        stage.Save("out of focus.png");
        soft[scale - 1] = CountSoftPixels(stage);
        EXPECT_EQ(stage.Middle().alpha, 255);
        EXPECT_GT(stage.Middle().red, 2 * stage.Middle().green);
    }
    EXPECT_GE(soft[0], 8);
    EXPECT_NEAR(soft[1], 2 * soft[0], 4);
}

// Each pixel finds out by itself what spreads over it.
TEST(GLDepthOfField, HasNoHolesAtSoftRimsBeforeTheFocus) {
    ViewsStage stage(300, 200);
    stage.RenderState().focalBlur = 0.2f;
    stage.RenderState().focusFraction = 2;
    stage.Draw();
    stage.Save("before the focus.png");
    int holes = 0, soft = 0;
    for (int y = 0; y < 200; y++)
        for (int x = 1; x < 299; x++) {
            const int beside = std::min(stage.At(x - 1, y).alpha, stage.At(x + 1, y).alpha);
            soft += beside > 5 && beside < 100;
            holes += beside > 5 && stage.At(x, y).alpha < beside / 4;
        }
    EXPECT_GT(soft, 1000);
    EXPECT_LT(holes, soft / 1000);
}

// A wall of two colours behind the focus, a cross of thin bars a little before it, and a green disk
// close to the eye; drawn, or ray traced.
class LensStage : public ViewsStage {
public:
    explicit LensStage(bool drawn) : ViewsStage(320, 200), fDrawn(drawn) {
        RemoveMesh(FindBall());
        for (const QelVector3& color : {QelVector3{0.9f, 0.9f, 0.9f},
                                        {0.1f, 0.2f, 0.6f},
                                        {0.9f, 0.1f, 0.1f},
                                        {0.1f, 0.7f, 0.1f}})
            AddGlowing(color);
        AddPane({-8, -5, -6}, {0.9f, 5, -6}, 1);
        AddPane({0.9f, -5, -6}, {8, 5, -6}, 2);
        AddPane({-2, -0.04f, 0.3f}, {2, 0.04f, 0.3f}, 3);
        AddPane({-0.04f, -2, 0.3f}, {0.04f, 2, 0.3f}, 3);
        AddSurface(
            [](float u, float v) {
                const float angle = 2 * float(M_PI) * u;
                return QelVector3{0.3f + 0.3f * v * std::cos(angle),
                                  0.2f + 0.3f * v * std::sin(angle), 3};
            },
            32, 1, 4);
        Measure();
        RenderState().focalBlur = 0.06f;
        RenderState().focusFraction = 0.5f;
        if (drawn) return;
        RenderState().renderQuality = kRenderQualityFinal;
        Settings().face_style = k3DStyleRayTraced;
    }
    void Show(const std::string& name) {
        int& pass = RenderState().progressivePass;
        for (pass = 0; pass < (fDrawn ? 1 : 64); ++pass)
            Draw();
        Save(name + (fDrawn ? " drawn.png" : " traced.png"));
    }

private:
    QelDLNode* FindBall() {
        for (QelDLNode* node : QelDLWalk(displayList.rootNode))
            if (node->nodetype == QelDLGeometryNode) return node;
        return nullptr;
    }
    void AddGlowing(const QelVector3& color) {
        QelMaterial& material = AddMaterial({0, 0, 0});
        material.ambient = material.specular = {0, 0, 0};
        material.emissive = color;
    }
    void AddPane(const QelVector3& from, const QelVector3& to, int material) {
        AddSurface(
            [=](float u, float v) {
                return QelVector3{from.x + (to.x - from.x) * u, from.y + (to.y - from.y) * v,
                                  from.z};
            },
            1, 1, material);
    }
    const bool fDrawn;
};

TEST(GLDepthOfField, LooksAsRayTraced) {
    LensStage drawn(true), traced(false);
    drawn.Show("lens");
    traced.Show("lens");
    double sum = 0;
    int different = 0; // the ray tracer's picture has some grain
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 320; ++x) {
            const HostStage::Pixel p = drawn.At(x, y), q = traced.At(x, y);
            const int difference = std::max(std::abs(p.red - q.red), std::abs(p.green - q.green));
            sum += difference;
            different += difference > 60;
        }
    EXPECT_LT(sum / (320 * 200), 2.5);
    EXPECT_LT(different, 100);
}

TEST(GLStereo, GivesEachEyeItsColors) {
    ViewsStage stage;
    stage.AddNearBall();
    const auto right = stage.DrawView(k3DStereoRedBlue, 1);
    const auto left = stage.DrawView(k3DStereoRedBlue, 2);
    const auto both = stage.DrawView(k3DStereoRedBlue, 0);
    stage.Save("red and blue.png");
    int apart = 0;
    for (size_t i = 0; i < both.size(); i += 4) {
        if (left[i + 3] < 255 || right[i + 3] < 255) continue;
        ASSERT_EQ(both[i + 0], right[i + 0]);
        ASSERT_EQ(both[i + 1], right[i + 1]);
        ASSERT_EQ(both[i + 2], left[i + 2]);
        ASSERT_EQ(both[i + 3], 255);
        apart += left[i] != right[i];
    }
    EXPECT_GT(apart, 50);
}

TEST(GLStereo, GivesEachEyeItsRows) {
    ViewsStage stage;
    stage.AddNearBall();
    stage.RenderState().viewCount = 2; // though a lens sheet would have four
    const auto right = stage.DrawView(k3DStereoHorizontalInterlaced, 1);
    const auto left = stage.DrawView(k3DStereoHorizontalInterlaced, 2);
    const auto both = stage.DrawView(k3DStereoHorizontalInterlaced, 0);
    for (size_t i = 0; i < both.size(); i++)
        ASSERT_EQ(both[i], (i / (96 * 4) % 2 ? right : left)[i]) << i;
    EXPECT_FALSE(left == right);
}

TEST(GLViews, ShowWhatIsBehindAParallelEyeAsRayTraced) {
    for (const bool drawn : {false, true}) {
        ViewsStage stage;
        stage.AddNearBall();
        stage.Look({0, 0, 0.5f}); // within the red ball, before the white one
        stage.RenderState().useRaytracer = !drawn;
        if (!drawn) stage.Settings().face_style = k3DStyleRayTraced;
        stage.RenderState().orthographic = 1;
        stage.RenderState().orthographicScale = 4;
        stage.Draw();
        const auto white = stage.At(53, 32), red = stage.At(38, 32);
        EXPECT_GT(white.green, 100) << drawn;
        EXPECT_GT(red.red, 2 * red.green) << drawn;
        EXPECT_EQ(red.alpha, 255) << drawn;
    }
}

// Without perspective the whole picture moves with the eye, drawn as ray traced.
TEST(GLStereo, MovesParallelViewsWithTheEye) {
    for (const uint32_t type : {k3DStereoRedBlue, k3DStereoVerticalInterlaced}) {
        const auto picture = [&](bool drawn) {
            ViewsStage stage;
            stage.AddNearBall();
            stage.RenderState().useRaytracer = !drawn;
            if (!drawn) stage.Settings().face_style = k3DStyleRayTraced;
            stage.RenderState().orthographic = 1;
            stage.RenderState().orthographicScale = 4;
            stage.DrawView(type, 0);
            stage.Save((drawn ? "parallel drawn " : "parallel traced ") + std::to_string(type) +
                       ".png");
            // The columns where each colour begins and ends in the middle row.
            std::vector<int> edges;
            for (const auto channel : {&HostStage::Pixel::red, &HostStage::Pixel::green}) {
                int first = 96, last = 0;
                for (int x = 0; x < 96; ++x) {
                    const HostStage::Pixel pixel = stage.At(x, 32);
                    if (pixel.alpha < 128 || pixel.*channel < 20) continue;
                    first = std::min(first, x);
                    last = x;
                }
                edges.insert(edges.end(), {first, last});
            }
            return edges;
        };
        const std::vector<int> drawn = picture(true), traced = picture(false);
        for (size_t i = 0; i < drawn.size(); ++i)
            EXPECT_NEAR(drawn[i], traced[i], 1) << type << ", " << i;
    }
}

// Left and right half are the middles of the eyes' views.
TEST(GLStereo, PutsViewsSideBySide) {
    const struct {
        uint32_t type;
        int leftHalf, rightHalf; // 1 is the right eye
        bool mirrored;
    } pictures[] = {
        {k3DStereoSideBySideParallel, 2, 1, false},
        {k3DStereoSideBySideCrossEyed, 1, 2, false},
        {k3DStereoSideBySideMirrorSplit, 2, 1, true},
    };
    for (const auto& picture : pictures) {
        ViewsStage stage;
        stage.AddNearBall();
        const std::vector<uint8_t> views[] = {stage.DrawView(k3DStereoVerticalInterlaced, 1),
                                              stage.DrawView(k3DStereoVerticalInterlaced, 4)};
        const auto both = stage.DrawView(picture.type, 0);
        stage.Save("side by side " + std::to_string(picture.type) + ".png");
        int different = 0;
        for (int y = 0; y < 64; y++)
            for (int x = 0; x < 48; x++) {
                const int seen = picture.mirrored ? 47 - x : x;
                const uint8_t* row = &both[size_t(y) * 96 * 4];
                const size_t left = (size_t(y) * 96 + 24 + size_t(seen)) * 4;
                const size_t right = (size_t(y) * 96 + 24 + size_t(x)) * 4;
                different += std::abs(row[4 * x] - views[picture.leftHalf - 1][left]) > 3;
                different += std::abs(row[4 * (x + 48)] - views[picture.rightHalf - 1][right]) > 3;
            }
        EXPECT_LE(different, 30) << picture.type;
    }
}

// Every fourth column alone is one clean view.
TEST(GLStereo, PutsOneColumnOfEachViewBelowALens) {
    ViewsStage stage;
    stage.AddNearBall();
    std::vector<uint8_t> views[4];
    for (int i = 0; i < 4; i++)
        views[i] = stage.DrawView(k3DStereoVerticalInterlaced, i + 1);
    const auto sheet = stage.DrawView(k3DStereoVerticalInterlaced, 0);
    stage.Save("lens sheet.png");
    for (size_t i = 0; i < sheet.size(); i++) {
        const size_t column = i / 4 % 96, lens = i - 4 * (column % 4);
        const std::vector<uint8_t>& view = views[column % 4];
        const auto [least, most] =
            std::minmax({view[lens], view[lens + 4], view[lens + 8], view[lens + 12]});
        ASSERT_GE(sheet[i], least) << i;
        ASSERT_LE(sheet[i], most) << i;
    }
}

TEST(GLViews, AreTheSameWholeAndInTiles) {
    const struct {
        const char* name;
        uint32_t stereoType;
        float blur;
    } pictures[] = {
        {"lens sheet", k3DStereoVerticalInterlaced, 0},
        {"side by side", k3DStereoSideBySideMirrorSplit, 0},
        {"eight views", k3DStereoAlioscopy, 0},
        {"blurred", 0, 1},
    };
    for (const auto& picture : pictures) {
        SCOPED_TRACE(picture.name);
        ViewsStage stage;
        stage.AddNearBall();
        stage.RenderState().focalBlur = picture.blur;
        stage.record->drawBuffer.allTileRect = {0, 0, 64, 96};
        const auto draw = [&] {
            return picture.stereoType ? stage.DrawView(picture.stereoType, 0) : stage.Draw();
        };
        const std::vector<uint8_t> whole = draw();
        int different = 0;
        for (const QelRect tile : {QelRect{0, 0, 40, 96}, {40, 0, 64, 49}, {40, 49, 64, 96}}) {
            stage.record->drawBuffer.tileRect = tile;
            const std::vector<uint8_t> part = draw();
            const int rowBytes = stage.record->drawBuffer.rowBytes;
            for (int y = tile.top; y < tile.bottom; y++)
                for (int i = 4 * tile.left; i < 4 * tile.right; i++)
                    different += std::abs(part[(y - tile.top) * rowBytes + i - 4 * tile.left] -
                                          whole[y * 96 * 4 + i]) > 24;
        }
        EXPECT_LE(different, 40);
    }
}

// Wide lines and dots reach over the border of a tile.
TEST(GLViews, GoOnFromTileToTile) {
    const struct {
        const char* name;
        void (*prepare)(ViewsStage&);
    } pictures[] = {
        {"dots", [](ViewsStage& stage) { stage.Settings().render_points = 1; }},
        {"lines", [](ViewsStage& stage) { stage.Settings().render_edges = 1; }},
        {"section",
         [](ViewsStage& stage) {
             stage.RenderState().clipPlane.enabled = 1;
             stage.RenderState().clipPlane.drawIntersection = 1;
             stage.RenderState().clipPlane.tiltA = 40;
         }},
    };
    for (const auto& picture : pictures) {
        SCOPED_TRACE(picture.name);
        ViewsStage stage;
        stage.Settings().render_faces = 0;
        stage.Settings().pointSize = stage.Settings().lineWidth = 9;
        stage.Settings().creaseAngle = 40;
        picture.prepare(stage);
        const std::vector<uint8_t> whole = stage.Draw();
        EXPECT_FALSE(stage.IsEmpty());
        int different = 0;
        for (int left = 0; left < 96; left += 12) {
            stage.record->drawBuffer.tileRect = {0, left, 64, left + 12};
            const std::vector<uint8_t> part = stage.Draw();
            for (int y = 0; y < 64; y++)
                for (int i = 0; i < 12 * 4; i++)
                    different +=
                        std::abs(part[y * 12 * 4 + i] - whole[(y * 96 + left) * 4 + i]) > 9;
        }
        EXPECT_LE(different, 8);
    }
}

TEST(GLViews, KnowTheRenderAreaWithoutBeingTold) {
    for (const uint64_t style : {k3DStyleRayTraced, k3DStyleCartoon}) {
        SCOPED_TRACE(style);
        ViewsStage stage(600, 40); // several tiles of a drawn style
        QelMaterial& ground = stage.AddMaterial({0, 0, 0});
        ground.isGroundPlaneMaterial = 1;
        stage.AddMap(&ground, QelMapType(1), 64, 8, [](float u, float) {
            return QelVector4{u, 1 - u, 0, 1};
        });
        stage.RenderState().appData = stage.state->appData;
        stage.RenderState().backgroundImageCount = 1;
        stage.Settings().face_style = style;
        const std::vector<uint8_t> told = stage.Draw();
        stage.Settings().face_style = style;
        stage.record->drawBuffer.allTileRect = {};
        EXPECT_TRUE(stage.Draw() == told);
        EXPECT_EQ(stage.record->drawBuffer.allTileRect.right, 0);
    }
}

// One side of the cut is ray traced, the other drawn by OpenGL.
TEST(GLViews, JoinTheSidesOfACutThatDifferentRenderersDraw) {
    ViewsStage plain;
    plain.Draw();
    for (const bool currentIsTraced : {true, false})
        for (const float side : {1.0f, -1.0f}) {
            ViewsStage stage;
            stage.Look({0, 0, 6 * side});
            QelRenderState& state = stage.RenderState();
            state.renderQuality = kRenderQualityFinal;
            state.clipPlane.enabled = 1;
            state.clipPlane.drawPlane = state.clipPlane.drawIntersection = 0;
            state.contextRenderSettings = state.currentRenderSettings;
            (currentIsTraced ? state.currentRenderSettings : state.contextRenderSettings)
                .face_style = k3DStyleRayTraced;
            stage.Draw();
            stage.Save("joined " + std::to_string(currentIsTraced) + std::to_string(side > 0) +
                       ".png");
            for (int x = 40; x < 57; x++) {
                EXPECT_EQ(stage.At(x, 32).alpha, 255);
                if (side < 0) continue;
                EXPECT_NEAR(stage.At(x, 28).red, plain.At(x, 28).red, 12);
            }
            EXPECT_EQ(stage.At(1, 1).alpha, 0);
        }
}

// Both have a lens. Where the sides meet, the picture goes on.
TEST(GLViews, BlurBothSidesOfACut) {
    ViewsStage drawn(240, 160), mixed(240, 160);
    for (ViewsStage* stage : {&drawn, &mixed}) {
        QelRenderState& state = stage->RenderState();
        state.focalBlur = 0.4f;
        state.focusFraction = 0;
        state.clipPlane.enabled = 1;
        state.clipPlane.alignment = 1;
        state.clipPlane.drawPlane = state.clipPlane.drawIntersection = 0;
        state.contextRenderSettings = state.currentRenderSettings;
    }
    drawn.Draw();
    drawn.Save("blurred drawn.png");
    mixed.RenderState().renderQuality = kRenderQualityFinal;
    mixed.Settings().face_style = k3DStyleRayTraced;
    mixed.Draw();
    mixed.Save("blurred mixed.png");
    for (int y = 50; y < 110; ++y)
        EXPECT_NEAR(mixed.At(120, y).alpha, drawn.At(120, y).alpha, 10) << y;
}

TEST(GLViews, ComeInBytesForFloatsAndNotForSixteenBits) {
    constexpr uint32_t kTypes[] = {k3DStereoRedBlue, k3DStereoHorizontalInterlaced,
                                   k3DStereoVerticalInterlaced, k3DStereoAlioscopy,
                                   k3DStereoSideBySideParallel};
    for (const uint32_t type : kTypes) {
        std::vector<uint8_t> bytes;
        for (const int bits : {8, 16, 32}) {
            SCOPED_TRACE(testing::Message() << std::hex << type << ", bits " << std::dec << bits);
            ViewsStage stage;
            stage.Settings().stereoEnabled = 1;
            stage.Settings().stereoType = type;
            QelDrawBuffer& buffer = stage.record->drawBuffer;
            std::vector<uint8_t> pixels(size_t(96 * 64 * bits / 2), 77);
            buffer.pixels = pixels.data();
            buffer.rowBytes = 96 * bits / 2;
            buffer.bitsPerPixel = bits;
            EXPECT_EQ(stage.Render(), bits == 16 ? QEL_ERROR_MEMORY : QEL_ERROR_NONE);
            EXPECT_EQ(std::ranges::count(pixels, 0) == std::ssize(pixels), bits == 16);
            if (bits == 16) continue;
            EXPECT_EQ(buffer.bitsPerPixel, 8);
            EXPECT_EQ(buffer.rowBytes, 96 * 4);
            pixels.resize(96 * 64 * 4);
            if (bits == 8) bytes = pixels;
            int different = 0;
            for (size_t i = 0; i < pixels.size(); i++)
                different += std::abs(pixels[i] - bytes[i]) > 2;
            EXPECT_EQ(different, 0);
        }
    }
}

TEST(GLViews, LeaveOutWhatDoesNotExist) {
    ViewsStage stage;
    stage.DrawView(k3DStereoRedBlue, 99);
    EXPECT_TRUE(stage.IsEmpty());
    for (const int number : {INT32_MIN, -1}) { // none in particular: all of them
        stage.DrawView(k3DStereoRedBlue, number);
        EXPECT_FALSE(stage.IsEmpty()) << number;
    }
    stage.Settings().stereoEnabled = 0;
    stage.RenderState().focalBlur = INFINITY;
    stage.RenderState().focusFraction = NAN;
    stage.Draw();
    EXPECT_TRUE(stage.ShowsBall());
}

} // namespace
