// The view that tells how faces were repaired, in both renderers.
#include "host/controls/OverlayImages.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/settings/QelSettingsBlocks.h"
#include "tests/engine/EngineStage.h"

namespace {

TEST(RepairColors, TintWhatWasRepaired) {
    constexpr float kGeometryRepair = 2; // blue
    for (const bool traced : {true, false}) {
        SCOPED_TRACE(traced ? "ray traced" : "interactive");
        EngineStage stage;
        QelRenderState& state = stage.RenderState();
        state.shaderProviderFunction = ServeEditorResource;
        state.useRaytracer = traced;
        state.renderQuality = kRenderQualityHigh;
        state.pixelAspectRatio = 1;
        state.geometryPreview[0] = traced; // the ray tracer tells it in previews only
        QelInitRenderSettingsNoFaces(&state.contextRenderSettings);
        if (!traced) stage.Settings().face_style = k3DStyleSmooth;
        QelMesh& ball = *stage.scene->meshList;
        std::vector<QelVector3> kinds(size_t(ball.vertices), {(kGeometryRepair + 0.5f) / 16, 0, 0});
        ball.attribute = kinds.data();
        ball.attributes = ball.vertices;

        ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
        const int plain = stage.At(48, 32).blue;
        state.meshRepairView = 1;
        ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_GT(stage.At(48, 32).blue, plain + 50);
        ball.attribute = nullptr; // the stage frees the mesh
        ball.attributes = 0;
    }
}

} // namespace
