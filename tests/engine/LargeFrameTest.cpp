// Tiles that are larger than OpenGL's offscreen buffer.
#include "tests/engine/EngineStage.h"

namespace {

constexpr int kWidth = 2500, kHeight = 12;

class WideStage : public EngineStage {
public:
    WideStage() : EngineStage(kWidth, kHeight) {
        AddSurface(
            [](float u, float v) {
                return QelVector3{u * 300 - 150, v * 9 - 4.5f, -1};
            },
            99, 1, 0);
        QelSceneComputeBoundingBox(scene);
        RenderState().initialBoundingBox = scene->globalBoundingBox;
        DrawWithGL();
        RenderState().resolution = 420; // seven views
        Settings().linesPerInch = 60;
        Settings().eyeSeparation = 5;
        Settings().face_style = k3DStyleNormals;
    }
};

} // namespace

TEST(LargeFrame, IsWhatItsTilesShow) {
    const struct {
        const char* name;
        void (*prepare)(WideStage&);
    } pictures[] = {
        {"normals", [](WideStage&) {}},
        {"lens sheet",
         [](WideStage& stage) {
             stage.Settings().stereoEnabled = 1;
             stage.Settings().stereoType = k3DStereoVerticalInterlaced;
         }},
        {"printer's room",
         [](WideStage& stage) {
             stage.record->overlayState.printVolumeView = 1;
             stage.RenderState().documentScale.scale = 1;
         }},
    };
    for (const auto& picture : pictures) {
        SCOPED_TRACE(picture.name);
        WideStage whole;
        picture.prepare(whole);
        EXPECT_EQ(whole.Render(), QEL_ERROR_NONE);

        WideStage tiles;
        picture.prepare(tiles);
        constexpr int kBorders[] = {0, 900, 1001, 1900, kWidth};
        const QelDrawBuffer buffer = tiles.record->drawBuffer;
        int different = 0;
        for (int i = 0; i + 1 < int(std::size(kBorders)); ++i) {
            const uint64_t style = tiles.Settings().face_style;
            tiles.record->drawBuffer = buffer;
            tiles.record->drawBuffer.tileRect = {0, kBorders[i], kHeight, kBorders[i + 1]};
            EXPECT_EQ(tiles.Render(), QEL_ERROR_NONE);
            tiles.Settings().face_style = style;
            for (int x = kBorders[i]; x < kBorders[i + 1]; ++x)
                for (int y = 0; y < kHeight; ++y) {
                    const HostStage::Pixel a = whole.At(x, y), b = tiles.At(x - kBorders[i], y);
                    different += std::abs(a.red - b.red) > 2 || std::abs(a.green - b.green) > 2 ||
                                 std::abs(a.blue - b.blue) > 2 || a.alpha != b.alpha;
                }
        }
        EXPECT_LE(different, kWidth * kHeight / 1000);
    }
}
