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
        Measure();
        DrawWithGL();
        RenderState().resolution = 420; // seven views
        Settings().linesPerInch = 60;
        Settings().eyeSeparation = 5;
        Settings().face_style = k3DStyleNormals;
    }
};

// Its upper half is ray traced, the lower one drawn by OpenGL.
class MixedStage : public WideStage {
public:
    MixedStage() {
        Settings().face_style = k3DStyleRayTraced;
        RenderState().contextRenderSettings = Settings();
        RenderState().contextRenderSettings.face_style = k3DStyleSmooth;
        RenderState().clipPlane.enabled = RenderState().clipPlane.alignment = 1; // level
        record->progressFunction = [](uint32_t done, uint32_t total) -> uint8_t {
            gIsInOrder &= gDone <= double(done) / total;
            gDone = double(done) / total;
            return gDone < gCancelAt;
        };
    }

    // One pass of final quality.
    void Refine(int pass, const QelRect& tile) {
        gDone = 0;
        RenderState().renderQuality = kRenderQualityFinal;
        RenderState().progressivePass = pass;
        record->drawBuffer = fWhole;
        record->drawBuffer.tileRect = tile;
        record->drawBuffer.rowBytes = 4 * (tile.right - tile.left);
        EXPECT_EQ(Render(), QEL_ERROR_NONE);
    }

    static inline bool gIsInOrder = true;
    static inline double gDone = 0, gCancelAt = 2;

private:
    const QelDrawBuffer fWhole = record->drawBuffer;
};

} // namespace

// Pass after pass, though each of its parts is a frame of its own.
TEST(LargeFrame, MixesBothRenderers) {
    constexpr int kPasses = 4;
    MixedStage whole, tiles;
    for (int pass = 0; pass < kPasses; ++pass)
        whole.Refine(pass, {0, 0, kHeight, kWidth});
    whole.Save("large mixed.png");
    EXPECT_TRUE(MixedStage::gIsInOrder);
    EXPECT_EQ(MixedStage::gDone, 1);

    constexpr int kBorders[] = {0, 900, 1001, 1900, kWidth};
    // The mean colours of small parts: the noise is another.
    constexpr int kSide = 20;
    int covered = 0;
    for (int i = 0; i + 1 < int(std::size(kBorders)); ++i) {
        for (int pass = 0; pass < kPasses; ++pass)
            tiles.Refine(pass, {0, kBorders[i], kHeight, kBorders[i + 1]});
        for (int left = kBorders[i]; left + kSide <= kBorders[i + 1]; left += kSide)
            for (const int top : {0, kHeight / 2}) {
                int red = 0, alpha = 0;
                for (int x = left; x < left + kSide; ++x)
                    for (int y = top; y < top + kHeight / 2; ++y) {
                        const auto a = whole.At(x, y), b = tiles.At(x - kBorders[i], y);
                        red += a.red - b.red;
                        alpha += a.alpha - b.alpha;
                        covered += a.alpha == 255;
                    }
                EXPECT_LE(std::abs(red) + std::abs(alpha), 8 * kSide * kHeight / 2)
                    << left << ", " << top;
            }
    }
    EXPECT_GT(covered, kWidth * kHeight / 4);

    // A cancel leaves what the passes before it have made.
    const std::vector<uint8_t> before = whole.pixels;
    MixedStage::gCancelAt = 0.1;
    whole.Refine(kPasses, {0, 0, kHeight, kWidth});
    MixedStage::gCancelAt = 2;
    EXPECT_FALSE(whole.record->progressFunction);
    int different = 0;
    for (size_t i = 0; i < before.size(); ++i)
        different += std::abs(before[i] - whole.pixels[i]) > 16;
    EXPECT_LE(different, kWidth * kHeight / 25);
}

// Side by side, the views get all their passes in one call, and each part does. The host sees one
// render, and a cancel leaves no part of it empty.
TEST(LargeFrame, HasAllItsPartsWhenTheHostCancels) {
    constexpr QelRect kWhole = {0, 0, kHeight, kWidth};
    MixedStage stage;
    stage.Settings().stereoEnabled = 1;
    stage.Settings().stereoType = k3DStereoSideBySideParallel;
    MixedStage::gIsInOrder = true;
    stage.Refine(0, kWhole);
    EXPECT_TRUE(MixedStage::gIsInOrder);
    EXPECT_EQ(MixedStage::gDone, 1);

    const std::vector<uint8_t> whole = stage.pixels;
    MixedStage::gCancelAt = 0.1;
    stage.Refine(0, kWhole);
    MixedStage::gCancelAt = 2;
    EXPECT_FALSE(stage.record->progressFunction);
    int lost = 0;
    for (size_t alpha = 3; alpha < whole.size(); alpha += 4)
        lost += whole[alpha] > 200 && stage.pixels[alpha] < 100;
    EXPECT_LE(lost, kWidth * kHeight / 100);
}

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
                    different += !IsNear(a, b, 2) || a.alpha != b.alpha;
                }
        }
        EXPECT_LE(different, kWidth * kHeight / 1000);
    }
}
