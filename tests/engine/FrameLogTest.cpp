#include <algorithm>
#include <cmath>

#include "tests/base/LogCapture.h"
#include "tests/engine/EngineStage.h"

namespace {

// The log of the frame after the engine's first, which has the same scene.
std::string LogOfNext(EngineStage* stage, QelErrorCode error = QEL_ERROR_NONE) {
    const LogCapture log;
    EXPECT_EQ(stage->Render(), error);
    return log.Text();
}

void ExpectLines(const std::string& log, std::initializer_list<const char*> lines) {
    for (const char* line : lines)
        EXPECT_NE(log.find(line), log.npos) << line;
}

// Support reads a frame at a glance.
void ExpectTwoScreens(const std::string& log) {
    constexpr int kLinesOfTwoScreens = 100;
    EXPECT_LE(std::ranges::count(log, '\n'), kLinesOfTwoScreens) << log;
}

TEST(FrameLog, TellsWhatOpenGLDrew) {
    EngineStage stage;
    stage.DrawWithGL();
    stage.Settings().render_shadows = 1;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    ExpectTwoScreens(LogOfNext(&stage));

    stage.RenderState().shadowQuality = 9;
    stage.RenderState().focalBlur = 0.5f;
    stage.AddLight(kQelLightSpot, {0, 4, 4}, {0, 0, 0});
    stage.PlaceLights();
    ExpectLines(LogOfNext(&stage),
                {"PASS ", "Tile Rect:", "NOTE: Light Tally Changed!",
                 "Shadow Buffers Need Update: YES", "Will use the default value of 1024 x 1024",
                 "Total shadow buffers rendered: 2", "RENDERING ENDS"});
}

TEST(FrameLog, TellsWhatWasTraced) {
    EngineStage stage;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::string log = LogOfNext(&stage);
    ExpectTwoScreens(log);
    ExpectLines(log,
                {"Tile Size (96 x 64)", "Canvas size (96 x 64)", "No Image-Based Light detected",
                 "Clip plane disabled", "has finished properly"});
}

TEST(FrameLog, TellsOnceWhyTheRayTracerStandsIn) {
    EngineStage stage;
    stage.DrawWithGL();
    stage.Settings().face_style = k3DStyleRayTraced;
    stage.RenderState().renderQuality = kRenderQualityLow;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::string log = LogOfNext(&stage);
    const size_t reason = log.find("FALLBACK: We are in interactive mode");
    ASSERT_NE(reason, log.npos);
    EXPECT_EQ(log.find("FALLBACK: ", reason + 1), log.npos);
}

TEST(FrameLog, TellsWhyThereIsNoPicture) {
    EngineStage stage;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.record->progressFunction = [](uint32_t, uint32_t) -> uint8_t { return 0; };
    ExpectLines(LogOfNext(&stage), {"raytracing has been CANCELED!", "RAYTRACE_CANCELED!"});

    stage.RenderState().currentCameraPosition.position.yAngle = 2e12f;
    ExpectLines(LogOfNext(&stage, QEL_ERROR_RENDER_ABORTED),
                {"Suspicious (Bad?) Float Value in Camera Y Angle",
                 "Input Camera Validation Failure: BAILING!", "RENDERING BAILS"});
    stage.RenderState().currentCameraPosition.position.yAngle = NAN;
    ExpectLines(LogOfNext(&stage, QEL_ERROR_RENDER_ABORTED), {"Bad Float in Camera Y Angle"});
}

} // namespace
