#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

#include "tests/base/LogCapture.h"
#include "tests/engine/EngineStage.h"

namespace {

TEST(Frame, ArrivesInTheHostsBuffer) {
    EngineStage stage;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("frame.png");
    EXPECT_TRUE(stage.ShowsBall());
    EXPECT_EQ(stage.RenderState().skipGL, 1) << "no OpenGL was started";
}

// What a host can get wrong, and what the frame answers. The next good frame has its picture.
TEST(Frame, IsRefusedWithoutHarmToTheNext) {
    constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
    const struct {
        const char* name;
        void (*spoil)(EngineStage&);
        QelErrorCode error;
    } cases[] = {
        {"camera", [](EngineStage& s) { s.RenderState().currentCameraPosition.position.x = kNaN; },
         QEL_ERROR_RENDER_ABORTED},
        {"scene", [](EngineStage& s) { s.record->data = nullptr; }, QEL_ERROR_MEMORY},
        {"display list", [](EngineStage& s) { s.record->displayList = nullptr; }, QEL_ERROR_MEMORY},
        {"width", [](EngineStage& s) { s.record->drawBuffer.tileRect.right = 0; },
         QEL_ERROR_RENDER_ABORTED},
        {"style", [](EngineStage& s) { s.Settings().face_style = k3DStyleSmooth; },
         QEL_ERROR_RENDER_ABORTED},
        {"pixel shape", [](EngineStage& s) { s.RenderState().pixelAspectRatio = 0.00005f; },
         QEL_ERROR_NONE},
    };
    for (const auto& refused : cases) {
        SCOPED_TRACE(refused.name);
        EngineStage stage;
        const RenderRecord good = *stage.record;
        refused.spoil(stage);
        const bool hasSize = stage.record->drawBuffer.tileRect.right > 0;
        std::ranges::fill(stage.pixels, uint8_t(hasSize ? 200 : 0)); // the host's last picture
        EXPECT_EQ(stage.Render(), refused.error);
        EXPECT_TRUE(stage.IsEmpty());
        *stage.record = good;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(stage.ShowsBall());
    }
}

TEST(Frame, TellsTheLogOfImpossibleBoxes) {
    const struct {
        float value;
        const char* line;
    } cases[] = {{1, ""}, {std::nanf(""), "Bad maxY value!"}, {2e20f, "Bad maxY value!"}};
    EngineStage stage;
    stage.Render(); // the engine starts with a log of its own
    for (const auto& [value, line] : cases) {
        stage.RenderState().initialBoundingBox.yMax = value;
        const LogCapture log;
        stage.Render();
        EXPECT_TRUE(log.Contains(line)) << value;
        EXPECT_EQ(log.Contains("The object's initial box is invalid"), value != 1) << value;
    }
}

TEST(Frame, EndsWithoutErrorWhenTheHostCancels) {
    EngineStage stage;
    stage.record->progressFunction = [](uint32_t, uint32_t) -> uint8_t { return 0; };
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.record->progressFunction, nullptr);
}

// A frame needs many values to be others for a while. The host finds nothing but answers.
// A person may choose something else while the picture is made.
TEST(Frame, KeepsWhatTheHostChoosesDuringARender) {
    static EngineStage* working = nullptr;
    EngineStage stage;
    working = &stage;
    static constexpr QelRect kNewView = {1, 2, 30, 40};
    stage.record->progressFunction = [](uint32_t, uint32_t) -> uint8_t {
        working->RenderState().viewRect = kNewView;
        working->Settings().face_style = k3DStyleFlat;
        return 1;
    };
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(stage.ShowsBall());
    EXPECT_EQ(stage.RenderState().viewRect.right, kNewView.right);
    EXPECT_EQ(stage.Settings().face_style, k3DStyleFlat);
}

// An engine that only traced rays has switched OpenGL off in the record.
TEST(Frame, IsDrawnByAnEngineThatFollowsATracingOne) {
    EngineStage stage;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.engine.reset();
    stage.DrawWithGL();
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.record->glUsable, 1);
    EXPECT_GT(stage.record->renderModeCount, 0);
}

TEST(Frame, LeavesTheHostsRecordAsItWas) {
    const struct {
        const char* name;
        void (*choose)(EngineStage&);
    } looks[] = {
        {"ray traced", [](EngineStage&) {}},
        {"drawn", [](EngineStage& stage) { stage.DrawWithGL(); }},
        {"in red and blue",
         [](EngineStage& stage) {
             stage.DrawWithGL();
             stage.Settings().stereoEnabled = 1;
             stage.Settings().stereoType = k3DStereoRedBlue;
         }},
        {"as a cartoon",
         [](EngineStage& stage) {
             stage.DrawWithGL();
             stage.Settings().face_style = k3DStyleCartoon;
             stage.Settings().stereoEnabled = 1;
         }},
        {"cut, with one side ray traced",
         [](EngineStage& stage) {
             stage.DrawWithGL();
             QelRenderState& state = stage.RenderState();
             state.renderQuality = kRenderQualityFinal;
             state.clipPlane.enabled = 1;
             state.contextRenderSettings = state.currentRenderSettings;
             state.contextRenderSettings.face_style = k3DStyleRayTraced;
         }},
    };
    for (const auto& look : looks) {
        SCOPED_TRACE(look.name);
        EngineStage stage;
        look.choose(stage);
        stage.RenderState().backgroundRect = {0, 0, 640, 960};
        stage.Render(); // starts the engine, which has more to say
        const auto before = std::make_unique<RenderRecord>(*stage.record);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);

        const auto after = std::make_unique<RenderRecord>(*stage.record);
        for (int channel = 0; channel < 4; channel++)
            after->drawBuffer.channelPositions[channel] =
                before->drawBuffer.channelPositions[channel];
        after->renderState.zuzTileStats = before->renderState.zuzTileStats;
        EXPECT_EQ(std::memcmp(after.get(), before.get(), sizeof(RenderRecord)), 0);
    }
}

TEST(Frame, IsRayTracedQuicklyWhenThereIsNoOpenGL) {
    EngineStage stage;
    stage.RenderState().useRaytracer = 0;
    stage.RenderState().progressivePass = 3;
    stage.Settings().face_style = k3DStyleSmooth;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(stage.ShowsBall());
    EXPECT_EQ(stage.RenderState().renderQuality, kRenderQualityLow);
    EXPECT_EQ(stage.RenderState().progressivePass, 0);
    EXPECT_EQ(stage.Settings().face_style, k3DStyleSmooth);
    EXPECT_EQ(stage.record->renderModeCount, 13) << "the card is there, but has no programs";
}

// The views are refined together, pass by pass, and the host is told which tiles need more.
TEST(Frame, GetsBetterWithEachPassWhenItsRowsGoToDifferentEyes) {
    for (const uint32_t type : {k3DStereoHorizontalInterlaced, k3DStereoAlioscopy}) {
        EngineStage stage;
        stage.Settings().stereoEnabled = 1;
        stage.Settings().stereoType = type;
        const QelTileStats& stats = stage.RenderState().zuzTileStats;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        std::vector<std::vector<uint8_t>> pictures = {stage.pixels};
        ASSERT_TRUE(stats.tilesActivePtr);
        const int tiles = stats.tilesX * stats.tilesY;
        EXPECT_EQ(std::count(stats.tilesActivePtr, stats.tilesActivePtr + tiles, 1), tiles);
        int& pass = stage.RenderState().progressivePass;
        for (pass = 1;
             pass < 200 && std::count(stats.tilesActivePtr, stats.tilesActivePtr + tiles, 1);
             pass++) {
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            pictures.push_back(stage.pixels);
        }
        stage.Save("views" + std::to_string(type) + ".png");
        const auto errorAfter = [&](int passes) {
            double sum = 0;
            for (size_t i = 0; i < stage.pixels.size(); i++)
                sum += std::abs(pictures[size_t(passes) - 1][i] - stage.pixels[i]);
            return sum / double(stage.pixels.size());
        };
        EXPECT_LT(errorAfter(1), 2) << "though each pixel has had one ray";
        EXPECT_LT(errorAfter(2), errorAfter(1));
        EXPECT_LT(errorAfter(8), errorAfter(1) / 2);
        EXPECT_GT(pass, 8);
        EXPECT_LT(pass, 200);
    }
}

TEST(Frame, TellsTheHostOnceForEachPassHowFarItIs) {
    static double done;
    static bool isInOrder;
    for (const uint32_t type : {0u, uint32_t(k3DStereoRedBlue), uint32_t(k3DStereoAlioscopy),
                                uint32_t(k3DStereoSideBySideParallel)}) {
        EngineStage stage;
        stage.Settings().stereoEnabled = type != 0;
        stage.Settings().stereoType = type;
        stage.record->progressFunction = [](uint32_t tilesDone, uint32_t tilesTotal) -> uint8_t {
            const double now = double(tilesDone) / tilesTotal;
            isInOrder = isInOrder && now >= done && now <= 1;
            done = now;
            return 1;
        };
        int& pass = stage.RenderState().progressivePass;
        for (pass = 0; pass < 3; pass++) {
            done = 0;
            isInOrder = true;
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            EXPECT_TRUE(isInOrder) << type << " " << pass;
            EXPECT_EQ(done, 1) << type << " " << pass;
        }
    }
}

TEST(Frame, RefinesAllViewsAfterACancelledFirstPass) {
    const auto picture = [](bool isCancelled) {
        EngineStage stage;
        stage.Settings().stereoEnabled = 1;
        stage.Settings().stereoType = k3DStereoSideBySideParallel;
        if (isCancelled)
            stage.record->progressFunction = [](uint32_t, uint32_t) -> uint8_t { return 0; };
        int& pass = stage.RenderState().progressivePass;
        for (pass = 0; pass < 4; pass++)
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        return stage.pixels;
    };
    const std::vector<uint8_t> whole = picture(false), cancelled = picture(true);
    int different = 0;
    for (size_t i = 0; i < whole.size(); i++)
        different += std::abs(whole[i] - cancelled[i]) > 64;
    EXPECT_LT(different, 40);
}

TEST(Frame, KeepsAllViewsWhenTheHostCancelsALaterPass) {
    for (const uint32_t type : {k3DStereoHorizontalInterlaced, k3DStereoAlioscopy}) {
        EngineStage stage;
        stage.Settings().stereoEnabled = 1;
        stage.Settings().stereoType = type;
        int& pass = stage.RenderState().progressivePass;
        for (pass = 0; pass < 4; pass++)
            stage.Render();
        const std::vector<uint8_t> before = stage.pixels;
        stage.record->progressFunction = [](uint32_t, uint32_t) -> uint8_t { return 0; };
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_EQ(stage.record->progressFunction, nullptr);
        int different = 0;
        for (size_t i = 0; i < before.size(); i++)
            different += std::abs(stage.pixels[i] - before[i]) > 64; // the outline is refined
        EXPECT_LT(different, 40) << type;
    }
}

TEST(Frame, NamesOnlyFacesThatExistWhenColorsComeFromSeveralViews) {
    const auto render = [](uint32_t stereoType) {
        EngineStage stage;
        stage.RenderState().useRaytracer = 0;
        stage.Settings().face_style = k3DStyleFaceIDs;
        stage.Settings().stereoEnabled = stereoType != 0;
        stage.Settings().stereoType = stereoType;
        stage.Settings().eyeSeparation = 60;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        return stage.pixels;
    };
    const std::vector<uint8_t> faces = render(0);
    for (const uint32_t type : {k3DStereoRedBlue, k3DStereoVerticalInterlaced, k3DStereoAlioscopy})
        EXPECT_TRUE(render(type) == faces) << type;
}

// The host looks up what lies under the pointer. Beside the model that is nothing.
TEST(Frame, NamesNoFaceOfGroundAndSkyWithoutOpenGL) {
    EngineStage stage;
    stage.AddFloor(30, 1).mesh->meshKind = kQelMeshGroundPlane;
    stage.AddSurroundings(8, 4, [](float, float) { return QelVector4{1, 1, 1, 1}; });
    stage.PlaceLights();
    stage.RenderState().backgroundFromIBL = 1;
    stage.LookFrom({0, 4, 6}, {0, 0, 0});
    stage.RenderState().useRaytracer = 0;
    stage.RenderState().hostGLState = -1;
    stage.Settings().face_style = k3DStyleFaceIDs;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.At(48, 32).alpha, 255);
    EXPECT_EQ(stage.At(4, 60).alpha, 0);
}

TEST(Frame, KeepsTheStyleOfAMaterialPreview) {
    EngineStage stage;
    strcpy((*stage.displayList.materials.begin())->name, "sphere");
    stage.Settings().face_style = k3DRenderMaterialPreview;
    for (int pass = 0; pass < 2; ++pass) {
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_EQ(stage.Settings().face_style, k3DRenderMaterialPreview);
    }
}

TEST(Frame, StandsUprightInABufferWithBottomUpRows) {
    EngineStage stage;
    stage.Render();
    const std::vector<uint8_t> upright = stage.pixels;
    QelDrawBuffer& buffer = stage.record->drawBuffer;
    const int rowBytes = buffer.rowBytes, rows = buffer.sceneSize.height;
    buffer.pixels += (rows - 1) * rowBytes;
    buffer.rowBytes = -rowBytes;
    stage.Render();
    // The light comes from above, and no two renders have the same noise.
    const auto differ = [&](bool turned) {
        int sum = 0;
        for (int i = 0; i < rows * rowBytes; i++) {
            const int row = i / rowBytes, from = turned ? rows - 1 - row : row;
            sum += std::abs(stage.pixels[i] - upright[from * rowBytes + i % rowBytes]);
        }
        return sum;
    };
    EXPECT_LT(5 * differ(true), differ(false));
}

TEST(Frame, GivesEachSideOfACrossSectionItsOwnLook) {
    EngineStage stage;
    QelRenderState& state = stage.RenderState();
    const auto countPixels = [&] {
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        int count = 0;
        for (int i = 0; i < 96 * 64; i++)
            count += stage.At(i % 96, i / 96).alpha == 255;
        return count;
    };
    state.useRaytracer = 0;
    const int ball = countPixels();

    state.clipPlane.enabled = 1; // upright through the middle
    state.contextRenderSettings = state.currentRenderSettings;
    state.contextRenderSettings.render_faces = 0;
    EXPECT_NEAR(countPixels(), ball / 2, ball / 20);

    state.contextRenderSettings.render_faces = 1;
    state.contextRenderSettings.face_style = k3DStyleFlat;
    EXPECT_NEAR(countPixels(), ball, ball / 20);
}

// In final quality, floats have another order of channels than otherwise.
TEST(Frame, MixesTheSidesOfACrossSectionInFloatsToo) {
    EngineStage stage;
    std::vector<float> floats(96 * 64 * 4);
    QelDrawBuffer& buffer = stage.record->drawBuffer;
    buffer.pixels = reinterpret_cast<uint8_t*>(floats.data());
    buffer.rowBytes = 96 * 16;
    buffer.bitsPerPixel = 32;
    QelRenderState& state = stage.RenderState();
    for (const bool currentIsFinal : {false, true}) {
        state.useRaytracer = 0;
        state.renderQuality = kRenderQualityFinal;
        state.clipPlane.enabled = 1;
        state.currentRenderSettings.face_style = state.contextRenderSettings.face_style =
            k3DStyleRayTraced;
        state.contextRenderSettings = state.currentRenderSettings;
        (currentIsFinal ? state.contextRenderSettings : state.currentRenderSettings).face_style =
            k3DStyleSmooth;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        for (const int column : {38, 58}) {
            const float* pixel = &floats[4 * (96 * 32 + column)];
            EXPECT_GT(pixel[buffer.channelPositions[0]], 2 * pixel[buffer.channelPositions[2]]);
        }
    }
}

// Both sides are one picture, which no OpenGL touches.
TEST(Frame, ShowsWhereARayTracedSceneIsCut) {
    EngineStage stage;
    stage.LookFrom({3, 0, 5.2f}, {0, 0, 0});
    QelRenderState& state = stage.RenderState();
    QelClipPlaneSettings& cut = state.clipPlane;
    cut.enabled = cut.drawPlane = cut.drawIntersection = 1;
    cut.planeColor = {0, 0, 1};
    cut.planeOpacity = 0.5f;
    cut.intersectionColor = {0, 1, 0};
    state.contextRenderSettings = state.currentRenderSettings;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("traced-cut.png");
    int sheet = 0, outline = 0;
    for (int i = 0; i < 96 * 64; ++i) {
        const auto pixel = stage.At(i % 96, i / 96);
        sheet += pixel.blue > 100 && pixel.red < 60 && pixel.alpha > 100 && pixel.alpha < 150;
        outline += pixel.green > 150 && pixel.red < 100;
    }
    EXPECT_GT(sheet, 50);
    EXPECT_GT(outline, 10);
}

// View 1 is the right eye's: what is near stands farther to the left there.
TEST(Frame, DrawsOneViewOfSeveral) {
    EngineStage stage;
    stage.AddMaterial({0, 0, 1});
    stage.AddBall({0, 0, 3}, 0.2f, 1);
    stage.Settings().stereoEnabled = 1;
    stage.Settings().stereoType = k3DStereoVerticalInterlaced;
    stage.Settings().eyeSeparation = 50;
    stage.RenderState().resolution = 80; // two views at 40 lines per inch
    const auto findNearBall = [&](int view) {
        stage.Settings().stereoViewIndex = view;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        int column = 0;
        while (column < 96 && stage.At(column, 32).blue <= stage.At(column, 32).red)
            column++;
        return column;
    };
    EXPECT_LT(findNearBall(1), findNearBall(2) - 2);
}

// Each row or colour is that of the view that it belongs to.
TEST(Frame, MixesViewsByRowsAndByColors) {
    const auto render = [](uint32_t type, int view) {
        EngineStage stage;
        stage.AddMaterial({1, 1, 1});
        stage.AddBall({0, 0, 3}, 0.3f, 1);
        stage.RenderState().useRaytracer = 0; // the quick look has no noise
        stage.Settings().face_style = k3DStyleSmooth;
        stage.Settings().stereoEnabled = 1;
        stage.Settings().stereoType = type;
        stage.Settings().eyeSeparation = 60;
        stage.Settings().stereoViewIndex = view;
        stage.RenderState().resolution = 80;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.Save("mix" + std::to_string(type) + "_" + std::to_string(view) + ".png");
        return stage.pixels;
    };
    const auto rows = render(k3DStereoHorizontalInterlaced, 0);
    const auto right = render(k3DStereoHorizontalInterlaced, 1);
    const auto left = render(k3DStereoHorizontalInterlaced, 2);
    EXPECT_NE(left, right);
    for (size_t i = 0; i < rows.size(); i++)
        ASSERT_EQ(rows[i], (i / (96 * 4) % 2 ? right : left)[i]) << i;

    const auto colors = render(k3DStereoAlioscopy, 0);
    const size_t middle = 4 * (96 * 32 + 48); // its colours are from views 0, 1, 2
    for (int color = 0; color < 3; color++) {
        const auto view = render(k3DStereoAlioscopy, 1 + color);
        EXPECT_EQ(colors[middle + 2 - color], view[middle + 2 - color]);
    }
}

TEST(Frame, MixesViewsInFloatsToo) {
    for (const uint32_t type : {k3DStereoHorizontalInterlaced, k3DStereoAlioscopy}) {
        EngineStage stage;
        stage.RenderState().renderQuality = kRenderQualityLow; // has no noise
        stage.Settings().stereoEnabled = 1;
        stage.Settings().stereoType = type;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);

        std::vector<float> floats(96 * 64 * 4);
        QelDrawBuffer& buffer = stage.record->drawBuffer;
        buffer.pixels = reinterpret_cast<uint8_t*>(floats.data());
        buffer.rowBytes = 96 * 16;
        buffer.bitsPerPixel = 32;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_EQ(buffer.bitsPerPixel, 32);
        for (size_t i = 0; i < floats.size(); i++)
            ASSERT_NEAR(std::min(floats[i], 1.0f) * 255, stage.pixels[i], 1) << i;
    }
}

TEST(Frame, MixesViewsTheSameWayInEachTile) {
    for (const uint32_t type : {k3DStereoHorizontalInterlaced, k3DStereoAlioscopy}) {
        EngineStage stage;
        stage.RenderState().renderQuality = kRenderQualityLow; // has no noise
        stage.Settings().stereoEnabled = 1;
        stage.Settings().stereoType = type;
        stage.Settings().eyeSeparation = 60;
        QelDrawBuffer& buffer = stage.record->drawBuffer;
        buffer.tileRect = buffer.allTileRect = {1, 3, 64, 96};
        buffer.rowBytes = 4 * 93;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        const std::vector<uint8_t> whole = stage.pixels;
        buffer.tileRect = {30, 40, 51, 61};
        buffer.rowBytes = 4 * 21;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        for (int y = 0; y < 21; y++)
            for (int i = 0; i < 4 * 21; i++)
                ASSERT_EQ(stage.pixels[size_t(4 * 21 * y + i)],
                          whole[size_t(4 * (93 * (y + 29) + 37) + i)])
                    << type << ": " << i << ", " << y;
    }
}

TEST(Engine, TellsWhetherTheStyleShowsMaterials) {
    const struct {
        uint64_t style, contextStyle;
        bool stereo, cut;
        int flag;
    } cases[] = {
        {k3DStyleSmooth, k3DStyleDepth, false, false, 1},
        {k3DStyleSmooth, k3DStyleDepth, true, false, 0},
        {k3DStyleUnlitTexture, k3DStyleDepth, false, false, 1},
        {k3DStyleDepth, k3DStyleSmooth, false, false, 0},
        {k3DStyleDepth, k3DStyleSmooth, false, true, 1},
    };
    EngineStage stage;
    stage.Render();
    for (const auto& look : cases) {
        QelRenderState& state = stage.RenderState();
        state.contextRenderSettings.render_faces = 1;
        state.contextRenderSettings.face_style = look.contextStyle;
        state.currentRenderSettings.face_style = look.style;
        state.currentRenderSettings.stereoEnabled = look.stereo;
        state.clipPlane.enabled = look.cut;
        stage.engine->UpdateStyleStatusFlag();
        EXPECT_EQ(stage.record->styleStatusFlag, look.flag);
    }
}

TEST(Frame, ShowsOneSidedFacesFromTheFrontOnly) {
    for (const bool traced : {false, true})
        for (const bool turned : {false, true}) {
            SCOPED_TRACE(traced ? "traced" : "drawn");
            EngineStage stage;
            QelMaterial& pane = stage.AddMaterial({0.1f, 0.8f, 0.1f});
            stage.AddSurface( // before the red ball
                [turned](float u, float v) {
                    return QelVector3{turned ? 1 - 2 * u : 2 * u - 1, 2 * v - 1, 2};
                },
                4, 4, 1);
            if (!traced) stage.DrawWithGL();
            const auto showsPane = [&] {
                EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
                const HostStage::Pixel middle = stage.At(48, 32);
                return middle.green > middle.red;
            };
            EXPECT_TRUE(showsPane());
            pane.twoSided = 0;
            EXPECT_EQ(showsPane(), !turned);
            pane.twoSided = 1;
            EXPECT_TRUE(showsPane());
        }
}

// A host may count edges that it hasn't delivered.
TEST(Frame, ShowsMeshesWhoseEdgesAreMissing) {
    for (const bool traced : {false, true}) {
        EngineStage stage;
        if (!traced) stage.DrawWithGL();
        stage.Settings().render_edges = 1;
        stage.Settings().edge_style = k3DStyleConstant;
        stage.Settings().edgeColor = {1, 0, 0};
        QelMesh* mesh = stage.scene->meshList;
        QelMeshEdge* const edges = std::exchange(mesh->edge, nullptr);
        mesh->numEdges = 5;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE) << traced;
        EXPECT_TRUE(stage.ShowsBall()) << traced;
        mesh->edge = edges;
    }
}

} // namespace
