#include "tests/engine/EngineStage.h"
TEST(Scratch, Stereo) {
    struct { const char* name; uint32_t type; int view; } cases[] = {
        {"mono", 0, 0}, {"v1", k3DStereoVerticalInterlaced, 1}, {"v2", k3DStereoVerticalInterlaced, 2},
        {"redblue", k3DStereoRedBlue, 0}, {"parallel", k3DStereoSideBySideParallel, 0},
        {"crossed", k3DStereoSideBySideCrossEyed, 0}, {"mirror", k3DStereoSideBySideMirrorSplit, 0}, {"lenti", k3DStereoVerticalInterlaced, 0}};
    for (auto& c : cases) {
        EngineStage stage(300, 200);
        stage.AddMaterial({0.2f, 0.3f, 0.9f});
        stage.AddBall({0.7f, 0.3f, 2}, 0.3f, 1);
        stage.AddBall({-1.5f, 0.6f, -3}, 0.5f, 1);
        QelErrorCode error;
        QelSceneComputeBoundingBox(&error, stage.scene);
        stage.RenderState().initialBoundingBox = stage.scene->globalBoundingBox;
        stage.Settings().stereoEnabled = c.type != 0;
        stage.Settings().stereoType = c.type;
        stage.Settings().stereoViewIndex = c.view;
        stage.Settings().eyeSeparation = 30;
        stage.RenderState().resolution = 80;
        EXPECT_EQ(stage.Render(), 0);
        stage.Save(std::string("s_") + c.name + ".png");
    }
}
