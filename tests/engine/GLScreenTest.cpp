// Frames straight to the screen: into the framebuffer that the host has bound in its own context.
#include <GL/glew.h>

#include <functional>

#include "gl/context/QelGLGuards.h"
#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "host/controls/OverlayImages.h"
#include "host/images/PngFile.h"
#include "tests/engine/EngineStage.h"

namespace {

constexpr int kWidth = 96, kHeight = 64;

class ScreenStage : public EngineStage {
public:
    explicit ScreenStage(int width = kWidth) : EngineStage(width, kHeight) {
        AddMaterial({1, 1, 1});
        AddBall({0.3f, 0, 3}, 0.3f, 1);
        Measure();
        DrawWithGL();
        RenderState().resolution = 160;
        Settings().eyeSeparation = 60;
    }
};

constexpr int kLeft = 20, kTop = 10; // of the picture on the screen

// The screen shows the picture in a part of it, over black. `drawsBefore` and `seesAfter` get the
// whole screen.
std::vector<uint8_t> DrawOnScreen(
    ScreenStage* stage, const std::function<void()>& drawsBefore = [] {},
    const std::function<void()>& seesAfter = [] {}) {
    const QelGLOffscreenContext host;
    QelGLLoadFunctions();
    const int width = stage->target.sceneSize.width;
    const QelGLTexture2D screen(GL_RGBA8, width + 64, 120);
    const QelGLFramebuffer framebuffer;
    framebuffer.bind();
    framebuffer.attachTexture2D(screen);
    stage->record->drawBuffer.pixels = nullptr;
    QelRenderState& state = stage->RenderState();
    state.hostGLState = 1;
    state.screenBufferWidth = width + 64;
    state.screenBufferHeight = 120;
    state.viewRect = {kTop, kLeft, kTop + kHeight, kLeft + width};
    state.clearColorWithDepth = 1;
    drawsBefore();
    EXPECT_EQ(stage->Render(), QEL_ERROR_NONE);
    seesAfter();
    EXPECT_TRUE(framebuffer.isBound());
    EXPECT_EQ(state.viewRect.left, kLeft) << "the next picture belongs to the same place";
    std::vector<uint8_t> pixels(size_t(4 * width * kHeight));
    glReadPixels(kLeft, kTop, width, kHeight, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    stage->engine.reset();
    return pixels;
}

int CountDifferentPixels(const HostStage& inMemory, const std::vector<uint8_t>& seen) {
    const int width = inMemory.target.sceneSize.width;
    int different = 0;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < width; ++x) {
            const HostStage::Pixel wanted = inMemory.At(x, y);
            const uint8_t* pixel = &seen[size_t(4 * (y * width + x))];
            different += std::abs(pixel[0] - wanted.red * wanted.alpha / 255) > 3 ||
                         std::abs(pixel[1] - wanted.green * wanted.alpha / 255) > 3 ||
                         std::abs(pixel[2] - wanted.blue * wanted.alpha / 255) > 3;
        }
    return different;
}

} // namespace

TEST(GLScreen, ShowsWhatABufferWouldGet) {
    const struct {
        const char* name;
        void (*prepare)(ScreenStage&);
        int mostDifferent;
    } pictures[] = {
        {"plain", [](ScreenStage&) {}, 20},
        {"red and blue", [](ScreenStage& s) { s.Settings().stereoType = k3DStereoRedBlue; }, 20},
        {"lens sheet",
         [](ScreenStage& s) { s.Settings().stereoType = k3DStereoVerticalInterlaced; }, 20},
        {"rows", [](ScreenStage& s) { s.Settings().stereoType = k3DStereoHorizontalInterlaced; },
         20},
        {"eight views", [](ScreenStage& s) { s.Settings().stereoType = k3DStereoAlioscopy; }, 20},
        {"side by side",
         [](ScreenStage& s) { s.Settings().stereoType = k3DStereoSideBySideMirrorSplit; }, 20},
        {"texture where the host wants it",
         [](ScreenStage& s) {
             static const QelMatrix kToPixels = {
                 {60, 10, 0, 0, -10, 50, 0, 0, 0, 0, 1, 0, 20, 5, 0, 1}};
             s.Settings().projection = QEL_PROJECT_UV;
             s.Settings().face_style = k3DStyleNormals;
             s.RenderState().paintModelviewMatrix = &kToPixels;
         },
         20},
        {"ray traced",
         [](ScreenStage& s) {
             s.Settings().face_style = k3DStyleRayTraced;
             s.RenderState().renderQuality = kRenderQualityFinal;
         },
         20},
        {"ray traced lines",
         [](ScreenStage& s) {
             s.Settings().face_style = k3DStyleRayTraced;
             s.Settings().render_edges = 1;
             s.RenderState().renderQuality = kRenderQualityFinal;
         },
         20},
        {"ray traced lines side by side",
         [](ScreenStage& s) {
             s.Settings().face_style = k3DStyleRayTraced;
             s.Settings().render_edges = 1;
             s.Settings().stereoType = k3DStereoSideBySideParallel;
             s.RenderState().renderQuality = kRenderQualityFinal;
         },
         20},
    };
    for (const auto& picture : pictures) {
        SCOPED_TRACE(picture.name);
        ScreenStage inMemory, onScreen;
        for (ScreenStage* stage : {&inMemory, &onScreen}) {
            stage->Settings().stereoType = 0;
            picture.prepare(*stage);
            stage->Settings().stereoEnabled = stage->Settings().stereoType != 0;
        }
        EXPECT_EQ(inMemory.Render(), QEL_ERROR_NONE);
        inMemory.Save(std::string("memory ") + picture.name + ".png");
        const std::vector<uint8_t> seen = DrawOnScreen(&onScreen);
        std::vector<uint8_t> opaque = seen;
        for (size_t i = 3; i < opaque.size(); i += 4)
            opaque[i] = 255;
        WritePng(std::string("screen ") + picture.name + ".png", kWidth, kHeight, 4, opaque.data(),
                 4 * kWidth);
        EXPECT_LE(CountDifferentPixels(inMemory, seen), picture.mostDifferent);
    }
}

// Views for both eyes come to a wide screen in parts of 1024 columns. Here the glass is in two.
TEST(GLScreen, HasNoSeamInGlass) {
    constexpr int kWide = 2040;
    ScreenStage inMemory(kWide), onScreen(kWide);
    for (ScreenStage* stage : {&inMemory, &onScreen}) {
        QelMaterial& glass = *stage->displayList.materials.begin()[1];
        glass.ior = 1.5f;
        glass.transparency = 0.95f;
        stage->Settings().stereoEnabled = 1;
        stage->Settings().stereoType = k3DStereoRedBlue;
    }
    EXPECT_EQ(inMemory.Render(), QEL_ERROR_NONE);
    EXPECT_LE(CountDifferentPixels(inMemory, DrawOnScreen(&onScreen)), 5);
}

// Both eyes are mixed in pixels of the screen, however many there are, and whatever size the
// picture has.
TEST(GLScreen, MixesViewsInItsOwnPixels) {
    constexpr int kWiderThanABuffer = 2500;
    for (const auto& [width, pictureScale] : {std::pair{kWiderThanABuffer, 1}, {kWidth, 2}})
        for (const uint32_t type : {k3DStereoRedBlue, k3DStereoVerticalInterlaced}) {
            SCOPED_TRACE(testing::Message() << width << " pixels, type " << type);
            ScreenStage inMemory(width), onScreen(width);
            for (ScreenStage* stage : {&inMemory, &onScreen}) {
                stage->Settings().stereoEnabled = 1;
                stage->Settings().stereoType = type;
            }
            QelDrawBuffer& picture = onScreen.record->drawBuffer;
            picture.sceneSize = {kHeight * pictureScale, width * pictureScale};
            picture.tileRect = {0, 0, kHeight * pictureScale, width * pictureScale};
            EXPECT_EQ(inMemory.Render(), QEL_ERROR_NONE);
            EXPECT_LE(CountDifferentPixels(inMemory, DrawOnScreen(&onScreen)), 20);
        }
}

// While the user works on the controls the picture has to be quick.
TEST(GLScreen, HasNoShadowsBelowControls) {
    const auto draw = [](bool shadows, bool overlay) {
        ScreenStage stage;
        stage.AddBall({0.9f, 1.5f, 2.4f}, 0.4f, 1); // between the sun and the ball
        QelSceneComputeBoundingBox(stage.scene);
        stage.Settings().stereoEnabled = 0;
        stage.Settings().render_shadows = shadows;
        stage.record->overlayState.onScreenOverlay = overlay;
        return DrawOnScreen(&stage);
    };
    EXPECT_NE(draw(true, false), draw(false, false));
    EXPECT_EQ(draw(true, true), draw(false, true));
}

// The engine has drawn nothing with OpenGL before, and still has to know the scene.
TEST(GLScreen, ShowsControlsOverARayTracedPicture) {
    const auto draw = [](bool selects, bool grid) {
        ScreenStage stage;
        for (QelDLNode* node : QelDLWalk(stage.displayList.rootNode))
            if (QelDLLightOf(*node)) node->nodetype = QelDLGroupNode; // without its icon
        stage.Settings().stereoEnabled = 0;
        stage.Settings().face_style = k3DStyleRayTraced;
        stage.RenderState().shaderProviderFunction = ServeEditorResource;
        QelMaterial* selected[] = {*stage.displayList.materials.begin()};
        QelOverlayState& overlay = stage.record->overlayState;
        overlay.overlayPass = overlay.drawSelection = 1;
        overlay.deviceScale = 1;
        overlay.drawGroundPlane = grid;
        overlay.selectedMaterialPtrMulti = selected;
        overlay.selectedMaterialCount = selects;
        return DrawOnScreen(&stage, [] { glClear(GL_COLOR_BUFFER_BIT); });
    };
    const auto count = [](const std::vector<uint8_t>& pixels, const QelRect& place) {
        int drawn = 0;
        for (int y = place.top; y < place.bottom; ++y)
            for (int x = place.left; x < place.right; ++x)
                drawn += pixels[size_t(4 * (y * kWidth + x))] != 0;
        return drawn;
    };
    // What isn't selected is dimmed: the small ball before the red one.
    const QelRect smallBall = {26, 54, 38, 66}, everything = {0, 0, kHeight, kWidth};
    EXPECT_EQ(count(draw(false, false), everything), 0);
    EXPECT_EQ(count(draw(true, false), smallBall), 144);
    // The red one hides the grid behind it.
    const std::vector<uint8_t> grid = draw(false, true);
    EXPECT_GT(count(grid, {26, 0, 38, 24}), 20);
    EXPECT_EQ(count(grid, {26, 32, 38, 66}), 0);
}

// Beside the picture the host shows other things, which neither clearing nor wide lines may touch.
TEST(GLScreen, LeavesTheRestOfTheWindowAlone) {
    ScreenStage stage;
    stage.Settings().stereoEnabled = 0;
    stage.Settings().render_edges = 1;
    stage.Settings().lineWidth = 12;
    stage.LookFrom({0, 0, 2.5f}, {0, 0, 0}); // the ball is larger than the view
    const auto paint = [] {
        glClearColor(0, 1, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
    };
    int changed = 0;
    DrawOnScreen(&stage, paint, [&changed] {
        EXPECT_FALSE(glIsEnabled(GL_SCISSOR_TEST));
        std::vector<uint32_t> pixels(160 * 120);
        glReadPixels(0, 0, 160, 120, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        for (int y = 0; y < 120; ++y)
            for (int x = 0; x < 160; ++x) {
                const bool inside =
                    x >= kLeft && x < kLeft + kWidth && y >= kTop && y < kTop + kHeight;
                changed += !inside && pixels[size_t(y * 160 + x)] != 0xFF00FF00;
            }
    });
    EXPECT_EQ(changed, 0);
}
