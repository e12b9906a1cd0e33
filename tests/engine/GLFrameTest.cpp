// Frames that OpenGL draws, from the host's record to the pixels in its buffer.
#include <GL/glew.h>

#include <cmath>
#include <utility>

#include "base/QelPaths.h"
#include "gl/context/QelGLOffscreenContext.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelSceneMemory.h"
#include "tests/base/LogCapture.h"
#include "tests/base/OwnFolder.h"
#include "tests/engine/EngineStage.h"

namespace {

class GLStage : public EngineStage {
public:
    explicit GLStage(int width = 96, int height = 64) : EngineStage(width, height) { DrawWithGL(); }

    QelErrorCode Render() {
        const QelErrorCode error = EngineStage::Render();
        EXPECT_TRUE(record->glUsable);
        return error;
    }
    Pixel Middle() const { return At(target.sceneSize.width / 2, target.sceneSize.height / 2); }
};

testing::AssertionResult Shows(const HostStage::Pixel& pixel, const HostStage::Pixel& wanted,
                               int tolerance = 2) {
    if (IsNear(pixel, wanted, tolerance)) return testing::AssertionSuccess();
    return testing::AssertionFailure()
           << pixel.red << " " << pixel.green << " " << pixel.blue << " " << pixel.alpha;
}

TEST(GLFrame, LooksLikeTheRayTracedPicture) {
    GLStage drawn;
    EXPECT_EQ(drawn.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(drawn.record->glUsable);
    drawn.Save("drawn.png");

    GLStage traced;
    traced.RenderState().useRaytracer = 1;
    traced.Settings().face_style = k3DStyleRayTraced;
    traced.Settings().render_shadows = 0;
    traced.EngineStage::Render();
    traced.Save("traced.png");
    for (const auto& [x, y] : {std::pair{1, 1}, {48, 32}, {40, 24}, {56, 24}, {48, 44}})
        EXPECT_TRUE(Shows(drawn.At(x, y), traced.At(x, y), 8)) << x << ", " << y;
}

// The texts of a host that knows nothing of flat shading, as old ones don't.
int16_t ServeOldShaderFile(const char* name, void* buffer, uint32_t size) {
    const int16_t answer = ServeShaderFile(name, buffer, size);
    if (answer != 0 || size == sizeof(QelDrawBuffer)) return answer;
    std::string text = static_cast<const char*>(buffer);
    const std::string switches = "uniform vec2 qel_force_flat_shading;";
    if (const size_t place = text.find(switches); place != std::string::npos)
        text.replace(place, switches.size(), "#define qel_force_flat_shading vec2(0.0, 0.0)\n");
    if (text.size() >= size) return -1;
    strcpy(static_cast<char*>(buffer), text.c_str());
    return 0;
}

TEST(GLFrame, ShadesFlatWithProgramsThatCannot) {
    GLStage known, old;
    old.RenderState().shaderProviderFunction = ServeOldShaderFile;
    for (GLStage* stage : {&known, &old}) {
        stage->Settings().face_style = k3DStyleFlat;
        EXPECT_EQ(stage->Render(), QEL_ERROR_NONE);
    }
    known.Save("flat.png");
    old.Save("flat, old.png");
    int different = 0;
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 96; ++x)
            different += !Shows(old.At(x, y), known.At(x, y), 6);
    EXPECT_LT(different, 30); // where faces meet

    old.Settings().face_style = k3DStyleSmooth;
    EXPECT_EQ(old.Render(), QEL_ERROR_NONE);
    int smooth = 0;
    for (int x = 30; x < 66; ++x)
        smooth += !Shows(old.At(x, 32), known.At(x, 32), 2);
    EXPECT_GT(smooth, 10);
}

TEST(GLFrame, PreviewsOneMeshInLightOfItsOwn) {
    GLStage stage;
    const auto white = [](float, float) { return QelVector4{1, 1, 1, 1}; };
    stage.AddSurroundings(8, 4, white);
    stage.PlaceLights();
    QelMaterial* mirror = *stage.displayList.materials.begin();
    mirror->reflection = 0.5f;
    stage.AddMap(mirror, QelSphereEnvironmentMap, 8, 4, white);
    for (int i = 0; i < 2; ++i) {
        QelMesh* ball = i ? stage.AddBall({1.6f, 0, 0}, 0.5f, 0).mesh : stage.scene->meshList;
        strcpy(ball->meshID, i ? "small" : "large");
    }
    stage.scene->lightList->specularOn = 0;
    stage.Settings().face_style = k3DStyleGeometryPreview;
    strcpy(stage.RenderState().geometryPreview, "small");
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("preview.png");
    EXPECT_EQ(stage.Middle().alpha, 0);
    EXPECT_GT(stage.At(80, 32).red, 60);
    EXPECT_LT(stage.At(80, 32).red, 220); // neither the sky nor the mirrored image is added

    // The host only switched the preview on.
    strcpy(stage.RenderState().geometryPreview, "x");
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_GT(stage.Middle().red, 60);
}

// Gentle waves around the ball.
TEST(GLFrame, HasBumpsAsHighAsTheRayTracedPicture) {
    GLStage drawn, traced;
    traced.RenderState().useRaytracer = 1;
    traced.Settings().face_style = k3DStyleRayTraced;
    for (GLStage* stage : {&drawn, &traced}) {
        QelMaterial* ball = *stage->displayList.materials.begin();
        stage->AddMap(ball, QelBumpMap, 64, 32, [](float u, float) {
            const float height = 0.5f + 0.5f * std::sin(u * 8 * float(M_PI));
            return QelVector4{height, height, height, 1};
        });
        ball->maps[QelBumpMap].strength = 0.5f;
        stage->RenderState().appData = stage->state->appData;
        stage->Settings().render_shadows = 0;
        EXPECT_EQ(stage->EngineStage::Render(), QEL_ERROR_NONE);
        stage->Save(stage == &drawn ? "bumps drawn.png" : "bumps traced.png");
    }
    for (const int x : {36, 40, 44, 48, 52, 56, 60})
        EXPECT_TRUE(Shows(drawn.At(x, 32), traced.At(x, 32), 12)) << x;
}

// Seen from above, each side is two large triangles, and those of the two sides lie across.
TEST(GLFrame, HasTheFacesOfAMeshWithoutNormalsFlat) {
    GLStage drawn, traced;
    traced.RenderState().useRaytracer = 1;
    traced.Settings().face_style = k3DStyleRayTraced;
    for (GLStage* stage : {&drawn, &traced}) {
        QelMesh& ball = *stage->scene->meshList;
        QelMemoryFree(ball.normal);
        ball.normal = nullptr;
        ball.normals = 0;
        stage->Settings().render_shadows = 0;
        EXPECT_EQ(stage->EngineStage::Render(), QEL_ERROR_NONE);
    }
    drawn.Save("no-normals-drawn.png");
    traced.Save("no-normals-traced.png");
    for (const auto& [x, y] : {std::pair{48, 32}, {38, 24}, {58, 24}, {48, 46}, {34, 36}})
        EXPECT_TRUE(Shows(drawn.At(x, y), traced.At(x, y), 12)) << x << ", " << y;
}

// Its bumps are those of the other one in a mirror.
TEST(GLFrame, HasBumpsOnAMirroredMesh) {
    GLStage plain, mirrored;
    for (GLStage* stage : {&plain, &mirrored}) {
        QelMaterial& material = **stage->displayList.materials.begin();
        stage->AddMap(&material, QelBumpMap, 64, 64, [](float u, float v) {
            const float height = 0.5f + 0.5f * std::sin(20 * u) * std::sin(20 * v);
            return QelVector4{height, height, height, 1};
        });
        const QelVector3 from = {stage == &plain ? 3.0f : -3.0f, 3, 4}, to = {0, 0, 0};
        QelLightSetPositionAndTarget(stage->scene->lightList, &from, &to);
    }
    for (QelDLNode* node : QelDLWalk(mirrored.displayList.rootNode))
        if (QelDLMeshOf(*node)) node->matrix = QelSSEMatrix::Scaling(-1, 1, 1);
    for (GLStage* stage : {&plain, &mirrored}) {
        stage->PlaceLights();
        EXPECT_EQ(stage->Render(), QEL_ERROR_NONE);
    }
    mirrored.Save("mirrored-bumps.png");
    int different = 0;
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 96; ++x)
            different += !Shows(mirrored.At(95 - x, y), plain.At(x, y), 4);
    EXPECT_LT(different, 20);
}

TEST(GLFrame, ShowsTheUpperSideOfAPaneBeforeTheLower) {
    GLStage stage;
    stage.RemoveMesh(stage.displayList.rootNode->firstChild->nextSibling);
    for (const bool upper : {false, true}) {
        QelMaterial& side = stage.AddMaterial({0, 0, 0});
        side.emissive = upper ? QelVector3{1, 0, 0} : QelVector3{0, 1, 0};
        side.transparency = 0.5f;
        side.ambient = side.specular = {0, 0, 0};
        stage.AddSurface(
            [=](float u, float v) {
                const float x = upper ? u : 1 - u;
                return QelVector3{4 * x - 2, upper ? -0.98f : -1.0f, 2 - 4 * v};
            },
            1, 1, upper ? 2 : 1);
    }
    stage.RenderState().appData = stage.state->appData;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.Save("pane.png");
    for (const int x : {20, 35, 48, 61, 76})
        EXPECT_GT(stage.At(x, 48).red, stage.At(x, 48).green + 30) << x;
}

// What the middle of a red ball shows in each style.
TEST(GLFrame, KnowsEveryStyle) {
    const struct {
        const char* name;
        void (*choose)(GLStage&);
        HostStage::Pixel middle;
        int tolerance;
    } styles[] = {
        {"constant",
         [](GLStage& s) {
             s.Settings().face_style = k3DStyleConstant;
             s.Settings().faceColor = {0, 1, 0.2f};
         },
         {0, 255, 51, 255},
         1},
        {"normals",
         [](GLStage& s) { s.Settings().face_style = k3DStyleNormals; },
         {128, 128, 255, 255},
         6},
        {"paint mask",
         [](GLStage& s) { s.Settings().face_style = k3DStylePaintMask; },
         {255, 255, 255, 255},
         2},
        {"wireframe without the middle",
         [](GLStage& s) {
             s.Settings().render_faces = 0;
             s.Settings().render_edges = 1;
             s.Settings().edge_style = k3DStyleConstant;
             s.Settings().creaseAngle = 0;
             s.Settings().lineWidth = 1;
             s.Settings().edgeColor = {1, 1, 1};
             s.Settings().edgeFlag = 0;
             s.LookFrom({0, 0, 6}, {0, 0, 0});
         },
         {-1, 0, 0, 0},
         0},
        {"lines over a traced picture",
         [](GLStage& s) {
             s.Settings().face_style = k3DStyleRaytraceOverlay;
             s.Settings().render_edges = 1;
             s.Settings().creaseAngle = 40;
         },
         {0, 0, 0, 0},
         0},
        {"box",
         [](GLStage& s) {
             s.Settings().face_style = k3DStyleBoundingBox;
             s.Settings().faceColor = {1, 1, 1};
         },
         {-1, 0, 0, 0},
         0},
    };
    for (const auto& style : styles) {
        SCOPED_TRACE(style.name);
        GLStage stage;
        style.choose(stage);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        stage.Save(std::string("style ") + style.name + ".png");
        EXPECT_FALSE(stage.IsEmpty());
        if (style.middle.red >= 0) {
            EXPECT_TRUE(Shows(stage.Middle(), style.middle, style.tolerance));
        }
    }
}

// Whatever the read-back does to the alpha, a body is opaque and the air around it isn't there.
TEST(GLFrame, IsOpaqueWhereTheBodyIs) {
    const struct {
        const char* name;
        void (*prepare)(GLStage&);
    } frames[] = {
        {"blurred", [](GLStage& s) { s.RenderState().focalBlur = 0.1f; }},
        {"in a buffer for floats",
         [](GLStage& s) {
             s.pixels.resize(s.pixels.size() * 4);
             s.record->drawBuffer.pixels = s.pixels.data();
             s.record->drawBuffer.rowBytes *= 4;
             s.record->drawBuffer.bitsPerPixel = 32;
         }},
    };
    GLStage plain;
    plain.Render();
    for (const auto& frame : frames) {
        SCOPED_TRACE(frame.name);
        GLStage stage;
        frame.prepare(stage);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_EQ(stage.target.rowBytes, 96 * 4);
        stage.target.bitsPerPixel = 8;
        EXPECT_TRUE(Shows(stage.Middle(), plain.Middle()));
        EXPECT_EQ(stage.Middle().alpha, 255);
        EXPECT_EQ(stage.At(1, 1).alpha, 0);
    }
}

// Which OpenGL leaves to the ray tracer.
TEST(GLFrame, HasNoLightOnUnlitMaterialsInFloatsEither) {
    GLStage stage;
    std::vector<float> floats(96 * 64 * 4);
    stage.record->drawBuffer.pixels = reinterpret_cast<uint8_t*>(floats.data());
    stage.record->drawBuffer.rowBytes = 96 * 16;
    stage.record->drawBuffer.bitsPerPixel = 32;
    stage.Settings().face_style = k3DStyleUnlitTexture;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    const int red = stage.record->drawBuffer.channelPositions[0];
    for (const int column : {38, 48, 58})
        EXPECT_NEAR(floats[size_t(4 * (96 * 32 + column) + red)], 0.8f, 0.01f) << column;
}

// The far sides of a ball look the other way and would be brown and dark.
TEST(GLFrame, ShowsTheNearSideOfSingleSidedMeshes) {
    GLStage twoSided;
    twoSided.displayList.materials.begin()[0]->twoSided = 1;
    twoSided.Render();
    for (const float side : {1.0f, -1.0f}) {
        GLStage stage;
        stage.displayList.materials.begin()[0]->twoSided = 0;
        for (QelDLNode* node : QelDLWalk(stage.displayList.rootNode))
            if (QelDLMeshOf(*node)) node->matrix.m[0] = side;
        stage.Render();
        for (const int x : {40, 48, 56})
            EXPECT_TRUE(Shows(stage.At(x, 28), twoSided.At(x, 28))) << x << ", side " << side;
    }
}

TEST(GLFrame, IsTheSameWholeAndInTiles) {
    GLStage whole, tiled;
    whole.Render();
    const std::vector<uint8_t> picture = whole.pixels;
    int different = 0;
    for (const QelRect tile : {QelRect{0, 0, 40, 96}, QelRect{40, 0, 64, 50}, {40, 50, 64, 96}}) {
        tiled.record->drawBuffer.tileRect = tile;
        ASSERT_EQ(tiled.Render(), QEL_ERROR_NONE);
        for (int y = tile.top; y < tile.bottom; y++)
            for (int i = 4 * tile.left; i < 4 * tile.right; i++) {
                const int row = y - tile.top, rowBytes = tiled.record->drawBuffer.rowBytes;
                different += std::abs(tiled.pixels[row * rowBytes + i - 4 * tile.left] -
                                      picture[y * 96 * 4 + i]) > 2;
            }
    }
    EXPECT_LE(different, 8) << "but for the edge of the ball";
}

TEST(GLFrame, IsDrawnByOlderOpenGLToo) {
    constexpr char kVersion[] = "MESA_GL_VERSION_OVERRIDE"; // read once in a program
    if (!std::getenv(kVersion)) {
        // Those of 2.1 lack it.
        const TemporaryVariable missing("MESA_EXTENSION_OVERRIDE", "-GL_ARB_uniform_buffer_object");
        for (const char* version : {"2.1", "3.1COMPAT"}) {
            SCOPED_TRACE(version);
            setenv(kVersion, version, 1);
            EXPECT_FALSE(RunsInOwnFolder());
        }
        unsetenv(kVersion);
        return;
    }
    GLStage stage;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_GT(stage.Middle().red, 2 * stage.Middle().green);
    EXPECT_EQ(stage.At(1, 1).alpha, 0);
}

TEST(GLFrame, NamesEachFace) {
    GLStage stage;
    stage.Settings().face_style = k3DStyleFaceIDs;
    stage.RenderState().focalBlur = 0.1f; // must not turn the background into face 0
    const QelDLNode& small = stage.AddBall({0, 0, 4}, 0.05f, 0); // right before the middle
    stage.Render();
    // Which mesh of the walk the face is in.
    const auto findMesh = [&](const HostStage::Pixel& pixel) {
        int face = pixel.red * 65536 + pixel.green * 256 + pixel.blue;
        for (const QelDLNode* node : QelDLWalk(stage.displayList.rootNode))
            if (const QelMesh* mesh = QelDLMeshOf(*node)) {
                if (face < mesh->faces) return mesh;
                face -= mesh->faces;
            }
        return static_cast<const QelMesh*>(nullptr);
    };
    EXPECT_EQ(findMesh(stage.Middle()), small.mesh);
    EXPECT_EQ(stage.Middle().alpha, 255);
    EXPECT_EQ(findMesh(stage.At(40, 32)), stage.scene->meshList);
    EXPECT_EQ(stage.At(1, 1).alpha, 0);
}

TEST(GLFrame, NamesTheFaceBehindABackThatIsNotSeen) {
    for (const auto& [twoSided, mirrored] : {std::pair{1, 1}, {0, 0}, {0, 1}}) {
        GLStage stage;
        stage.AddMaterial({0, 0, 1}).twoSided = uint8_t(twoSided);
        const auto wall = [](float u, float v) { return QelVector3{0.5f - u, v - 0.5f, 3}; };
        QelDLNode& turnedAway = stage.AddSurface(wall, 1, 1, 1);
        if (mirrored) turnedAway.matrix.m[0] = -1; // its back stays its back
        stage.Render();
        EXPECT_EQ(stage.Middle().red < 40, twoSided);
        stage.Settings().face_style = k3DStyleFaceIDs;
        stage.Render();
        const int face = stage.Middle().green * 256 + stage.Middle().blue;
        EXPECT_EQ(face < turnedAway.mesh->faces, twoSided) << "its numbers are the first";
        EXPECT_EQ(stage.Middle().alpha, 255);
    }
}

// The host asks for a pixel when a person points at it.
TEST(GLFrame, NamesTheSameFaceInAPictureOfOnePixel) {
    GLStage stage;
    stage.Settings().face_style = k3DStyleFaceIDs;
    stage.Render();
    const std::vector<uint8_t> whole = stage.pixels;
    for (const auto& [x, y] : {std::pair{48, 32}, {38, 30}, {52, 22}, {55, 44}, {1, 1}}) {
        stage.record->drawBuffer.tileRect = {y, x, y + 1, x + 1};
        ASSERT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(std::equal(&stage.pixels[0], &stage.pixels[4], &whole[4 * (y * 96 + x)]))
            << x << " " << y;
    }
}

TEST(GLFrame, ShowsScannedPointsInTheirColors) {
    GLStage stage;
    QelMesh* mesh = stage.scene->meshList;
    mesh->hidden = 1; // but for its vertices
    mesh->attributes = mesh->vertices;
    mesh->attribute = QelAllocateArray<QelVector3>(size_t(mesh->vertices));
    std::fill_n(mesh->attribute, mesh->vertices, QelVector3{0, 0, 1});
    stage.Settings().render_faces = 0;
    stage.Settings().render_points = 1;
    stage.Settings().point_style = k3DStyleSmooth;
    stage.Settings().pointSize = 8;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(Shows(stage.Middle(), {0, 0, 255, 255}));
}

// Hosts go on from there with the picture that follows the printer's room.
TEST(GLFrame, LeavesTheHostWithSmoothFacesAfterThePrintersRoom) {
    GLStage stage;
    stage.Settings().face_style = k3DStyleFlat;
    stage.record->overlayState.printVolumeView = 1;
    stage.RenderState().documentScale.scale = 1;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.Settings().face_style, k3DStyleSmooth);
}

TEST(GLFrame, LeavesTheHostItsFacesWhenAViewOfThePrintersRoomFails) {
    GLStage stage;
    stage.Settings().face_style = k3DStyleFlat;
    stage.record->overlayState.printVolumeView = stage.record->overlayState.printVolumeDepthOnly =
        1;
    stage.RenderState().documentScale.scale = 1;
    stage.RenderState().clipPlane.enabled = 1;
    QelRenderSettings& context = stage.RenderState().contextRenderSettings;
    context.render_faces = 1;
    context.face_style = k3DStyleRayTraced;
    stage.record->displayList = nullptr; // the ray tracer needs it
    EXPECT_EQ(stage.Render(), QEL_ERROR_MEMORY);
    EXPECT_EQ(stage.Settings().face_style, k3DStyleFlat);
}

TEST(GLFrame, DrawsOnlyTheListedFaces) {
    GLStage stage;
    stage.Settings().face_style = k3DStyleConstant;
    stage.Settings().faceColor = {1, 1, 1};
    const uint32_t faces[] = {5, 3};
    stage.RenderState().faceList = faces;
    stage.RenderState().faceListCount = 0;
    const auto countPixels = [&] {
        stage.Render();
        int count = 0;
        for (int y = 0; y < 64; y++)
            for (int x = 0; x < 96; x++)
                count += stage.At(x, y).alpha > 0;
        return count;
    };
    const int all = countPixels();
    stage.RenderState().faceListCount = 2;
    EXPECT_LT(countPixels(), all / 10);
}

TEST(GLFrame, TellsTheDepth) {
    GLStage stage;
    stage.Settings().face_style = k3DStyleDepth;
    stage.Render();
    EXPECT_GT(stage.Middle().red, stage.At(37, 32).red) << "near is bright";
    EXPECT_EQ(stage.Middle().alpha, 255);
    EXPECT_TRUE(Shows(stage.At(1, 1), {0, 0, 0, 0}, 0));
}

// Selectors 119 and 120 around 101: the pixels come with the last one.
TEST(GLFrame, IsReadBackWhenTheHostClosesTheRender) {
    GLStage stage;
    stage.Render();
    const std::vector<uint8_t> picture = stage.pixels;
    std::ranges::fill(stage.pixels, 0);
    QelErrorCode error;
    stage.engine->DoBeginRender(&error);
    EXPECT_EQ(error, QEL_ERROR_NONE);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(stage.IsEmpty());
    stage.engine->DoEndRender(&error, true);
    EXPECT_EQ(error, QEL_ERROR_NONE);
    EXPECT_EQ(stage.pixels, picture);
}

// The host has a context of its own, which it gets back from every call but those of a render.
TEST(GLFrame, OutlivesOtherCallsWithinARender) {
    const QelGLOffscreenContext host;
    GLStage stage;
    stage.Render();
    const std::vector<uint8_t> picture = stage.pixels;
    stage.RenderState().partialGPURelease = 1;
    for (const bool frameFollows : {false, true}) {
        std::ranges::fill(stage.pixels, 0);
        QelErrorCode error;
        stage.engine->DoBeginRender(&error);
        if (!frameFollows) stage.Render();
        stage.engine->ReleaseGPUResources();
        EXPECT_EQ(QelGLGetCurrentBinding(), host.Binding());
        if (frameFollows) stage.Render();
        stage.engine->DoEndRender(&error, true);
        EXPECT_EQ(error, QEL_ERROR_NONE);
        EXPECT_EQ(stage.pixels, picture);
        EXPECT_EQ(QelGLGetCurrentBinding(), host.Binding());
    }
}

TEST(GLFrame, IsNotShownInPlaceOfTheNextWhenThatIsRefused) {
    GLStage stage;
    stage.Render();
    QelErrorCode error;
    stage.engine->DoBeginRender(&error);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    stage.RenderState().currentCameraPosition.position.x = std::nanf("");
    EXPECT_EQ(stage.Render(), QEL_ERROR_RENDER_ABORTED);
    stage.engine->DoEndRender(&error, true);
    EXPECT_TRUE(stage.IsEmpty());
}

// The driver refuses the buffers that pictures are drawn into.
TEST(GLFrame, IsRefusedForGoodOnceOpenGLFailed) {
    const QelGLOffscreenContext host;
    GLStage stage;
    QelErrorCode started;
    stage.engine = std::make_unique<QelEngine>();
    stage.engine->SetRenderRecord(stage.record.get());
    ASSERT_TRUE(stage.engine->Init(&started));
    const auto driver = std::exchange(__glewRenderbufferStorageEXT,
                                      [](GLenum, GLenum, GLsizei, GLsizei) { glEnable(GL_NONE); });
    EXPECT_EQ(stage.Render(), QEL_ERROR_RENDER_ABORTED);
    __glewRenderbufferStorageEXT = driver;
    EXPECT_TRUE(stage.IsEmpty());
    EXPECT_EQ(QelGLGetCurrentBinding(), host.Binding());

    EXPECT_EQ(stage.Render(), QEL_ERROR_MEMORY);
    QelErrorCode error;
    stage.engine->DoBeginRender(&error);
    EXPECT_EQ(error, QEL_ERROR_MEMORY);
    EXPECT_TRUE(Shows(stage.At(0, 0), {255, 0, 0, 255}) || Shows(stage.At(0, 0), {0, 0, 255, 255}));
    stage.engine.reset();
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(stage.Middle().alpha, 255);
}

TEST(GLFrame, TellsTheLogWhatItIsAndWhatItCosts) {
    GLStage stage;
    stage.RenderState().renderQuality = kRenderQualityLow;
    stage.Render();
    const LogCapture log;
    stage.Render();
    const auto tells = [text = log.Text()](const char* line) {
        return text.find(line) != text.npos;
    };
    EXPECT_TRUE(tells("INTERACTIVE> DEFAULT SHADING> "));
    EXPECT_TRUE(tells("PUSHED TO GPU GEOMETRY: 0 bytes")) << "nothing has changed";
    EXPECT_TRUE(tells("ALL GPU (FASTEST)"));
    EXPECT_FALSE(tells("ALL GPU (FASTEST) : 0 triangles"));
}

TEST(GLFrame, IsSavedForDiagnosisWhenAMarkerFileAsks) {
    if (!RunsInOwnFolder()) return;
    const TemporaryHome home;
    const std::string marker = QelHostFolderFilePath(kMarkerDumpGL);
    static int saved;
    saved = 0;
    GLStage stage;
    stage.Settings().face_style = k3DStyleUnlitTexture;
    stage.RenderState().saveBufferFunction = [](const QelDrawBuffer*, const char16_t*, auto) {
        return int16_t(++saved);
    };
    stage.Render();
    EXPECT_EQ(saved, 0);
    std::ofstream(marker).put('\n');
    stage.Render();
    std::filesystem::remove(marker);
    EXPECT_EQ(saved, 1);

    std::string raw = home.Path() + "/Documents/0_Render_GL_" +
                      std::to_string(stage.target.sceneSize.width) + "_x_" +
                      std::to_string(stage.target.sceneSize.height);
    raw += "_rb" + std::to_string(stage.target.rowBytes) + "_Mode_" +
           std::to_string(k3DStyleUnlitTexture) + ".raw";
    EXPECT_EQ(ReadFile(raw), std::string(stage.pixels.begin(), stage.pixels.end()));
}

TEST(GLFrame, ComesBackAfterItsMemoryWasReleased) {
    GLStage stage;
    stage.Render();
    const std::vector<uint8_t> picture = stage.pixels;
    for (const uint64_t partial : {1, 0}) {
        stage.RenderState().partialGPURelease = partial;
        stage.engine->ReleaseGPUResources();
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_EQ(stage.pixels, picture);
        EXPECT_EQ(stage.RenderState().renderQuality, kRenderQualityHigh) << "was ray traced";
    }
}

} // namespace
