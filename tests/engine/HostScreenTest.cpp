// What a host may have bound when it wants the picture on its screen.
#include "gl/context/QelGLGuards.h"
#include "tests/base/LogCapture.h"
#include "tests/engine/HostWindow.h"

namespace {

// What a driver may refuse. The engine has to find another way then.
struct Refusals {
    // The functions below that stand in for the driver's read these at each call. They outlive a
    // test, so whoever sets one has to set it back, or the tests after it run with a crippled
    // driver.
    bool sharing = false, contextsWithoutFormat = false;
    // Null refuses nothing.
    EGLContext allBut = nullptr; // the one that can still be made current
    // Only a view, so the name must live as long as it is set here. The tests use literals.
    std::string_view function;
} gRefuses;

// A white ball behind the red one, drawn after it.
class DeepStage : public LentContextStage {
public:
    // The white ball is larger and comes later, so without a depth test it would cover the red
    // one.
    DeepStage() {
        AddMaterial({1, 1, 1});
        AddBall({0, 0, -3}, 1.5f, 1);
        Measure();
        DrawToScreen(true);
    }
};

// The lowest byte of a pixel is red, the next one green. Red in the middle has little green: 200
// and 0 pass. White has as much of both and fails, as 200 is not less than 100.
bool ShowsRedBeforeWhite(const std::vector<uint32_t>& screen) {
    const uint32_t middle = screen[kHeight / 2 * kWidth + kWidth / 2];
    return ShowsBall(screen) && (middle >> 8 & 0xFF) < (middle & 0xFF) / 2;
}

// Of the framebuffer that is bound, whatever its pixels are.
std::vector<uint32_t> ReadFramebuffer() {
    // Declared first and so destroyed last: the host's framebuffer is bound again after the copy
    // is gone.
    const QelGLFramebufferGuard back;
    const QelGLRenderbuffer plain(GL_RGBA8, kWidth, kHeight);
    const QelGLFramebuffer copy;
    // Has to be asked before the copy is bound, which changes the answer.
    GLint host = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &host);
    copy.bind();
    copy.attachRenderbuffer(plain);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GLuint(host));
    // The blit turns floats, sRGB and several samples into plain bytes. With several samples both
    // rectangles must have the same size, so the copy is as large as the window.
    glBlitFramebuffer(0, 0, kWidth, kHeight, 0, 0, kWidth, kHeight, GL_COLOR_BUFFER_BIT,
                      GL_NEAREST);
    // The host's framebuffer is still bound for reading. ReadScreen is meant to read the copy.
    copy.bind();
    return ReadScreen();
}

// Leaves the texture bound to its target, on which the test with the display list relies. Each
// target has its own rules for storage: faces of a cube must be square, a rectangle can have only
// one level, and arrays and volumes get three layers, so that layer 2 is the last. Nothing deletes
// the texture; it goes with the context.
GLuint MakeTexture(GLenum target, GLenum format = GL_RGBA8) {
    GLuint texture;
    glGenTextures(1, &texture);
    glBindTexture(target, texture);
    if (target == GL_TEXTURE_2D_MULTISAMPLE)
        glTexImage2DMultisample(target, 4, format, kWidth, kHeight, GL_TRUE);
    else if (target == GL_TEXTURE_CUBE_MAP)
        glTexStorage2D(target, 1, format, kWidth, kWidth);
    else if (target == GL_TEXTURE_3D || target == GL_TEXTURE_2D_ARRAY)
        glTexStorage3D(target, 1, format, kWidth, kHeight, 3);
    else
        glTexStorage2D(target, target == GL_TEXTURE_2D ? 2 : 1, format, kWidth, kHeight);
    return texture;
}

// With 0 samples this is an ordinary renderbuffer. Like the two functions below, it attaches to
// the framebuffer that is bound, which must not be the window's own.
void AttachRenderbuffer(int samples, GLenum format, GLenum attachment = GL_COLOR_ATTACHMENT0) {
    GLuint buffer;
    glGenRenderbuffers(1, &buffer);
    glBindRenderbuffer(GL_RENDERBUFFER, buffer);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, kWidth, kHeight);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, buffer);
}

void Attach(GLenum target, GLenum format = GL_RGBA8) {
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, target,
                           MakeTexture(target, format), 0);
}

void AttachLayer(GLenum target, int layer) {
    glFramebufferTextureLayer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, MakeTexture(target), 0, layer);
}

void BindNewFramebuffer() { // dies with the window
    GLuint framebuffer;
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
}

// The functions are plain pointers, so the lambdas in the tables can't capture anything. They work
// on whatever framebuffer is bound, so BindNewFramebuffer has to come first.
struct Framebuffer {
    const char* name;
    void (*attach)();
};

} // namespace

// The engine calls this one. Windows of the tests get what they ask for.
EGLContext eglCreateContext(EGLDisplay display, EGLConfig format, EGLContext shared,
                            const EGLint* wanted) {
    // This definition takes the place of the library's, and RTLD_NEXT finds the one it hides. A
    // plain call by name would end up here again.
    static const auto create =
        reinterpret_cast<decltype(&eglCreateContext)>(dlsym(RTLD_NEXT, "eglCreateContext"));
    const bool isRefused = (gRefuses.sharing && shared) ||
                           (gRefuses.contextsWithoutFormat && format == EGL_NO_CONFIG_KHR);
    const EGLConfig unknown = &gRefuses; // so that the driver itself sets the error
    return isRefused ? create(display, unknown, EGL_NO_CONTEXT, nullptr)
                     : create(display, format, shared, wanted);
}

EGLBoolean eglMakeCurrent(EGLDisplay display, EGLSurface draw, EGLSurface read,
                          EGLContext context) {
    static const auto make =
        reinterpret_cast<decltype(&eglMakeCurrent)>(dlsym(RTLD_NEXT, "eglMakeCurrent"));
    // Letting go of a context, with a null one, is never refused. When a call is refused, the
    // driver hears nothing of it, and the context that was current stays so.
    const bool isRefused = gRefuses.allBut && context && context != gRefuses.allBut;
    return !isRefused && make(display, draw, read, context);
}

extern "C" void (*glXGetProcAddressARB(const GLubyte* name))() {
    static const auto get =
        reinterpret_cast<decltype(&glXGetProcAddressARB)>(dlsym(RTLD_NEXT, "glXGetProcAddressARB"));
    // Answers as a driver does that lacks the function: with a null pointer.
    return gRefuses.function == reinterpret_cast<const char*>(name) ? nullptr : get(name);
}

TEST(HostScreen, ShowsNearThingsBeforeFarOnesInEveryFramebuffer) {
    const Framebuffer framebuffers[] = {
        {"texture", [] { Attach(GL_TEXTURE_2D); }},
        {"rectangle", [] { Attach(GL_TEXTURE_RECTANGLE); }},
        {"first layer", [] { AttachLayer(GL_TEXTURE_2D_ARRAY, 0); }},
        {"last layer", [] { AttachLayer(GL_TEXTURE_2D_ARRAY, 2); }},
        {"first slice", [] { AttachLayer(GL_TEXTURE_3D, 0); }},
        {"all layers",
         [] {
             // Attaches the array as a whole, not one layer of it, which makes the framebuffer a
             // layered one.
             glFramebufferTexture(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0,
                                  MakeTexture(GL_TEXTURE_2D_ARRAY), 0);
         }},
        {"face of a cube",
         [] {
             glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0,
                                    GL_TEXTURE_CUBE_MAP_NEGATIVE_Y,
                                    MakeTexture(GL_TEXTURE_CUBE_MAP), 0);
         }},
        {"several samples", [] { Attach(GL_TEXTURE_2D_MULTISAMPLE); }},
        {"several samples without a texture", [] { AttachRenderbuffer(4, GL_RGBA8); }},
        {"several samples and depths",
         [] {
             AttachRenderbuffer(4, GL_RGBA8);
             // Must have as many samples as the colours, or the framebuffer is incomplete.
             AttachRenderbuffer(4, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
         }},
        {"sRGB", [] { Attach(GL_TEXTURE_2D, GL_SRGB8_ALPHA8); }},
        {"floats", [] { AttachRenderbuffer(0, GL_RGBA16F); }},
    };
    DeepStage stage;
    const HostWindow window;
    for (const Framebuffer& framebuffer : framebuffers) {
        SCOPED_TRACE(framebuffer.name);
        BindNewFramebuffer();
        framebuffer.attach();
        ASSERT_TRUE(QelGLIsFramebufferComplete());
        // The second frame runs with what the engine has kept from the first. Only colours are
        // cleared in between, so depths left in the host's buffer must not hide the balls either.
        for (int frame = 0; frame < 2; ++frame) {
            glClear(GL_COLOR_BUFFER_BIT);
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            EXPECT_TRUE(ShowsRedBeforeWhite(ReadFramebuffer()));
        }
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }
    // The stage was declared before the window and would outlive it. The engine has to go while
    // the host's context is still there, and so it does at the end of the tests below.
    stage.engine.reset();
}

TEST(HostScreen, ShowsNearThingsBeforeFarOnesWithoutADepthBufferOfTheHosts) {
    for (const bool isLate : {false, true}) { // the size that the host tells is that of before
        SCOPED_TRACE(isLate);
        DeepStage stage;
        const HostWindow window(nullptr, HostWindow::Kind::kUsual, true, 0);
        // Starts as 1, so that a query that writes nothing can't pass for a window without depths.
        GLint depthBits = 1;
        glGetIntegerv(GL_DEPTH_BITS, &depthBits);
        ASSERT_EQ(depthBits, 0);
        // 9 by 9 is far from the true size. The engine has to ask the window itself, or the ball
        // would be cut off.
        if (isLate)
            stage.RenderState().screenBufferWidth = stage.RenderState().screenBufferHeight = 9;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(ShowsRedBeforeWhite(ReadScreen()));
        stage.engine.reset();
    }
}

TEST(HostScreen, RefusesWhatCannotShowColours) {
    const Framebuffer framebuffers[] = {
        {"integers", [] { Attach(GL_TEXTURE_2D, GL_RGBA8UI); }},
        {"nothing", [] {}},
        {"a texture that is gone",
         [] {
             // Deleting a texture detaches it only from the framebuffer that is bound. With
             // framebuffer 0 bound in between, the host's keeps pointing to a texture that has no
             // name any more.
             const GLuint texture = MakeTexture(GL_TEXTURE_2D);
             GLint framebuffer = 0;
             glGetIntegerv(GL_FRAMEBUFFER_BINDING, &framebuffer);
             glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture,
                                    0);
             glBindFramebuffer(GL_FRAMEBUFFER, 0); // or it would be detached
             glDeleteTextures(1, &texture);
             glBindFramebuffer(GL_FRAMEBUFFER, GLuint(framebuffer));
         }},
    };
    DeepStage stage;
    const HostWindow window;
    for (const Framebuffer& framebuffer : framebuffers) {
        SCOPED_TRACE(framebuffer.name);
        BindNewFramebuffer();
        framebuffer.attach();
        // After the refusal the host must find its own context current, and the same engine must
        // still be able to draw into the window.
        EXPECT_NE(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(window.IsCurrent());
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(ShowsBall(ReadScreen()));
    }
    stage.engine.reset();
}

TEST(HostScreen, DrawsOnlyIntoWindowsWhenNothingCanBeShared) {
    DeepStage stage;
    const HostWindow window;
    gRefuses.sharing = true;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE); // the engine starts, and its log anew
    // Each round goes from the window to a framebuffer and back, so a refusal must not spoil the
    // next picture.
    for (int frame = 0; frame < 3; ++frame) {
        // Covers both pictures of the round: neither may load textures again, and the second has
        // to say why it failed.
        const LogCapture log;
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glClear(GL_COLOR_BUFFER_BIT);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(ShowsBall(ReadScreen()));

        BindNewFramebuffer();
        Attach(GL_TEXTURE_2D);
        EXPECT_NE(stage.Render(), QEL_ERROR_NONE);
        EXPECT_NE(log.Text().find("framebuffer can't be shared"), std::string::npos);
        EXPECT_EQ(log.Text().find("TEXTURE LOAD"), std::string::npos);
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }
    gRefuses.sharing = false;
    stage.engine.reset();
}

TEST(HostScreen, NeedsNoContextsWithoutAFormat) {
    // Set before the engine first renders, as that is when it makes its contexts. The window is
    // made under the same refusal, so it must ask for a format.
    gRefuses.contextsWithoutFormat = true;
    DeepStage stage;
    const HostWindow window;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(ShowsBall(ReadScreen()));
    BindNewFramebuffer();
    Attach(GL_TEXTURE_2D);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(ShowsBall(ReadScreen()));
    stage.engine.reset();
    gRefuses.contextsWithoutFormat = false;
}

// The host's list would bind its texture of today whenever it is called.
TEST(HostScreen, PutsNothingIntoADisplayListOfTheHosts) {
    DeepStage stage;
    const HostWindow window;
    BindNewFramebuffer();
    Attach(GL_TEXTURE_2D);
    // MakeTexture leaves this one bound, so it is what the engine would put back after its work.
    // If that call got into the list, the list would bind it again later.
    const GLuint other = MakeTexture(GL_TEXTURE_2D), list = glGenLists(1);
    // GL_COMPILE records calls without running them. An engine that drew in the host's context now
    // would fill the list instead of the picture.
    glNewList(list, GL_COMPILE);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    glEndList();
    // A third texture is bound before the list is called. If it is still bound afterwards, the
    // list held no binding.
    const GLuint bound = MakeTexture(GL_TEXTURE_2D);
    glCallList(list);
    GLint now = 0;
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &now);
    EXPECT_EQ(GLuint(now), bound) << "not " << other;
    stage.engine.reset();
}

// A new context may have the handle of one that went with its display, also another engine's.
TEST(HostScreen, KeepsTwoEnginesApartWhenTheDisplayCloses) {
    DeepStage first, second;
    // On the heap, so that the window can be replaced while both engines live on.
    auto window = std::make_unique<HostWindow>();
    for (int round = 0; round < 3; ++round) {
        // The first comes twice, so that it also has to find its things again after the other
        // engine has drawn.
        for (DeepStage* stage : {&first, &second, &first}) {
            glClear(GL_COLOR_BUFFER_BIT);
            EXPECT_EQ(stage->Render(), QEL_ERROR_NONE);
            EXPECT_TRUE(ShowsRedBeforeWhite(ReadScreen()));
        }
        // Takes away all contexts of the display, also those that the engines still remember. The
        // new window may get the same handles, and an engine that knows its context by the handle
        // alone would use objects that are gone.
        window->CloseDisplay();
        window = std::make_unique<HostWindow>();
        // After the swap the first stage drops the engine that it got and starts a new one, while
        // the second goes on with the older engine and its memories of the closed display.
        std::swap(first.engine, second.engine); // each of them is the first to come back
        first.engine.reset();
    }
    second.engine.reset();
}

TEST(HostScreen, LeavesNothingInTheHostsContext) {
    constexpr GLuint kMany = 5000;
    DeepStage stage;
    const HostWindow window;
    // A texture with odd sides, so that the engine has more to load and to clean up than the
    // meshes.
    stage.AddMap(*stage.displayList.materials.begin(), QelDiffuseMap, 15, 13, [](float u, float) {
        return QelVector4{1, u, 0, 1};
    });
    for (const bool toScreen : {false, true}) {
        stage.DrawToScreen(toScreen);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    }
    // The engine goes first, while the window's context stays current. What it forgot to delete
    // there would then still have a name.
    stage.engine.reset();
    // Names of GL objects are small numbers in practice, so trying them one by one finds what was
    // left. A name that nobody uses answers with false.
    for (GLuint name = 1; name < kMany; ++name) {
        EXPECT_FALSE(glIsTexture(name)) << name;
        EXPECT_FALSE(glIsBuffer(name)) << name;
        EXPECT_FALSE(glIsRenderbuffer(name)) << name;
        EXPECT_FALSE(glIsProgram(name) || glIsShader(name)) << name;
        EXPECT_FALSE(glIsList(name)) << name;
    }
}

TEST(HostScreen, TakesAViewOfAnySize) {
    // The sides are given as top, left, bottom, right. The second view has no area: rendering must
    // succeed and leave the window without a ball.
    const struct {
        QelRect view;
        bool shows;
    } cases[] = {{{0, 0, kHeight, kWidth}, true}, {{5, 5, 5, 5}, false}}; // folded up
    const HostWindow window;
    for (const bool isStereo : {false, true})
        for (const auto& [view, shows] : cases) {
            SCOPED_TRACE(testing::Message() << view.right << ", stereo: " << isStereo);
            DeepStage stage;
            stage.RenderState().viewRect = view;
            stage.Settings().stereoEnabled = isStereo;
            stage.Settings().stereoType = k3DStereoRedBlue;
            stage.Settings().eyeSeparation = 1;
            glClear(GL_COLOR_BUFFER_BIT);
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            EXPECT_EQ(ShowsBall(ReadScreen()), shows);
            stage.engine.reset();
        }
}

// Of many colours and samples, but without depths, so that the engine draws into a copy.
TEST(HostScreen, LeavesBrightThingsBesideThePictureAsTheyAre) {
    // 4 would not survive clamping to 1, and 0.1234 lies between two steps of a byte (31.47 of
    // 255). So a copy with fewer bits than the host's buffer would be noticed.
    constexpr float kBright[] = {4, 0.5f, 0.1234f, 1};
    DeepStage stage;
    const HostWindow window;
    // Leaves a margin of 20 columns on the left, which belongs to the host.
    stage.RenderState().viewRect = {10, 20, kHeight, kWidth};
    BindNewFramebuffer();
    AttachRenderbuffer(4, GL_RGBA32F);
    GLint host = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &host);
    glClearBufferfv(GL_COLOR, 0, kBright);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    // Pixels can't be read from a buffer with several samples, so they are first resolved into one
    // without. All four samples are equal, so their mean is exactly the same number.
    BindNewFramebuffer();
    AttachRenderbuffer(0, GL_RGBA32F);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GLuint(host));
    glBlitFramebuffer(0, 0, kWidth, kHeight, 0, 0, kWidth, kHeight, GL_COLOR_BUFFER_BIT,
                      GL_NEAREST);
    float pixel[4];
    GLint copy = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &copy);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GLuint(copy));
    // Column 1 lies in the margin, left of the view.
    glReadPixels(1, 1, 1, 1, GL_RGBA, GL_FLOAT, pixel);
    EXPECT_TRUE(std::ranges::equal(pixel, kBright)) << pixel[0];
    stage.engine.reset();
}

// Glass behind an unseen ball that catches shadows. Depths are copied for it.
TEST(HostScreen, ShowsGlassBehindUnseenThingsWithAllDepthBuffers) {
    LentContextStage stage;
    // The catcher stands in front of the glass and shows nothing but shadows. If it left its depth
    // in the buffer that the glass is tested against, the glass would vanish.
    QelMesh& catcher = *stage.AddBall({0, 0, 3}, 1.2f, 0).mesh;
    catcher.shadowCatcher = 1;
    catcher.castShadows = 0;
    stage.AddMaterial({0, 1, 0}).transparency = 0.4f;
    stage.AddBall({0, 0, 1.3f}, 0.4f, 1);
    stage.Measure();
    stage.DrawToScreen(true);
    const HostWindow window;
    // GL copies depths from one framebuffer to another only between equal formats, so each format
    // that a host may choose is a case of its own.
    for (const GLenum format : {GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT32,
                                GL_DEPTH_COMPONENT32F, GL_DEPTH24_STENCIL8, GL_DEPTH32F_STENCIL8}) {
        BindNewFramebuffer();
        Attach(GL_TEXTURE_2D);
        AttachRenderbuffer(0, format, GL_DEPTH_ATTACHMENT);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        // The red ball behind has little green, so this much of it must come from the glass.
        const uint32_t middle = ReadScreen()[kHeight / 2 * kWidth + kWidth / 2];
        EXPECT_GT(middle >> 8 & 0xFF, 80u) << std::hex << format;
    }
    stage.engine.reset();
}

// As after a failure of the graphics card.
TEST(HostScreen, BeginsAnewWhenTheDriverHasLostTheContext) {
    constexpr GLuint kMany = 50;
    for (const bool toScreen : {false, true}) {
        DeepStage stage;
        const HostWindow window;
        // The host takes the first 50 names and binds each, since a name becomes a framebuffer
        // only when it is first bound. The engine's own framebuffers, in other contexts, are
        // likely to have the same numbers.
        GLuint framebuffers[kMany];
        glGenFramebuffers(kMany, framebuffers);
        for (const GLuint framebuffer : framebuffers)
            glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        stage.DrawToScreen(toScreen);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        // Right now the host's context is current. All others are refused from here on, so the
        // engine can't get back into its own.
        gRefuses.allBut = eglGetCurrentContext();
        EXPECT_NE(stage.Render(), QEL_ERROR_NONE);
        gRefuses.allBut = nullptr;
        EXPECT_TRUE(window.IsCurrent());
        // If the engine cleaned up while the host's context was current, it would delete the
        // host's framebuffers of the same names.
        for (const GLuint framebuffer : framebuffers)
            EXPECT_TRUE(glIsFramebuffer(framebuffer)) << "it had the name of one of the engine's";
        glClear(GL_COLOR_BUFFER_BIT);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(toScreen ? ShowsBall(ReadScreen()) : stage.ShowsBall());
        stage.engine.reset();
    }
}

TEST(HostScreen, MayHaveAnOldDriver) {
    // Without programs nothing can be drawn with GL, while fences can be done without. The record
    // must tell which of the two it is.
    const struct {
        const char* lacks;
        bool isUsable;
    } drivers[] = {{"glCreateProgram", false}, {"glFenceSync", true}};
    for (const auto& [lacks, isUsable] : drivers) {
        SCOPED_TRACE(lacks);
        LentContextStage stage;
        const HostWindow window;
        // Set before the engine starts, because it looks up its functions then.
        gRefuses.function = lacks;
        stage.Picture();
        EXPECT_TRUE(stage.ShowsBall()); // it may be ray traced
        EXPECT_EQ(stage.record->glUsable, isUsable);
        stage.DrawToScreen(true);
        glClear(GL_COLOR_BUFFER_BIT);
        // Ray tracing can fill the stage's own picture, but the host's window needs GL, so there
        // the call must fail and leave the window empty.
        EXPECT_EQ(stage.Render() == QEL_ERROR_NONE, isUsable);
        EXPECT_EQ(ShowsBall(ReadScreen()), isUsable);
        stage.engine.reset();
        gRefuses.function = {};
    }
    // Fills the table of functions again now that nothing is refused, so that later tests don't
    // meet the gaps.
    QelGLLoadFunctions();
}
