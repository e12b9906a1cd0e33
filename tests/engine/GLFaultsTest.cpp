// What OpenGL refuses must not reach the host's picture or context.
#include <GL/glew.h>

#include <cstring>

#include "base/QelPaths.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"
#include "gl/passes/QelGLDepthOfField.h"
#include "host/editor/ShaderFiles.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/material/QelTextureKeys.h"
#include "tests/base/LogCapture.h"
#include "tests/base/OwnFolder.h"
#include "tests/engine/EngineStage.h"

namespace {

class PaintedStage : public EngineStage {
public:
    PaintedStage() {
        AddMap(*displayList.materials.begin(), QelDiffuseMap, 16, 16, [](float, float) {
            return QelVector4{0, 1, 0, 1};
        });
        RenderState().appData = state->appData;
        DrawWithGL();
    }

    QelTextureKey ImageKey() {
        return QelMaterialGetTextureKey(*displayList.materials.begin(), QelDiffuseMap).value();
    }
};

} // namespace

TEST(GLFaults, KeepTheHostsContextWhenAnImageIsRefused) {
    if (!RunsInOwnFolder()) return;
    const TemporaryHome home;
    PaintedStage stage;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> picture = stage.pixels;

    const QelGLOffscreenContext host;
    const QelGLBinding before = QelGLGetCurrentBinding();
    ASSERT_TRUE(QelCreateHostFolderFile(kMarkerRandomTextureThrow));
    QelErrorCode error;
    stage.engine->UpdateTexture(&error, stage.ImageKey());
    QelDeleteFileUTF8(QelHostFolderFilePath(kMarkerRandomTextureThrow));
    EXPECT_EQ(error, QEL_ERROR_NONE);
    EXPECT_TRUE(QelGLGetCurrentBinding() == before);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.pixels, picture);
}

// The host may change images and free memory while a render is open.
TEST(GLFaults, LeaveAnOpenRenderItsContext) {
    PaintedStage stage;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> picture = stage.pixels;
    for (const bool releases : {false, true}) {
        std::ranges::fill(stage.pixels, 0);
        QelErrorCode error;
        stage.engine->DoBeginRender(&error);
        if (releases)
            stage.engine->ReleaseGPUResources();
        else
            stage.engine->UpdateTexture(&error, stage.ImageKey());
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.engine->DoEndRender(&error, true);
        EXPECT_EQ(error, QEL_ERROR_NONE);
        EXPECT_EQ(stage.pixels, picture) << releases;
    }
}

TEST(GLFaults, LeaveAnImageOffThatTheHostSwitchedOffAfterARelease) {
    PaintedStage stage;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> painted = stage.pixels;
    QelTextureKey off = stage.ImageKey();
    off.fQuillmereID = ~off.fQuillmereID;
    QelErrorCode error;
    stage.engine->UpdateTexture(&error, off);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> plain = stage.pixels;
    EXPECT_NE(plain, painted);
    stage.engine->UpdateTexture(&error, stage.ImageKey());
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.pixels, painted);

    stage.engine->ReleaseGPUResources();
    stage.engine->UpdateTexture(&error, off);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.pixels, plain);
}

TEST(GLFaults, DontLoseAPictureThatTheHostHasNotReadYet) {
    PaintedStage stage;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> picture = stage.pixels;
    std::ranges::fill(stage.pixels, 0);
    QelErrorCode error;
    stage.engine->DoBeginRender(&error);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.engine->ReleaseGPUResources();
    stage.engine->DoEndRender(&error, true);
    EXPECT_EQ(error, QEL_ERROR_NONE);
    EXPECT_EQ(stage.pixels, picture);
}

TEST(GLFaults, LeaveAPictureSharpThatIsTooLargeToBlur) {
    PaintedStage stage;
    stage.RenderState().focalBlur = 0.5f;
    const QelGLOffscreenContext context;
    ASSERT_TRUE(QelGLLoadFunctions());
    QelGLCamera camera;
    camera.SetViewParameters(stage.target);
    camera.SetFromRenderState(QelCameraSetup(*stage.scene, stage.RenderState()));
    QelSceneInput scene;
    scene.state = &stage.RenderState();
    QelGLView view;
    view.camera = &camera;
    QelGLTarget target;
    target.width = 1 << 20;
    target.height = 64;
    QelGLCacher caches;
    QelGLDepthOfField lens;
    int drawn = 0;
    lens.Draw({scene, view, target, caches}, [&](const QelGLView& seen, const QelGLTarget& into) {
        drawn += seen.camera == &camera && into.width == target.width;
    });
    EXPECT_EQ(drawn, 1);
}

// The host's images don't fit the card, however small they get.
TEST(GLFaults, LeaveToTheRayTracerWhatHasNoRoom) {
    PaintedStage stage;
    stage.AddMap(*stage.displayList.materials.begin(), QelDiffuseMap, 256, 256, [](float, float) {
        return QelVector4{0, 1, 0, 1};
    });
    stage.RenderState().usableGPUMemoryForTextures_Kilobytes = 1;
    for (int frame = 0; frame < 2; ++frame) {
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_FALSE(stage.record->shadersCompiled);
        EXPECT_GT(stage.At(48, 32).green, 60);
        EXPECT_LT(stage.At(48, 32).red, 60);
    }
    stage.RenderState().usableGPUMemoryForTextures_Kilobytes = 1 << 20;
    stage.engine->ReleaseGPUResources();
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(stage.record->shadersCompiled);
}

TEST(GLFaults, LeaveToTheRayTracerWhatNeedsFramebuffersThatTheDriverLacks) {
    const TemporaryVariable missing("MESA_EXTENSION_OVERRIDE", "-GL_ARB_framebuffer_object");
    if (!RunsInOwnFolder()) return; // the driver reads it once in a program
    PaintedStage stage;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_FALSE(stage.record->glUsable);
    EXPECT_GT(stage.At(48, 32).green, 60);
}

// A program of the host's that doesn't compile.
TEST(GLFaults, LeaveToTheRayTracerWhatHasNoProgram) {
    PaintedStage stage;
    stage.PlaceLights();
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(stage.record->shadersCompiled);

    stage.RenderState().shaderProviderFunction = [](const char* name, void* text, uint32_t size) {
        const int16_t answer = ServeShaderFile(name, text, size);
        if (std::strcmp(name, "surface_shader_fragment.glsl") == 0) *static_cast<char*>(text) = '?';
        return answer;
    };
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_FALSE(stage.record->shadersCompiled);
    EXPECT_EQ(stage.RenderState().renderQuality, kRenderQualityLow); // no passes follow
    EXPECT_GT(stage.At(48, 32).green, 60);
}

TEST(GLFaults, ReportAViewWithoutHeight) {
    PaintedStage stage;
    stage.RenderState().orthographic = 1;
    stage.RenderState().orthographicScale = 0;
    EXPECT_EQ(stage.Render(), QEL_ERROR_MEMORY);
    EXPECT_TRUE(stage.IsEmpty());
    stage.RenderState().orthographicScale = 3;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
}

// The host may have freed the model of the frame before.
TEST(GLFaults, ShowNoModelWithoutAppData) {
    PaintedStage stage;
    ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
    ASSERT_TRUE(!stage.IsEmpty());
    stage.RenderState().appData = nullptr;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(stage.IsEmpty());
}

// An instance has no vertices of its own, and a host may count some that it hasn't delivered.
TEST(GLFaults, SkipAMeshWithoutVertices) {
    for (const uint64_t style : {k3DStyleFaceIDs, k3DStyleUnlitTexture, k3DStyleSmooth})
        for (const int projection : {QEL_PROJECT_SCREEN, QEL_PROJECT_UV}) {
            PaintedStage stage;
            (*stage.displayList.materials.begin())->transparency = 0.5f;
            stage.Settings().face_style = style;
            stage.Settings().projection = decltype(stage.Settings().projection)(projection);
            QelVector3* const vertices = std::exchange(stage.scene->meshList->vertex, nullptr);
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE) << style << " " << projection;
            stage.scene->meshList->vertex = vertices;
            stage.engine.reset();
        }
}

TEST(GLFaults, DrawDotsAndLinesOfWhatTheHostHasDelivered) {
    PaintedStage stage;
    QelRenderSettings& settings = stage.Settings();
    settings.render_faces = 0;
    settings.passFlag = 1; // hides what turns away
    settings.creaseAngle = 0;
    QelMesh& mesh = *stage.scene->meshList;
    const auto renderWith = [&](auto& field, auto value) {
        const auto delivered = std::exchange(field, value);
        for (const bool asDots : {false, true}) {
            settings.render_points = asDots;
            settings.render_edges = !asDots;
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        }
        field = delivered;
    };
    renderWith(mesh.vertex, nullptr);
    renderWith(mesh.normal, nullptr);
    renderWith(mesh.face[0].points, nullptr);
    renderWith(mesh.face[0].materialID, INT32_MAX); // a damaged number
}

TEST(GLFaults, PreviewTheGeometryWithoutAMaterial) {
    PaintedStage stage;
    stage.Settings().face_style = k3DStyleGeometryPreview;
    QelMaterial** const place = stage.displayList.materials.begin();
    QelMaterial* const material = std::exchange(*place, nullptr);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.At(48, 32).alpha, 255);
    *place = material;
}
