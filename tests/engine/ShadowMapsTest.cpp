#include "engine/steps/QelOGLEngine.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/passes/shadows/QelGLShadows.h"
#include "tests/base/LogCapture.h"
#include "tests/engine/EngineStage.h"

namespace {

// The maps themselves, in the left half of the picture.
class MapView : public QelOGLRendererBase {
public:
    std::optional<QelSSEMatrix> worldToMap;
    uint32_t size = 0;

private:
    void DoRender(const QelPassInput& pass) override {
        fShadows.DisplayShadowMap({0, 0, 1, 1}); // there is none yet
        fShadows.Update(pass);
        fShadows.DisplayShadowMap({0, 0, pass.target.height, pass.target.width / 2});
        worldToMap = fShadows.GetSplitMatrix(0);
        EXPECT_FALSE(fShadows.GetSplitMatrix(1));
        size = pass.caches.Lights().Lights()[0].shadowMap.width;
    }
    QelGLShadows fShadows;
};

TEST(ShadowMaps, CanBeSeen) {
    EngineStage stage;
    stage.DrawWithGL();
    stage.Settings().render_shadows = 1;
    const struct {
        int quality;
        uint32_t size;
        bool isKnown;
    } cases[] = {{2, 512, true}, {5, 4096, true}, {0, 1024, false}, {9, 1024, false}};
    for (const auto& [quality, size, isKnown] : cases) {
        stage.RenderState().shadowQuality = quality;
        auto view = std::make_unique<MapView>();
        const MapView& seen = *view;
        QelOGLEngine engine(std::move(view));
        engine.SetRenderRecord(stage.record.get());
        const LogCapture log;
        ASSERT_EQ(engine.Render(), QEL_ERROR_NONE);
        EXPECT_EQ(seen.size, size) << quality;
        EXPECT_NE(log.Contains("Will use the default value of 1024 x 1024"), isKnown) << quality;
        EXPECT_TRUE(log.Contains("No shadow map to render!!"));

        stage.target = stage.record->drawBuffer;
        stage.Save("shadow maps.png");
        const auto ball = stage.At(24, 32), beside = stage.At(1, 1), outside = stage.At(60, 32);
        EXPECT_EQ(beside.red, 255) << "nothing is there";
        EXPECT_LT(ball.red, 200);
        EXPECT_EQ(ball.red, ball.blue);
        EXPECT_EQ(outside.red, 0);
        ASSERT_TRUE(seen.worldToMap);
        const float4 middle = *seen.worldToMap * float4(0, 0, 0, 1);
        EXPECT_NEAR(middle.x / middle.w, 0, 0.1f);
        EXPECT_NEAR(middle.y / middle.w, 0, 0.1f);
    }
}

} // namespace
