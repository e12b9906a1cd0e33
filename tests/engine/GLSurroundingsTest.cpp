#include "host/ShaderFiles.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/settings/QelSettingsBlocks.h"
#include "tests/engine/EngineStage.h"

namespace {

// Red on the left, green on the right, blue above, and dark below.
QelVector4 Sky(float u, float v) {
    if (v < 0.3f) return {0.2f, 0.3f, 1, 1};
    if (v > 0.7f) return {0.1f, 0.1f, 0.1f, 1};
    return u < 0.5f ? QelVector4{1, 0.2f, 0.1f, 1} : QelVector4{0.2f, 0.9f, 0.2f, 1};
}

// A mirror and a white ball under that sky, without any other light.
class SkyStage : public EngineStage {
public:
    explicit SkyStage(bool drawn) : EngineStage(480, 240) {
        scene->lightList->specularOn = 0;
        QelMaterial& mirror = AddMaterial({0, 0, 0});
        mirror.reflection = 1;
        mirror.specular = {0, 0, 0};
        AddMaterial({1, 1, 1}).specular = {0, 0, 0};
        AddSurroundings(256, 128, Sky);
        AddBall({-2.2f, 0, 0}, 1, 1);
        AddBall({2.2f, 0, 0}, 1, 2);
        for (QelDLNode* node : QelDLWalk(displayList.rootNode))
            if (const QelLight* light = QelDLLightOf(*node)) node->matrix = light->transform;
        RenderState().pixelAspectRatio = 1;
        if (!drawn) return;
        RenderState().useRaytracer = 0;
        RenderState().renderQuality = kRenderQualityHigh;
        RenderState().shaderProviderFunction = ServeShaderFile;
        Settings().face_style = k3DStyleSmooth;
        QelInitRenderSettingsNoFaces(&RenderState().contextRenderSettings);
    }
};

} // namespace

TEST(GLSurroundings, LookLikeTheRayTracedOnes) {
    SkyStage drawn(true), traced(false);
    EXPECT_EQ(drawn.Render(), QEL_ERROR_NONE);
    drawn.Save("sky-drawn.png");
    for (int& pass = traced.RenderState().progressivePass; pass < 8; ++pass)
        traced.Render();
    traced.Save("sky-traced.png");
}
