#include <limits>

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
        EXPECT_EQ(stage.Render(), refused.error);
        EXPECT_TRUE(stage.IsEmpty());
        *stage.record = good;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(stage.ShowsBall());
    }
}

TEST(Frame, EndsWithoutErrorWhenTheHostCancels) {
    EngineStage stage;
    stage.record->progressFunction = [](uint32_t, uint32_t) -> uint8_t { return 0; };
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.record->progressFunction, nullptr);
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
    EXPECT_EQ(stage.record->renderModeCount, 7);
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

// Views 1 and 2 of a pair look past the ball on either side of it.
TEST(Frame, DrawsOneViewOfSeveral) {
    EngineStage stage;
    stage.Settings().stereoEnabled = 1;
    stage.Settings().stereoType = k3DStereoVerticalInterlaced;
    stage.Settings().eyeSeparation = 100;
    stage.RenderState().resolution = 80; // two views at 40 lines per inch
    const auto balance = [&](int view) {
        stage.Settings().stereoViewIndex = view;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        int sum = 0; // red light on the right less that on the left
        for (int i = 0; i < 96 * 64; i++)
            sum += stage.At(i % 96, i / 96).red * (i % 96 < 48 ? -1 : 1);
        return sum;
    };
    const int right = balance(1), left = balance(2);
    EXPECT_GT(std::abs(right - left), 10000);
}

} // namespace
