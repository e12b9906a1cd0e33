#include "engine/plan/QelPlanFrame.h"

#include <limits>

#include "engine/plan/QelSideLook.h"
#include "scene/frame/QelGroundPlaneFrame.h"
#include "tests/engine/EngineStage.h"

namespace {

constexpr QelGLReadiness kFullGL = {.usable = true, .shaders = true, .shadersCompiled = true};

TEST(BoundRecord, HasNoSceneForTheAxisWidgetAlone) {
    EngineStage stage;
    uint8_t& widgetOnly = stage.record->overlayState.currentWidgetRenderSettings.drawAxisWidgetOnly;
    for (const uint8_t value : {0, 1, 2}) {
        widgetOnly = value;
        const QelBoundRecord bound = QelBindRecord(stage.record.get());
        EXPECT_EQ(bound.scene, value == 1 ? nullptr : stage.scene);
        EXPECT_EQ(bound.displayList, value == 1 ? nullptr : &stage.displayList);
    }
}

TEST(BoundRecord, MeasuresFromTheVisibleGroundPlane) {
    EngineStage stage;
    EXPECT_FALSE(QelGetGroundPlaneFrame(QelBindRecord(stage.record.get())).worldToPlane);

    QelMesh ground{};
    ground.meshKind = kQelMeshGroundPlane;
    ground.untransformedBBox = {-2, 2, 0, 1, 1, 1, -4, 4, 0};
    stage.AddNode(QelDLGeometryNode).mesh = &ground;
    const QelBoundRecord bound = QelReadSceneForFrame(QelBindRecord(stage.record.get()));
    ASSERT_EQ(bound.groundPlane, &ground);
    const auto toPlane = QelGetGroundPlaneFrame(bound).worldToPlane;
    ASSERT_TRUE(toPlane);
    const float4 point = *toPlane * float4(-1, 3, 2, 1);
    EXPECT_FLOAT_EQ(point.x, 0.25f);
    EXPECT_FLOAT_EQ(point.y, 0.75f);
    EXPECT_FLOAT_EQ(point.z, 0.5f);
}

TEST(FramePlan, PadsTheTileToWholeGroupsOfViews) {
    EngineStage stage;
    QelRenderState& state = stage.RenderState();
    stage.Settings().stereoEnabled = 1;
    stage.Settings().stereoType = k3DStereoVerticalInterlaced;
    const struct {
        float resolution, linesPerInch;
        int left, right;
        int views, leftPadding, rightPadding;
    } cases[] = {
        {320, 40, 5, 21, 8, 5, 3},
        {320, 40, 8, 24, 8, 0, 0},
        {320, 40, -3, 21, 8, 5, 3},
        {300, 0, 0, 96, 2, 0, 0},
        {10, 40, 0, 96, 2, 0, 0},
        {90000, 1, 0, 96, 96, 0, 0},
        {std::numeric_limits<float>::quiet_NaN(), 40, 0, 96, 2, 0, 0},
    };
    for (const auto& sheet : cases) {
        SCOPED_TRACE(testing::Message() << sheet.resolution << " / " << sheet.linesPerInch);
        state.resolution = sheet.resolution;
        stage.Settings().linesPerInch = sheet.linesPerInch;
        stage.record->drawBuffer.tileRect = {0, sheet.left, 64, sheet.right};
        const QelFramePlan plan = QelPlanFrame(QelBindRecord(stage.record.get()), {});
        ASSERT_TRUE(plan.lens);
        EXPECT_EQ(plan.viewCount, sheet.views);
        EXPECT_EQ(plan.lens->leftPadding, sheet.leftPadding);
        EXPECT_EQ(plan.lens->rightPadding, sheet.rightPadding);
    }
}

// A host without a graphics card in reach still gets what the ray tracer can make.
TEST(FramePlan, StartsOpenGLOnlyForWhatItDraws) {
    const struct {
        const char* name;
        void (*prepare)(RenderRecord&);
        bool needsGL;
    } cases[] = {
        {"shaded", [](RenderRecord&) {}, true},
        {"ray traced",
         [](RenderRecord& r) {
             r.renderState.currentRenderSettings.face_style = k3DStyleRayTraced;
         },
         false},
        {"ray traced to the screen",
         [](RenderRecord& r) {
             r.renderState.currentRenderSettings.face_style = k3DStyleRayTraced;
             r.drawBuffer.pixels = nullptr;
         },
         true},
        {"ray traced on both sides of a cut that is shown",
         [](RenderRecord& r) {
             r.renderState.currentRenderSettings.face_style = k3DStyleRayTraced;
             r.renderState.contextRenderSettings = r.renderState.currentRenderSettings;
             r.renderState.clipPlane.enabled = r.renderState.clipPlane.drawIntersection = 1;
         },
         false},
        {"painted into a texture",
         [](RenderRecord& r) {
             r.renderState.currentRenderSettings.projection = QEL_PROJECT_REVERSE_TEXTURE;
         },
         false},
        {"switched off", [](RenderRecord& r) { r.renderState.skipGL = 1; }, false},
    };
    for (const auto& frame : cases) {
        SCOPED_TRACE(frame.name);
        EngineStage stage;
        stage.RenderState().useRaytracer = 0;
        stage.Settings().face_style = k3DStyleSmooth;
        frame.prepare(*stage.record);
        EXPECT_EQ(QelPlanFrame(QelBindRecord(stage.record.get()), kFullGL).needsGL, frame.needsGL);
    }
}

// Letters for the passes in the order they are drawn: faces, depth only, lines, points, volume. A
// small letter is unlit.
std::string Describe(const QelSideLook& passes) {
    std::string text;
    const auto add = [&](const std::optional<QelRenderMode>& pass, char letter) {
        if (pass) text += pass->lit ? letter : char(std::tolower(letter));
    };
    add(passes.volume, 'V');
    const bool depthOnly = passes.faces && passes.faces->shading == k3DStyleDepthNoColor;
    add(passes.faces, depthOnly ? 'D' : 'F');
    add(passes.lines, 'L');
    add(passes.points, 'P');
    return text;
}

TEST(RenderPasses, FollowTheSettings) {
    const struct {
        uint64_t faces; // 0: none
        bool lines, points, volume, hidesBehind;
        const char* passes;
    } cases[] = {
        {k3DStyleSmooth, false, false, false, true, "F"},
        {k3DStyleSmooth, true, true, false, true, "Flp"},
        {k3DStyleFaceIDs, false, false, false, true, "f"},
        {0, true, false, false, true, "dl"},
        {0, true, false, false, false, "l"},
        {k3DStyleRayTraced, true, true, false, true, ""},
        {k3DStyleSmooth, false, false, true, true, "VF"},
        {0, false, false, false, true, ""},
    };
    for (const auto& block : cases) {
        QelRenderSettings settings{};
        settings.render_faces = block.faces != 0;
        settings.face_style = block.faces;
        settings.render_edges = block.lines;
        settings.render_points = block.points;
        settings.renderVolume = block.volume;
        settings.edge_style = settings.point_style = k3DStyleConstant;
        settings.edgeFlag = settings.pointFlag = block.hidesBehind;
        const QelSideLook passes = QelCollectSideLook(settings, 0, kRenderQualityFinal);
        EXPECT_EQ(Describe(passes), block.passes);
        if (passes.faces) {
            EXPECT_EQ(passes.faces->pushedBack, block.lines || block.points);
        }
    }
}

TEST(RenderModes, BelongToTheEngineThatReportedThem) {
    const auto record = std::make_unique<RenderRecord>();
    QelRenderModeList second;
    {
        QelRenderModeList first;
        first.Report(record.get(), QelRenderModeSet::kAll);
        char16_t** const names = record->renderModeNames;
        second.Report(record.get(), QelRenderModeSet::kWithoutGL);
        EXPECT_EQ(record->renderModeNames, names);
    }
    EXPECT_EQ(record->renderModeNames, nullptr);
    EXPECT_EQ(record->renderModeCount, 0);
    second.Report(record.get(), QelRenderModeSet::kWithoutGL);
    EXPECT_GT(record->renderModeCount, 0);
}

} // namespace
