#include <gtest/gtest.h>

#include <cstring>

#include "scene/contents/QelSceneBounds.h"
#include "tests/raytrace/HostStage.h"
#include "tests/raytrace/PrintedModel.h"

namespace {

// A red cube of 20 mm, which is to be printed. One scene unit is a centimetre.
class ToolPaths : public testing::Test {
protected:
    ToolPaths() : stage(240, 180), print(2, 1) {
        stage.AddMaterial({0.8f, 0.1f, 0.1f});
        stage.AddMaterial({0.1f, 0.1f, 0.9f});
        model = &stage.AddSurface(
            [](float u, float v) {
                return QelVector3{2 * u - 1, 2 * v, 1};
            },
            1, 1, 0);
        model->mesh->printerCode = print.code.get();
        stage.scene->globalBoundingBox = {-1, 1, 0, 0, 2, 1, -1, 1, 0};
        stage.LookFrom({2.4f, 2.8f, 5}, {0, 1, 0}, 38);
        stage.state->documentScale.scale = 10;
        stage.state->printPreview = &job;
        stage.state->showToolPath = 1;
        QelInitPrintSettings(&job);
        strcpy(job.PreferredFileFormat, "gcode");
        job.PrintVolume = {200, 200, 200};
        sun = &stage.AddLight(kQelLightInfinite, {2, 6, 4}, {0, 0, 0});
    }

    QelRaytraceResult Render(int passes = 1) {
        QelRaytraceResult result;
        for (int pass = 0; pass < passes; ++pass) {
            stage.state->progressivePass = pass;
            QelRaytraceRequest request = stage.Request();
            request.printSettings = &job;
            request.defaultLights = sun;
            request.ambientColor = {0.125f, 0.125f, 0.125f};
            result = tracer.DoRaytrace(request);
        }
        return result;
    }

    HostStage::Pixel Middle() const { return stage.At(110, 100); }

    QelPrintSettings job;
    HostStage stage;
    PrintedModel print;
    QelDLNode* model;
    const QelLight* sun;
    QelRayTracer tracer;
};

TEST_F(ToolPaths, StandInTheMeshesPlace) {
    print.AddBox({-10, -10, 0}, {10, 10, 20});
    EXPECT_EQ(Render(4).status, QelRaytraceResult::Done);
    stage.Save("printed-cube.png");
    const HostStage::Pixel plastic = Middle();
    EXPECT_EQ(plastic.alpha, 255);
    EXPECT_EQ(plastic.red, plastic.green);

    stage.state->showToolPath = 0;
    Render();
    EXPECT_GT(Middle().red, 2 * Middle().green);
}

TEST_F(ToolPaths, FollowPointsThatMoveInPlace) {
    auto& thread = print.AddThread({{-10, -10, 10}, {10, -10, 10}, {10, 10, 10}});
    const auto countPlastic = [&] {
        Render();
        int count = 0;
        for (int y = 0; y < 180; ++y)
            for (int x = 0; x < 240; ++x)
                count += stage.At(x, y).alpha > 128;
        return count;
    };
    EXPECT_GT(countPlastic(), 100);
    for (QelVector3& point : thread.fPoints)
        point.x += 1000;
    EXPECT_EQ(countPlastic(), 0);
}

// One broad thread in front of the camera, and in which colour it shows: "-" for not at all.
TEST_F(ToolPaths, HaveTheColorOfTheirToolOrKind) {
    using Thread = QelPrinterCodeMoveSequenceCommandFDM;
    const struct {
        const char* name;
        void (*change)(QelPrintSettings&, Thread&, PrintedModel&, HostStage&);
        const char* color;
    } cases[] = {
        {"one tool", [](auto&, auto&, auto&, auto&) {}, "grey"},
        {"travel", [](auto&, auto& t, auto&, auto&) { t.fMoveType = kQelPrinterTravelMove; }, "-"},
        {"two tools",
         [](auto& job, auto& t, auto&, auto&) {
             job.toolCount = 2;
             job.toolColors[1][2] = 255;
             t.fToolID = 1;
         },
         "blue"},
        {"no such tool", [](auto&, auto& t, auto&, auto&) { t.fToolID = 1; }, "-"},
        {"more tools than colours",
         [](auto& job, auto& t, auto&, auto&) {
             job.toolCount = 1 << 30;
             t.fToolID = kQelPrintColors;
         },
         "-"},
        {"two tones",
         [](auto& job, auto& t, auto&, auto&) {
             job.Multitone = 1;
             t.fToolID = 1;
         },
         "grey"},
        {"supports",
         [](auto& job, auto& t, auto&, auto&) {
             job.toolMaterialIndices[1] = 1;
             t.fExtrusionKind = 2;
         },
         "blue"},
        {"clear supports",
         [](auto& job, auto& t, auto&, auto& stage) {
             job.toolMaterialIndices[1] = 1;
             t.fExtrusionKind = 2;
             stage.displayList.materials.first[1]->transparency = 0.5f;
         },
         "-"},
        {"supports without material", [](auto&, auto& t, auto&, auto&) { t.fExtrusionKind = 3; },
         "-"},
        {"unknown quality",
         [](auto&, auto&, auto& print, auto&) { print.code->fSettings.printQuality = 9999; }, "-"},
        {"no unit", [](auto&, auto&, auto&, auto& s) { s.state->documentScale.scale = 0; }, "-"},
    };
    Thread& thread = print.AddThread({{-10, 0, 10}, {10, 0, 10}});
    const Thread whole = thread;
    const QelPrintSettings job0 = job, made0 = print.code->fSettings;
    for (const auto& look : cases) {
        SCOPED_TRACE(look.name);
        look.change(job, thread, print, stage);
        tracer.ForceFullReload(); // the thread itself has changed
        EXPECT_EQ(Render().status, QelRaytraceResult::Done);
        const HostStage::Pixel pixel = stage.At(120, 90);
        const char* color = !pixel.alpha                   ? "-"
                            : pixel.blue > 2 * pixel.green ? "blue"
                            : pixel.red == pixel.green     ? "grey"
                                                           : "?";
        EXPECT_STREQ(color, look.color);

        thread = whole;
        job = job0;
        print.code->fSettings = made0;
        stage.displayList.materials.first[1]->transparency = 0;
        stage.state->documentScale.scale = 10;
    }
}

// All threads are as flat as those of the last print, but where they are to be.
TEST_F(ToolPaths, StayInPlaceWhenAnotherPrintIsFlatter) {
    PrintedModel flat(2, 0.25f);
    QelDLNode& other = stage.AddFloor(1, 0);
    print.AddThread({{-10, 0, 16}, {10, 0, 16}});
    Render();
    const auto findTop = [&] {
        int row = 0;
        while (row < 179 && !stage.At(120, row).alpha)
            ++row;
        return row;
    };
    const int top = findTop();
    other.mesh->printerCode = flat.code.get();
    Render();
    EXPECT_NEAR(findTop(), top, 6);
}

} // namespace
