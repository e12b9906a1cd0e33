// Says what the graphics card can do. With a model it draws two frames, as the engine does, and
// tells what each sent to the card: the second has nothing to send.
#include <GL/glew.h>

#include <chrono>
#include <cstdio>
#include <stdexcept>
#include <vector>

#include "gl/QelGLResources.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/draw/QelGLDrawTotals.h"
#include "host/Arguments.h"
#include "host/editor/ShaderFiles.h"
#include "host/images/PngFile.h"
#include "host/models/ModelLayer.h"
#include "scene/frame/QelBoundRecord.h"

namespace {

// The record's buffer, the viewport and the picture that is read back all take their size from
// here, so they can't drift apart.
constexpr int kWidth = 960, kHeight = 720;

// Needs a current OpenGL context, since glGetString answers nothing without one. That is why main
// calls it only after Activate has succeeded.
void Describe(const QelGLSupports& card) {
    const struct {
        const char* name;
        bool isThere;
    } abilities[] = {
        {"OpenGL 2.1", card.fOpenGL21},
        {"framebuffer objects", card.fFramebufferObjects},
        {"vertex buffers", card.fVertexBufferObjects},
        {"programs in GLSL", card.fGLSL},
        {"textures of any size", card.fNonPowerOfTwoTextures},
        {"textures of floats", card.fFloatTextures},
        {"texture rectangles", card.fTextureRectangles},
        {"point sprites", card.fPointSprites},
    };
    std::printf("%s, %s\n", glGetString(GL_RENDERER), glGetString(GL_VERSION));
    for (const auto& [name, isThere] : abilities)
        std::printf("  %-22s %s\n", name, isThere ? "yes" : "no");
    std::printf("  textures up to %d x %d, lines up to %g pixels wide\n", card.fMaxTextureWidth,
                card.fMaxTextureHeight, card.fAliasedLineWidthRange[1]);
}

// Stands between the engine and the layer's textures.
struct TextureCounter {
    // Whatever function the state holds now becomes the one that Count forwards to, so the layer
    // must have filled in the record before. Make only one counter for a state: a second would
    // store Count itself as the real function, which would then call itself without end.
    explicit TextureCounter(QelRenderState* state) {
        real = state->getTextureFunction;
        state->getTextureFunction = Count;
    }
    // Static because the state holds a plain function pointer, hence the static members too. It
    // counts a request before forwarding it, so requests that fail are counted as well.
    static int16_t Count(const QelTextureKey* key, QelDrawBuffer* buffer, void* appData) {
        ++fetched;
        return real(key, buffer, appData);
    }
    static inline QelGetTextureFunction real = nullptr;
    static inline int fetched = 0;
};

// Binds and reads the record anew for each frame, so nothing is carried over from the last one
// except what `gl` keeps. That is what makes the second frame a fair test of its caches.
void DrawFrame(RenderRecord* record, QelGLResources* gl) {
    const QelBoundRecord bound = QelReadSceneForFrame(QelBindRecord(record));
    const QelSceneInput scene = {.scene = bound.scene,
                                 .displayList = bound.displayList,
                                 .state = bound.state,
                                 .print = &record->printSettings,
                                 .ambientColor = bound.ambientColor,
                                 .groundPlane = bound.groundPlane};
    gl->Update(scene, record->drawBuffer);

    QelGLCamera camera;
    camera.SetViewParameters(record->drawBuffer);
    camera.SetFromRenderState(QelCameraSetup(*bound.scene, *bound.state));
    QelGLView view;
    view.camera = &camera;
    QelGLTarget target;
    target.width = kWidth;
    target.height = kHeight;
    target.supports = &gl->Context().ContextSupports();
    glViewport(0, 0, kWidth, kHeight);
    glClearColor(1, 1, 1, 1);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    QelSideLook passes;
    // Gives the faces their default settings; the other members of `passes` stay as constructed.
    passes.faces.emplace();
    gl->Renderer().DrawSide({scene, view, target, gl->Caches()}, passes);
    // Waits until the card is done. Without it the time taken in DrawTwice would cover little more
    // than the queueing of commands.
    glFinish();
}

void DrawTwice(const char* model, const char* picture, RenderRecord* record, QelGLResources* gl) {
    const TextureCounter counter(&record->renderState);
    for (const char* name : {"first", "second"}) {
        // Both counts are global and only grow while drawing, so they start from zero for each
        // frame. Otherwise the second line would include the first frame's work.
        TextureCounter::fetched = 0;
        gQelGLDrawTotals.geometryBytes = 0;
        const auto start = std::chrono::steady_clock::now();
        DrawFrame(record, gl);
        const std::chrono::duration<double, std::milli> time =
            std::chrono::steady_clock::now() - start;
        std::printf("%s, %s frame: %d images, %.1f KB of geometry, %.1f ms\n", model, name,
                    TextureCounter::fetched, double(gQelGLDrawTotals.geometryBytes) / 1024,
                    time.count());
    }
    std::vector<uint8_t> pixels(size_t{4} * kWidth * kHeight);
    // Reads what the second frame left. A row has 4 * 960 = 3840 bytes, a multiple of OpenGL's
    // default pack alignment of 4, so the rows follow each other without padding.
    glReadPixels(0, 0, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    WritePng(picture, kWidth, kHeight, 4, pixels.data(), size_t{4} * kWidth);
}

} // namespace

int main(int count, char** arguments) try {
    // The count includes the program's own name: 1 means no arguments, 3 a model and a picture.
    // One without the other is refused.
    if (count != 1 && count != 3) {
        std::fputs("quillmere-gpu [MODEL.obj PICTURE.png]\n", stderr);
        return 2;
    }
    const auto record = std::make_unique<RenderRecord>();
    QelDrawBuffer& buffer = record->drawBuffer;
    // The buffer only points at this memory. It is declared before `gl`, as is the layer, so both
    // are destroyed after it.
    std::vector<uint8_t> pixels(size_t{4} * kWidth * kHeight);
    buffer.pixels = pixels.data();
    buffer.rowBytes = 4 * kWidth;
    // Sizes have the height first, and rectangles go top, left, bottom, right.
    buffer.sceneSize = {kHeight, kWidth};
    buffer.tileRect = buffer.allTileRect = {0, 0, kHeight, kWidth};
    record->renderState.shaderProviderFunction = ServeShaderFile;
    std::unique_ptr<ModelLayer> layer;
    if (count == 3) {
        layer = std::make_unique<ModelLayer>(arguments[1]);
        layer->FillRecord(record.get(), true);
    }

    QelGLResources gl;
    gl.Bind(*record);
    // Activate isn't tried when Start has failed. The layer has filled in the record by now, so
    // Bind and Start see the finished one.
    if (!gl.Start(*record) || !gl.Activate()) throw std::runtime_error("OpenGL can't be used.");
    Describe(gl.Context().ContextSupports());
    if (layer) DrawTwice(arguments[1], arguments[2], record.get(), &gl);
    gl.Restore();
    return 0;
} catch (...) {
    return ReportError();
}
