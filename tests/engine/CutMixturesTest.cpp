// Each half of a cut scene has a look of its own, drawn or ray traced. Whoever makes them, and
// whatever lies around them, the picture shows the same things.
#include "editing/operations/QelGroundPlaneMesh.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelRecordList.h"
#include "tests/base/LogCapture.h"
#include "tests/engine/EngineStage.h"

namespace {

enum Look { kNothing, kFaces, kLines, kFacesAndLines };

constexpr int kWidth = 240, kHeight = 150;

// A hollow box on the ground, cut in the middle. The eye stands on the right, before the positive
// half, and so does the sun.
class MixtureStage : public EngineStage {
public:
    MixtureStage() : EngineStage(kWidth, kHeight) {
        RemoveMeshes();
        QelMaterial& material = **displayList.materials.begin();
        material.diffuse = {1, 0.5f, 0.4f};
        material.ambient = {1, 1, 1};
        for (int axis = 0; axis < 3; ++axis)
            for (const float side : {-1.0f, 1.0f})
                AddWall(axis, side, 0);
        ground = &AddMaterial({0, 0, 0});
        ground->ambient = {0, 0, 0};
        ground->specular = {1, 1, 1};
        ground->isGroundPlaneMaterial = 1;
        AddMap(ground, QelSphereEnvironmentMap, 16, 16, [](float, float) {
            return QelVector4{0.5f, 0.75f, 1, 1};
        });
        QelMesh* plane =
            QelCreateGroundPlaneMesh(scene->globalBoundingBox, scene->upAxis, 16, 1, true);
        QelAppendRecord(&scene->meshList, plane);
        AddNode(QelDLGeometryNode).mesh = plane;

        const QelVector3 from = {4, 4, 3}, to = {0, 0, 0};
        QelLightSetPositionAndTarget(scene->lightList, &from, &to);
        DrawWithGL();
        LookFrom({3, 2.2f, 6.5f}, {0.2f, -0.5f, 0});
        QelRenderState& state = RenderState();
        state.appData = this->state->appData;
        state.documentScale.scale = 1;
        state.renderQuality = kRenderQualityFinal;
        state.clipPlane.enabled = state.clipPlane.flip = 1;
        state.clipPlane.drawPlane = state.clipPlane.drawIntersection = 0;
        state.clipPlane.planeColor = {0, 0, 1};
        state.clipPlane.intersectionColor = {0, 1, 0};
        state.clipPlane.planeOpacity = 0.5f;
    }

    // Across one axis, from -1 to 1 in the others. No edge of it lies in the cut.
    void AddWall(int axis, float place, int material) {
        AddSurface(
            [=](float u, float v) {
                float point[3];
                point[axis] = place;
                point[(axis + 1) % 3] = (2 * u - 1) * (place < 0 ? -1 : 1);
                point[(axis + 2) % 3] = 2 * v - 1;
                return QelVector3{point[0], point[1], point[2]};
            },
            3, 3, material);
    }

    void Show(Look near, bool tracesNear, Look far, bool tracesFar) {
        const auto set = [](QelRenderSettings& settings, Look look, bool isTraced) {
            settings.face_style = isTraced ? k3DStyleRayTraced : k3DStyleSmooth;
            settings.render_faces = look == kFaces || look == kFacesAndLines;
            settings.render_edges = look == kLines || look == kFacesAndLines;
            settings.edgeColor = {1, 1, 0};
            settings.lineWidth = 2;
            settings.progressiveInterreflection = 0; // OpenGL has none
        };
        set(Settings(), near, tracesNear);
        set(RenderState().contextRenderSettings, far, tracesFar);
        for (int pass = 0; pass < 2; ++pass) {
            RenderState().progressivePass = pass; // the engine may write there
            EXPECT_EQ(Render(), QEL_ERROR_NONE);
        }
    }

    void LookFromBelow() { LookFrom({3, -3.2f, 6.5f}, {0.2f, 0, 0}); }

    void GoWithoutGL() {
        RenderState().skipGL = 1;
        RenderState().hostGLState = -1;
    }

    // How often the next render says so.
    int CountInLog(const std::string& line) {
        const LogCapture log;
        EXPECT_EQ(Render(), QEL_ERROR_NONE);
        const std::string text = log.Text();
        int count = 0;
        for (size_t at = text.find(line); at != text.npos; at = text.find(line, at + 1))
            ++count;
        return count;
    }

    int Count(bool (*isCounted)(const Pixel&)) const {
        int count = 0;
        for (int i = 0; i < kWidth * kHeight; ++i)
            count += isCounted(At(i % kWidth, i / kWidth));
        return count;
    }

    // What one sees over grey, as means of small squares: borders may be soft or hard.
    std::vector<float> Squares() const {
        constexpr int kSize = 15;
        std::vector<float> squares(size_t(kWidth / kSize) * (kHeight / kSize) * 3);
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < kWidth; ++x) {
                const Pixel p = At(x, y);
                float* square = &squares[size_t(y / kSize * (kWidth / kSize) + x / kSize) * 3];
                for (const int channel : {p.red, p.green, p.blue})
                    *square++ +=
                        float(channel * p.alpha + 160 * (255 - p.alpha)) / (255.0f * kSize * kSize);
            }
        return squares;
    }

    QelMaterial* ground;
};

} // namespace

TEST(CutMixtures, ShowTheSameWhoeverMakesTheHalves) {
    const struct {
        const char* name;
        void (*prepare)(MixtureStage&);
    } surroundings[] = {
        {"picture", [](MixtureStage& s) { s.RenderState().backgroundImageCount = 1; }},
        {"mirror", [](MixtureStage& s) { s.ground->reflection = 0.7f; }},
        {"marks",
         [](MixtureStage& s) {
             s.RenderState().clipPlane.drawPlane = s.RenderState().clipPlane.drawIntersection = 1;
         }},
        {"lens",
         [](MixtureStage& s) {
             s.RenderState().focalBlur = 0.1f;
             s.RenderState().focusFraction = 0.3f;
         }},
        {"stereo",
         [](MixtureStage& s) {
             for (auto* settings : {&s.Settings(), &s.RenderState().contextRenderSettings})
                 settings->stereoEnabled = 1;
         }},
        {"below", [](MixtureStage& s) { s.LookFromBelow(); }},
        {"orthographic",
         [](MixtureStage& s) {
             s.RenderState().orthographic = 1;
             s.RenderState().orthographicScale = 4;
         }},
    };
    const std::pair<Look, Look> looks[] = {
        {kFaces, kFaces}, {kFaces, kNothing}, {kNothing, kFaces}, {kFaces, kLines},
        {kLines, kFaces}, {kLines, kNothing}, {kNothing, kLines}};
    for (const auto& around : surroundings) {
        MixtureStage stage;
        around.prepare(stage);
        for (const auto& [near, far] : looks) {
            std::vector<float> drawn;
            for (int makers = 0; makers < 4; ++makers) {
                stage.Show(near, makers & 1, far, makers & 2);
                const std::string name = "cut " + std::string(around.name) + " " +
                                         std::to_string(near) + std::to_string(far) + " " +
                                         std::to_string(makers) + ".png";
                stage.Save(name);
                const std::vector<float> squares = stage.Squares();
                if (makers == 0) drawn = squares;
                float largest = 0;
                for (size_t i = 0; i < squares.size(); ++i)
                    largest = std::max(largest, std::fabs(squares[i] - drawn[i]));
                EXPECT_LT(largest, 40) << name;
            }
        }
    }
}

// One saw through them, where one renderer has hard borders and the other soft ones.
TEST(CutMixtures, HaveNoGapsWhereTheHalvesAndTheGroundMeet) {
    for (const float blur : {0.0f, 0.3f}) {
        MixtureStage stage;
        stage.ground->reflection = 0.7f;
        stage.RenderState().focalBlur = blur;
        stage.RenderState().focusFraction = 0.9f;
        for (int makers = 0; makers < 4; ++makers) {
            stage.Show(kFaces, makers & 1, kFaces, makers & 2);
            int darkest = 255;
            for (int y = 0; y < kHeight; ++y)
                for (int x = 70; x < kWidth; ++x) // right of the shadow
                    if (const auto pixel = stage.At(x, y); pixel.alpha == 255)
                        darkest = std::min(darkest, pixel.red);
            EXPECT_GT(darkest, 90) << blur << " " << makers;
        }
    }
}

// Where they overlapped, one saw a band of twice the glass.
TEST(CutMixtures, JoinHalvesOfGlass) {
    for (const bool hasGL : {true, false})
        for (const float blur : {0.0f, 0.1f})
            for (int makers = 0; makers < 4; ++makers) {
                MixtureStage stage;
                (*stage.displayList.materials.begin())->transparency = 0.6f;
                stage.RenderState().focalBlur = blur;
                stage.RenderState().focusFraction = 0.3f;
                if (!hasGL) stage.GoWithoutGL();
                stage.Show(kFaces, makers & 1, kFaces, makers & 2);
                const std::string name = "cut glass " + std::to_string(hasGL) +
                                         std::to_string(blur > 0) + std::to_string(makers) + ".png";
                stage.Save(name);
                int worst = 0;
                for (int x = 70; x < 150; ++x) {
                    constexpr int kTop = 25, kRows = 20, kTwoPanes = 163;
                    int sum = 0;
                    for (int row = 0; row < kRows; ++row)
                        sum += stage.At(x, kTop + row).alpha;
                    worst = std::max(worst, std::abs(sum / kRows - kTwoPanes));
                }
                EXPECT_LT(worst, 20) << name;
            }
}

// Without OpenGL in the picture, nobody saw that there was glass.
TEST(CutMixtures, JoinTracedHalvesOfGlassWithDifferentLines) {
    MixtureStage stage;
    (*stage.displayList.materials.begin())->transparency = 0.6f;
    stage.Show(kFaces, true, kFaces, true);
    const int whole = stage.At(120, 45).alpha;
    stage.Settings().render_points = 1;
    stage.Settings().pointSize = 0.01f;
    stage.RenderState().progressivePass = 0;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_NEAR(stage.At(120, 45).alpha, whole, 3);
}

// It lay over the far half, as if that were behind the ground.
TEST(CutMixtures, ShowTheShadowOnTheGroundThroughGlass) {
    MixtureStage stage;
    (*stage.displayList.materials.begin())->transparency = 0.6f;
    stage.RenderState().clipPlane.drawIntersection = 1;
    for (int makers = 0; makers < 4; ++makers) {
        stage.Show(kFaces, makers & 1, kFaces, makers & 2);
        stage.Save("cut glass shadow " + std::to_string(makers) + ".png");
        EXPECT_NEAR(stage.At(75, 80).red, 79, 10) << makers; // black without the glass
    }
}

TEST(CutMixtures, HaveAShadowOnTheGroundWithoutGL) {
    for (const bool tracesNear : {true, false}) {
        MixtureStage stage;
        stage.GoWithoutGL();
        stage.Show(kFaces, tracesNear, kFaces, !tracesNear);
        stage.Save("cut shadow " + std::to_string(tracesNear) + ".png");
        EXPECT_EQ(stage.At(50, 72).alpha, 255) << tracesNear; // beside the box
        EXPECT_LT(stage.At(50, 72).red, 20) << tracesNear;
        EXPECT_GT(stage.At(80, 80).red, 90) << tracesNear; // the far half hides the rest
    }
}

// The ground's mirror image lies over what the plane has below it, and not over the rest.
TEST(CutMixtures, DipThePlaneIntoTheGround) {
    for (int makers = 0; makers < 4; ++makers) {
        MixtureStage stage;
        stage.ground->reflection = 0.7f;
        stage.RenderState().clipPlane.drawPlane = 1;
        stage.Show(kFaces, makers & 1, kFaces, makers & 2);
        stage.Save("cut dip " + std::to_string(makers) + ".png");
        EXPECT_GT(stage.At(86, 110).blue, 150) << makers;
        EXPECT_NEAR(stage.At(86, 124).blue, 91, 10) << makers;
    }
}

TEST(CutMixtures, ShowTheShadowOnTheGroundThroughThePlane) {
    MixtureStage stage;
    stage.RenderState().clipPlane.drawPlane = 1;
    stage.RenderState().clipPlane.alignment = 1;
    for (const bool isTraced : {false, true}) {
        stage.Show(kFaces, isTraced, kNothing, false);
        stage.Save("cut shade " + std::to_string(isTraced) + ".png");
        EXPECT_EQ(stage.At(60, 70).alpha, 255) << isTraced;
        EXPECT_NEAR(stage.At(60, 70).blue, 128, 10) << isTraced;
    }
}

// As flat as this, edges don't count: the lines are the outlines of all faces.
TEST(CutMixtures, ShowTheSameLinesOfFlatFaces) {
    for (const auto& [crease, isOutlined] : {std::pair{0.5f, true}, {1.0f, true}, {1.5f, false}})
        for (const bool isTraced : {false, true}) {
            MixtureStage stage;
            stage.RenderState().clipPlane.enabled = 0;
            stage.Settings().creaseAngle = crease;
            stage.Show(kLines, isTraced, kNothing, false);
            const int lines = stage.Count([](const auto& p) { return p.alpha > 128; });
            EXPECT_EQ(lines > 1500, isOutlined) << crease << isTraced << " " << lines;
        }
}

TEST(CutMixtures, KeepTheLinesOfOneHalfToIt) {
    MixtureStage stage;
    const auto isYellow = [](const HostStage::Pixel& p) { return p.green > 1.5 * p.blue + 60; };
    for (const auto& [near, far] :
         {std::pair{kFacesAndLines, kFaces}, std::pair{kFaces, kFacesAndLines}}) {
        stage.Show(near, false, far, false);
        const int drawn = stage.Count(isYellow);
        EXPECT_GT(drawn, 200);
        stage.Show(near, true, far, true);
        stage.Save("cut lines " + std::to_string(near) + ".png");
        EXPECT_NEAR(stage.Count(isYellow), drawn, 0.3 * drawn) << near;
    }
}

// The far ones showed through where only their makers differed, which one can't see.
TEST(CutMixtures, AreOnePictureWhenTheLinesAreTheSame) {
    MixtureStage stage;
    for (const bool tracesNear : {false, true}) {
        stage.Show(kLines, tracesNear, kLines, tracesNear);
        const std::vector<float> alike = stage.Squares();
        stage.Show(kLines, tracesNear, kLines, !tracesNear);
        stage.Save("cut same lines " + std::to_string(tracesNear) + ".png");
        EXPECT_EQ(stage.Squares(), alike) << tracesNear;
    }
}

// The ray tracer's style is for the final image; until then OpenGL shows what it can.
TEST(CutMixtures, ShowLinesAloneWhileSomebodyWorks) {
    MixtureStage stage;
    const auto isSeen = [](const HostStage::Pixel& p) { return p.alpha > 128; };
    for (const int quality : {kRenderQualityLow, kRenderQualityHigh})
        for (const bool isCut : {false, true}) {
            stage.RenderState().renderQuality = int16_t(quality);
            stage.RenderState().clipPlane.enabled = isCut;
            stage.Show(kLines, true, kNothing, true);
            EXPECT_GT(stage.Count(isSeen), isCut ? 500 : 1500) << quality << isCut;
        }
}

TEST(CutMixtures, CoverWhatIsBehindAnUnlitHalf) {
    MixtureStage stage;
    stage.Show(kFaces, false, kFaces, false);
    stage.RenderState().contextRenderSettings.face_style = k3DStyleUnlitTexture;
    for (const auto style : {k3DStyleSmooth, k3DStyleRayTraced}) {
        stage.Settings().face_style = style;
        stage.RenderState().progressivePass = 0;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_EQ(stage.At(75, 60).alpha, 255) << style;
        EXPECT_GT(stage.At(75, 60).red, 200) << style;
    }
}

// A traced half has no depth.
TEST(CutMixtures, TellTheDepthOfBothHalves) {
    MixtureStage stage;
    for (const float side : {3.0f, -3.0f}) {
        stage.LookFrom({side, 2.2f, 6.5f}, {0, -0.5f, 0});
        std::vector<float> drawn;
        for (const bool isTraced : {false, true}) {
            stage.Show(kFaces, false, kFaces, isTraced);
            stage.Settings().face_style = k3DStyleDepth;
            stage.RenderState().progressivePass = 0;
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            if (!isTraced) drawn = stage.Squares();
            EXPECT_EQ(stage.Squares(), drawn) << side;
        }
        EXPECT_GT(stage.Count([](const auto& p) { return p.alpha == 255; }), 8000) << side;
    }
}

// One saw the lines of the other eye, too: in black.
TEST(CutMixtures, ShowEachEyeItsOwnLinesOverFarFaces) {
    for (const uint32_t type : {k3DStereoRedBlue, k3DStereoAlioscopy})
        for (const bool hasGL : {true, false}) {
            MixtureStage stage;
            if (!hasGL) stage.GoWithoutGL();
            (*stage.displayList.materials.begin())->emissive = {1, 1, 1};
            for (auto* settings : {&stage.Settings(), &stage.RenderState().contextRenderSettings}) {
                settings->stereoEnabled = 1;
                settings->stereoType = type;
                settings->eyeSeparation = 60;
            }
            for (int makers = 0; makers < 4; ++makers) {
                stage.Show(kLines, makers & 1, kFaces, makers & 2);
                const std::string name = "cut eyes' lines " + std::to_string(type) +
                                         std::to_string(hasGL) + std::to_string(makers) + ".png";
                stage.Save(name);
                int darkest = 255; // the lines are yellow, and the faces white
                for (int y = 40; y < 85; ++y)
                    for (int x = 100; x < 120; ++x) // where one looks into the far half
                        darkest = std::min({darkest, stage.At(x, y).red, stage.At(x, y).green});
                EXPECT_GT(darkest, 200) << name;
            }
        }
}

// What is far for one eye is near for the other.
TEST(CutMixtures, MayLieBetweenTheEyes) {
    MixtureStage stage;
    stage.LookFrom({0, 2.2f, 6.5f}, {0, -0.5f, 0});
    stage.Settings().stereoEnabled = 1;
    stage.Settings().stereoType = k3DStereoSideBySideParallel;
    std::vector<float> drawn;
    for (const int makers : {0, 1}) {
        stage.Show(kFaces, makers & 1, kFaces, makers & 2);
        stage.Save("cut eyes " + std::to_string(makers) + ".png");
        const std::vector<float> squares = stage.Squares();
        if (makers == 0) drawn = squares;
        for (size_t i = 0; i < squares.size(); ++i)
            EXPECT_NEAR(squares[i], drawn[i], 40) << makers;
    }
}

TEST(CutMixtures, ShowThePlaneOnceWithoutGL) {
    MixtureStage stage;
    stage.RenderState().clipPlane.drawPlane = stage.RenderState().useRaytracer = 1;
    stage.Show(kFacesAndLines, true, kFaces, true);
    EXPECT_NEAR(stage.At(100, 10).alpha, 128, 3);
    stage.RenderState().useRaytracer = 0;
    stage.GoWithoutGL();
    for (int makers = 0; makers < 4; ++makers) {
        stage.Show(kFaces, makers & 1, kFaces, makers & 2);
        stage.Save("cut plane " + std::to_string(makers) + ".png");
        EXPECT_NEAR(stage.At(100, 10).alpha, 128, 3) << makers; // above the box
    }
}

TEST(CutMixtures, CountForTheHostAsOneRender) {
    static double done;
    static bool isInOrder;
    for (const uint32_t type : {0u, uint32_t(k3DStereoRedBlue)}) {
        MixtureStage stage;
        stage.Settings().stereoEnabled = type != 0;
        stage.Settings().stereoType = type;
        stage.Show(kFacesAndLines, true, kFaces, true);
        stage.record->progressFunction = [](uint32_t tilesDone, uint32_t tilesTotal) -> uint8_t {
            const double now = double(tilesDone) / tilesTotal;
            isInOrder = isInOrder && now >= done;
            done = now;
            return 1;
        };
        done = 0;
        isInOrder = true;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(isInOrder) << type;
        EXPECT_EQ(done, 1) << type;
    }
}

// It was gone, since the host had cancelled before its turn.
TEST(CutMixtures, KeepTheNearHalfWhenAFurtherPassIsCancelled) {
    MixtureStage stage;
    stage.Show(kLines, true, kFaces, true);
    const auto isYellow = [](const HostStage::Pixel& p) { return p.green > 1.5 * p.blue + 60; };
    const int lines = stage.Count(isYellow);
    stage.record->progressFunction = [](uint32_t, uint32_t) -> uint8_t { return 0; };
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.record->progressFunction, nullptr);
    EXPECT_NEAR(stage.Count(isYellow), lines, 0.2 * lines);
}

// The host can't be told which tiles of views side by side need more passes.
TEST(CutMixtures, AreFinishedAtOnceSideBySide) {
    for (const Look far : {kFaces, kLines}) {
        MixtureStage stage;
        stage.Settings().stereoEnabled = 1;
        stage.Settings().stereoType = k3DStereoSideBySideParallel;
        stage.Show(kFaces, false, far, true);
        const QelTileStats& stats = stage.RenderState().zuzTileStats;
        ASSERT_TRUE(stats.tilesActivePtr);
        EXPECT_EQ(
            std::count(stats.tilesActivePtr, stats.tilesActivePtr + stats.tilesX * stats.tilesY, 1),
            0)
            << far;
    }
}

// A host goes on until no tile is active.
TEST(CutMixtures, LeaveNoTilesOfAnEarlierPicture) {
    MixtureStage stage;
    stage.GoWithoutGL();
    const QelTileStats& stats = stage.RenderState().zuzTileStats;
    const auto countActive = [&] {
        return std::count(stats.tilesActivePtr, stats.tilesActivePtr + stats.tilesX * stats.tilesY,
                          1);
    };
    stage.Settings().render_faces = 1;
    stage.Settings().face_style = k3DStyleRayTraced;
    stage.RenderState().clipPlane.enabled = 0;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    ASSERT_TRUE(stats.tilesActivePtr);
    EXPECT_GT(countActive(), 0);
    stage.Settings().face_style = k3DStyleSmooth; // and the first picture is abandoned
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(countActive(), 0);
}

// As wide on either half, hidden behind the near one, and without a mirror image.
TEST(CutMixtures, ShowTheSameOutline) {
    MixtureStage stage;
    stage.RenderState().clipPlane.drawIntersection = 1;
    stage.ground->reflection = 0.7f;
    for (const Look far : {kNothing, kFaces}) {
        float drawn = 0;
        for (int makers = 0; makers < 4; ++makers) {
            stage.Show(kFaces, makers & 1, far, makers & 2);
            stage.Save("cut outline " + std::to_string(far) + std::to_string(makers) + ".png");
            float area = 0; // in pixels, some of them partly covered
            for (int i = 0; i < kWidth * kHeight; ++i) {
                const HostStage::Pixel pixel = stage.At(i % kWidth, i / kWidth);
                area += float(std::max(pixel.green - pixel.red, 0) * pixel.alpha) / (255 * 255);
            }
            if (makers == 0) drawn = area;
            EXPECT_GT(drawn, 150);
            EXPECT_NEAR(area, drawn, 0.2f * drawn) << far << makers;
        }
    }
}

TEST(CutMixtures, BlurTheOutlineWithTheRest) {
    MixtureStage stage;
    stage.RenderState().clipPlane.drawIntersection = 1;
    stage.RenderState().focalBlur = 0.3f;
    stage.RenderState().focusFraction = 1;
    const auto isPure = [](const HostStage::Pixel& p) { return p.green > 200 && p.red < 60; };
    const auto isGreenish = [](const HostStage::Pixel& p) { return p.green > 1.1 * p.red; };
    for (int makers = 0; makers < 3; ++makers) { // the ray tracer alone has too much noise
        stage.Show(kFaces, makers & 1, kFaces, makers & 2);
        stage.Save("cut blur " + std::to_string(makers) + ".png");
        EXPECT_LT(stage.Count(isPure), 150) << makers;
        EXPECT_GT(stage.Count(isGreenish), 100) << makers;
    }
}

// The lens takes longer than all the rest.
TEST(CutMixtures, BlurAtOnceWhatIsDrawnBesideATracedHalf) {
    MixtureStage stage;
    stage.RenderState().clipPlane.drawPlane = stage.RenderState().clipPlane.drawIntersection = 1;
    stage.RenderState().focalBlur = 0.3f;
    stage.Show(kFaces, true, kFaces, false); // the engine begins with a log of its own
    // What lies below the traced half, and what lies over it.
    EXPECT_EQ(stage.CountInLog("Rendering DOF"), 2);
}

TEST(CutMixtures, EndAtOnceInAllViewsWhenTheHostCancels) {
    for (const uint32_t type : {k3DStereoSideBySideParallel, k3DStereoAlioscopy}) {
        MixtureStage stage;
        stage.Settings().stereoEnabled = 1;
        stage.Settings().stereoType = type;
        stage.Show(kFaces, true, kFaces, false);
        stage.record->progressFunction = [](uint32_t, uint32_t) -> uint8_t { return 0; };
        stage.RenderState().progressivePass = 0;
        EXPECT_EQ(stage.CountInLog("RAYTRACE_CANCELED"), type == k3DStereoAlioscopy ? 8 : 2);
        EXPECT_EQ(stage.record->progressFunction, nullptr);
    }
}

// The ground lies between the eye and the model, and is seen through.
TEST(CutMixtures, ShowTheNearLinesFromBelowThroughALens) {
    MixtureStage stage;
    stage.LookFrom({-3, -3.2f, 6.5f}, {0.2f, 0, 0});
    stage.RenderState().focalBlur = 0.02f;
    stage.Show(kFaces, false, kLines, false);
    stage.Save("cut below.png");
    EXPECT_GT(stage.Count([](const auto& p) { return p.green > 1.5 * p.blue + 60; }), 1500);
}

TEST(CutMixtures, LeaveOutWhatLiesInTheCut) {
    MixtureStage stage;
    QelMaterial& green = stage.AddMaterial({0, 0, 0});
    green.emissive = {0, 1, 0};
    stage.AddWall(0, 0, 2);
    for (const auto& [near, far] : {std::pair{kFaces, kNothing}, {kNothing, kFaces}})
        for (const bool isTraced : {false, true}) {
            stage.Show(near, isTraced, far, isTraced);
            stage.Save("cut wall " + std::to_string(near) + std::to_string(isTraced) + ".png");
            EXPECT_EQ(stage.Count([](const auto& p) { return p.green > 2 * p.red; }), 0)
                << near << isTraced;
        }
}

TEST(CutMixtures, ShowThePlaneFromBothSidesWithoutBackFaces) {
    MixtureStage stage;
    stage.RenderState().clipPlane.drawPlane = 1;
    stage.Settings().passFlag = stage.RenderState().contextRenderSettings.passFlag = 1;
    for (const float side : {3.0f, -3.0f}) {
        stage.LookFrom({side, 2.2f, 6.5f}, {0, -0.5f, 0});
        for (int makers = 0; makers < 4; ++makers) {
            stage.Show(kFaces, makers & 1, kFaces, makers & 2);
            EXPECT_GT(stage.Count([](const auto& p) { return p.blue > 2 * p.red; }), 500)
                << side << makers;
        }
    }
}

// A half that is shown as a scan, and one with faces.
TEST(CutMixtures, ShowFacesBesideAScan) {
    MixtureStage stage;
    for (const bool isNear : {false, true})
        for (const bool isTraced : {false, true}) {
            stage.Show(kFaces, isTraced, kFaces, isTraced);
            QelRenderSettings& scan =
                isNear ? stage.Settings() : stage.RenderState().contextRenderSettings;
            scan.face_style = k3DStyleVolumeFromSurface;
            stage.RenderState().progressivePass = 0;
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            stage.Save("cut scan " + std::to_string(isNear) + std::to_string(isTraced) + ".png");
            const HostStage::Pixel face = isNear ? stage.At(75, 60) : stage.At(115, 60);
            EXPECT_GT(face.red, 90) << isNear << isTraced;
            EXPECT_EQ(face.alpha, 255) << isNear << isTraced;
        }
}
