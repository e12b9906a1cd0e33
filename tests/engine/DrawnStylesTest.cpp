// Cartoons and sketches, from the host's record to the pixels in its buffer.
#include <GL/glew.h>

#include <cstring>

#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "host/editor/ShaderFiles.h"
#include "tests/engine/EngineStage.h"

namespace {

class DrawnStage : public EngineStage {
public:
    explicit DrawnStage(QelRenderStyle style, int width = 96, int height = 64)
        : EngineStage(width, height) {
        DrawWithGL();
        Settings().face_style = style;
        Settings().render_edges = 1;
        Settings().lineWidth = 2;
    }
};

// A style that shows the scene as a node without settings of its own sees it.
int16_t ServePlainGraph(const char* name, void* buffer, uint32_t size) {
    constexpr char kGraph[] =
        "<graph><kernel name='draw'><shader type='standard'/></kernel>"
        "<node name='scene' kernel='draw'/><node name='quillmerePixels'/>"
        "<connect fromNode='scene' toNode='quillmerePixels' fromOutput='result' toInput='x'/>"
        "</graph>";
    if (std::strcmp(name, "ctl_toon.xml")) return ServeShaderFile(name, buffer, size);
    std::memcpy(buffer, kGraph, sizeof kGraph);
    return 0;
}

// The picture is larger than the squares that a style is drawn in.
TEST(DrawnStyles, AreTheSameWholeAndInTiles) {
    constexpr int kWidth = 701, kHeight = 523;
    for (const QelRenderStyle style : {k3DStyleCartoon, k3DStyleSketched}) {
        DrawnStage whole(style, kWidth, kHeight), tiled(style, kWidth, kHeight);
        ASSERT_EQ(whole.Render(), QEL_ERROR_NONE);
        whole.Save(style == k3DStyleCartoon ? "cartoon.png" : "sketch.png");
        EXPECT_FALSE(whole.IsEmpty());
        int different = 0;
        for (const QelRect tile : {QelRect{0, 0, 300, kWidth}, QelRect{300, 0, kHeight, 333},
                                   QelRect{300, 333, kHeight, kWidth}}) {
            tiled.record->drawBuffer.tileRect = tile;
            ASSERT_EQ(tiled.Render(), QEL_ERROR_NONE);
            const int rowBytes = tiled.record->drawBuffer.rowBytes;
            for (int y = tile.top; y < tile.bottom; ++y)
                for (int i = 4 * tile.left; i < 4 * tile.right; ++i)
                    different +=
                        std::abs(tiled.pixels[(y - tile.top) * rowBytes + i - 4 * tile.left] -
                                 whole.pixels[y * kWidth * 4 + i]) > 16;
        }
        EXPECT_LT(different, kWidth * kHeight * 4 / 1000) << style;
    }
}

TEST(DrawnStyles, HaveLinesRoundThings) {
    DrawnStage stage(k3DStyleCartoon, 320, 240);
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_GT(stage.At(160, 120).red, 100);
    EXPECT_EQ(stage.At(160, 120).alpha, 255);
    EXPECT_EQ(stage.At(5, 5).alpha, 0);
    // From the air into the ball: a line about two pixels wide, and soft at its rims.
    double line = 0;
    for (int x = 0; x < 160; ++x) {
        const HostStage::Pixel pixel = stage.At(x, 120);
        line += pixel.red < 60 ? pixel.alpha / 255.0 : 0;
    }
    EXPECT_GT(line, 1);
    EXPECT_LT(line, 3.5);
}

TEST(DrawnStyles, ShowLampsInTheColorOfTheirGlow) {
    for (const float transparency : {0.0f, 0.5f}) {
        SCOPED_TRACE(transparency);
        DrawnStage stage(k3DStyleCartoon, 320, 240);
        QelMaterial& ball = *stage.record->displayList->materials.first[0];
        ball.diffuse = ball.specular = {0, 0, 0};
        ball.emissive = {0.7f, 0.35f, 0};
        ball.transparency = transparency;
        ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
        const HostStage::Pixel pixel = stage.At(160, 120);
        EXPECT_NEAR(pixel.alpha, 255 * (1 - transparency * transparency), 3) << "both its sides";
        EXPECT_NEAR(pixel.red, 255 * 0.7f, 10);
        EXPECT_NEAR(pixel.green, 255 * 0.35f, 10);
        EXPECT_NEAR(pixel.blue, 0, 10);
    }
}

// The host has drawn what lies behind the layer, and the scene goes over it.
TEST(DrawnStyles, LeaveTheHostsScreenBehindThem) {
    constexpr int kWidth = 96, kHeight = 64;
    const QelGLOffscreenContext host;
    QelGLLoadFunctions();
    const QelGLTexture2D screen(GL_RGBA8, kWidth, kHeight);
    const QelGLFramebuffer framebuffer;
    framebuffer.bind();
    framebuffer.attachTexture2D(screen);
    for (const QelRenderStyle style : {k3DStyleSmooth, k3DStyleCartoon, k3DStyleSketched}) {
        glClearColor(0, 1, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        DrawnStage stage(style, kWidth, kHeight);
        stage.record->drawBuffer.pixels = nullptr;
        stage.RenderState().hostGLState = 1;
        stage.RenderState().viewRect = {0, 0, kHeight, kWidth};
        ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
        framebuffer.bind();
        uint8_t corner[4], middle[4];
        glReadPixels(2, 2, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, corner);
        glReadPixels(kWidth / 2, kHeight / 2, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, middle);
        EXPECT_EQ(corner[1], 255) << style;
        EXPECT_EQ(corner[0], 0) << style;
        EXPECT_NE(middle[1], 255) << style;
    }
}

TEST(DrawnStyles, ShowTheSceneToNodesWithoutSettings) {
    DrawnStage stage(k3DStyleCartoon);
    stage.RenderState().shaderProviderFunction = ServePlainGraph;
    stage.Settings().render_edges = 0;
    stage.Settings().stereoEnabled = stage.RenderState().clipPlane.drawPlane = 1;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(stage.ShowsBall());
    EXPECT_EQ(stage.Settings().face_style, k3DStyleCartoon);
    EXPECT_EQ(stage.Settings().stereoEnabled, 1);
    EXPECT_EQ(stage.RenderState().clipPlane.drawPlane, 0);
}

// Each tile in its place, also when there are several.
TEST(DrawnStyles, MayShowTheSceneAsItIs) {
    constexpr int kWidth = 600, kHeight = 300;
    DrawnStage drawn(k3DStyleCartoon, kWidth, kHeight), plain(k3DStyleSmooth, kWidth, kHeight);
    drawn.RenderState().shaderProviderFunction = ServePlainGraph;
    for (DrawnStage* const stage : {&drawn, &plain}) {
        stage->Settings().render_edges = 0;
        ASSERT_EQ(stage->Render(), QEL_ERROR_NONE);
    }
    drawn.Save("scene-as-it-is.png");
    int different = 0;
    for (int i = 0; i < kWidth * kHeight * 4; ++i)
        different += std::abs(drawn.pixels[i] - plain.pixels[i]) > 16;
    EXPECT_LT(different, kWidth * kHeight * 4 / 1000);
}

TEST(DrawnStyles, FailWhileTheirFileIsMissing) {
    DrawnStage stage(k3DStyleSketched);
    stage.RenderState().shaderProviderFunction = [](const char* name, void* buffer, uint32_t size) {
        return std::strcmp(name, "ctl_render.xml") ? ServeShaderFile(name, buffer, size)
                                                   : int16_t(-1);
    };
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(stage.Render(), QEL_ERROR_BAD_DATA);
        EXPECT_TRUE(stage.IsEmpty());
    }
    stage.RenderState().shaderProviderFunction = ServeShaderFile;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_FALSE(stage.IsEmpty());
}

} // namespace
