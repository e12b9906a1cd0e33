// The host has a window on an X server and draws there with GLX, as most do.
#include <GL/glew.h>

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "gl/context/QelGLSupports.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "platform/gl/QelXErrors.h"
#include "tests/base/LogCapture.h"
#include "tests/engine/KeepDriverLoaded.h"
#include "tests/engine/ScreenStage.h"

// Its macros break the headers of others.
#include <GL/glx.h>

namespace {

// A server of its own, which ends with the test.
class XServer {
public:
    XServer() {
        int ends[2];
        EXPECT_EQ(pipe2(ends, O_CLOEXEC), 0);
        fProcess = fork();
        if (!fProcess) {
            prctl(PR_SET_PDEATHSIG, SIGTERM); // also if the test crashes
            dup2(ends[1], STDOUT_FILENO);
            dup2(open("/dev/null", O_WRONLY), STDERR_FILENO);
            execlp("Xvfb", "Xvfb", "-displayfd", "1", "-screen", "0", "320x240x24", "-nolisten",
                   "tcp", "-noreset", nullptr);
            _exit(127);
        }
        close(ends[1]);
        FILE* const answer = fdopen(ends[0], "r");
        int number = 0;
        if (fscanf(answer, "%d", &number) == 1) fName = ":" + std::to_string(number);
        fclose(answer);
    }
    ~XServer() {
        kill(fProcess, SIGTERM);
        waitpid(fProcess, nullptr, 0);
    }
    XServer(const XServer&) = delete;
    XServer& operator=(const XServer&) = delete;

    const std::string& Name() const { return fName; } // empty if there is no Xvfb

private:
    pid_t fProcess;
    std::string fName;
};

struct WindowKind {
    std::vector<int> format = {GLX_DEPTH_SIZE, 24};
    std::vector<int> context = {};
    bool hasSurface = false;  // of GLX, around the window
    bool isOfOldKind = false; // its context is made for a visual
};

class HostWindow {
public:
    // Beside another one it has the same connection, and shares objects.
    explicit HostWindow(const XServer& server, WindowKind kind = {},
                        const HostWindow* other = nullptr)
        : fDisplay(other ? other->fDisplay : XOpenDisplay(server.Name().c_str())),
          fIsBeside(other) {
        kind.format.insert(kind.format.end(), {GLX_DOUBLEBUFFER, True, GLX_RED_SIZE, 8, None});
        kind.context.push_back(None);
        int count = 0;
        GLXFBConfig* const formats =
            glXChooseFBConfig(fDisplay, DefaultScreen(fDisplay), kind.format.data(), &count);
        XVisualInfo* const visual = glXGetVisualFromFBConfig(fDisplay, formats[0]);
        const Window root = DefaultRootWindow(fDisplay);
        XSetWindowAttributes settings = {};
        settings.colormap = XCreateColormap(fDisplay, root, visual->visual, AllocNone);
        fWindow =
            XCreateWindow(fDisplay, root, fIsBeside * kWidth, 0, kWidth, kHeight, 0, visual->depth,
                          InputOutput, visual->visual, CWColormap | CWBorderPixel, &settings);
        XMapWindow(fDisplay, fWindow);
        const auto create = reinterpret_cast<PFNGLXCREATECONTEXTATTRIBSARBPROC>(
            glXGetProcAddressARB(reinterpret_cast<const GLubyte*>("glXCreateContextAttribsARB")));
        const GLXContext shared = other ? other->fContext : nullptr;
        fContext = kind.isOfOldKind
                       ? glXCreateContext(fDisplay, visual, shared, True)
                       : create(fDisplay, formats[0], shared, True, kind.context.data());
        fSurface =
            kind.hasSurface ? glXCreateWindow(fDisplay, formats[0], fWindow, nullptr) : fWindow;
        XFree(visual);
        XFree(formats);
        MakeCurrent();
        QelGLLoadFunctions();
    }
    ~HostWindow() { CloseDisplay(); }
    HostWindow(const HostWindow&) = delete;
    HostWindow& operator=(const HostWindow&) = delete;

    void MakeCurrent() const { EXPECT_TRUE(glXMakeCurrent(fDisplay, fSurface, fContext)); }
    bool IsCurrent() const {
        return glXGetCurrentDisplay() == fDisplay && glXGetCurrentContext() == fContext &&
               glXGetCurrentDrawable() == fSurface && glXGetCurrentReadDrawable() == fSurface;
    }
    void Close() const {
        XDestroyWindow(fDisplay, fWindow);
        XSync(fDisplay, False);
    }
    void CloseContext() { glXDestroyContext(fDisplay, std::exchange(fContext, nullptr)); }
    void CloseDisplay() {
        if (!fDisplay) return;
        // Else Mesa confuses this connection with the next one that gets its address.
        if (IsCurrent()) glXMakeCurrent(fDisplay, None, nullptr);
        if (fContext) CloseContext();
        if (fSurface != fWindow) glXDestroyWindow(fDisplay, fSurface);
        KeepDriverLoaded();
        if (!fIsBeside) XCloseDisplay(std::exchange(fDisplay, nullptr));
    }
    void Clear() const {
        glClearColor(0, 0, 1, 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    }
    // What a person sees there.
    bool ShowsBall() const {
        glXSwapBuffers(fDisplay, fSurface);
        glFinish();
        XImage* const image =
            XGetImage(fDisplay, fWindow, 0, 0, kWidth, kHeight, AllPlanes, ZPixmap);
        const auto red = [image](int x, int y) { return XGetPixel(image, x, y) >> 16 & 0xFF; };
        const bool isThere = red(kWidth / 2, kHeight / 2) > 60 && red(2, 2) < 30;
        XDestroyImage(image);
        return isThere;
    }

private:
    Display* fDisplay;
    const bool fIsBeside;
    Window fWindow;
    GLXDrawable fSurface; // the window, or what GLX has made of it
    GLXContext fContext;
};

int RedInTheMiddle() {
    uint32_t middle = 0;
    glReadPixels(kWidth / 2, kHeight / 2, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &middle);
    return int(middle & 0xFF);
}

class GLXHost : public testing::Test {
protected:
    class Stage : public ScreenStage {
    public:
        using ScreenStage::ScreenStage;
        std::vector<uint8_t> Picture() {
            DrawToScreen(false);
            return ScreenStage::Picture();
        }
    };

    static void SetUpTestSuite() { gServer = std::make_unique<XServer>(); }
    static void TearDownTestSuite() { gServer.reset(); }
    void SetUp() override { ASSERT_FALSE(gServer->Name().empty()) << "Is Xvfb installed?"; }

    static std::unique_ptr<XServer> gServer;
};
std::unique_ptr<XServer> GLXHost::gServer;

bool gHasOldDriver = false;
std::function<void()> gBeforeAContextEnds;

// An editor may keep its documents in variables that end after the library's.
std::unique_ptr<HostWindow> gLastWindow;
std::unique_ptr<ScreenStage> gLastStage;

} // namespace

const char* glXQueryExtensionsString(Display* display, int screen) {
    static const auto query = reinterpret_cast<decltype(&glXQueryExtensionsString)>(
        dlsym(RTLD_NEXT, "glXQueryExtensionsString"));
    return gHasOldDriver ? "GLX_ARB_create_context" : query(display, screen);
}

void glXDestroyContext(Display* display, GLXContext context) {
    static const auto destroy =
        reinterpret_cast<decltype(&glXDestroyContext)>(dlsym(RTLD_NEXT, "glXDestroyContext"));
    if (gBeforeAContextEnds) std::exchange(gBeforeAContextEnds, nullptr)();
    destroy(display, context);
}

TEST_F(GLXHost, GetsPicturesInMemoryAndItsContextBack) {
    Stage alone;
    const std::vector<uint8_t> picture = alone.Picture();
    EXPECT_TRUE(alone.ShowsBall());
    alone.engine.reset();
    for (const int8_t hostGLState : {0, 1}) {
        SCOPED_TRACE(int(hostGLState));
        Stage stage(hostGLState);
        const HostWindow window(*gServer);
        for (int frame = 0; frame < 2; ++frame) {
            EXPECT_EQ(stage.Picture(), picture);
            EXPECT_TRUE(window.IsCurrent());
        }
        QelErrorCode error;
        const std::function<void()> selectors[] = {
            [&] { stage.engine->DoBeginRender(&error); },
            [&] { stage.engine->DoEndRender(&error, true); },
            [&] { stage.engine->UpdateTexture(&error, {}); },
            [&] { stage.engine->InvalidateVolumeRenderer(); },
            [&] { stage.engine->ReleaseGPUResources(); },
            [&] {
                stage.RenderState().viewRect = {};
                stage.record->drawBuffer.tileRect = {};
                EXPECT_NE(stage.Render(), QEL_ERROR_NONE);
            },
            [&] { stage.engine.reset(); }};
        for (const auto& selector : selectors) {
            selector();
            EXPECT_TRUE(window.IsCurrent()) << &selector - selectors;
        }
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }
}

TEST_F(GLXHost, SeesThePictureInItsWindowAndItsFramebuffer) {
    const WindowKind kinds[] = {
        {},
        {.hasSurface = true},
        {.isOfOldKind = true},
        {.format = {GLX_DEPTH_SIZE, 0, GLX_ALPHA_SIZE, 0}},
        {.context = {GLX_CONTEXT_MAJOR_VERSION_ARB, 3, GLX_CONTEXT_MINOR_VERSION_ARB, 3,
                     GLX_CONTEXT_PROFILE_MASK_ARB, GLX_CONTEXT_CORE_PROFILE_BIT_ARB}},
        {.context = {GLX_CONTEXT_RESET_NOTIFICATION_STRATEGY_ARB, GLX_LOSE_CONTEXT_ON_RESET_ARB}}};
    for (const WindowKind& kind : kinds) {
        SCOPED_TRACE(&kind - kinds);
        Stage stage;
        const HostWindow window(*gServer, kind);
        stage.DrawToScreen(true);
        for (int frame = 0; frame < 2; ++frame) {
            window.Clear();
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            EXPECT_TRUE(window.IsCurrent());
            EXPECT_TRUE(window.ShowsBall());
        }

        const QelGLTexture2D picture(GL_RGBA8, kWidth, kHeight);
        QelGLFramebuffer framebuffer;
        framebuffer.bind();
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                               picture.objectID(), 0);
        const LogCapture log;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_FALSE(log.Contains("GL Context deleted")); // the two share their textures
        EXPECT_GT(RedInTheMiddle(), 60);
        stage.engine.reset();
    }
}

// Its contexts must have the format of the window.
TEST_F(GLXHost, SeesThePictureWithAnOldDriver) {
    gHasOldDriver = true;
    const WindowKind kinds[] = {
        {}, {.isOfOldKind = true}, {.hasSurface = true, .isOfOldKind = true}};
    for (const WindowKind& kind : kinds) {
        SCOPED_TRACE(&kind - kinds);
        Stage stage;
        const HostWindow window(*gServer, kind);
        stage.DrawToScreen(true);
        window.Clear();
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(window.ShowsBall());
        stage.engine.reset();
    }
    gHasOldDriver = false;
}

TEST_F(GLXHost, SeesThePictureInWindowsOfSeveralFormats) {
    Stage stage;
    const HostWindow first(*gServer);
    const HostWindow second(*gServer, {.format = {GLX_DEPTH_SIZE, 24, GLX_STENCIL_SIZE, 8}},
                            &first);
    stage.DrawToScreen(true);
    for (int frame = 0; frame < 2; ++frame)
        for (const HostWindow* window : {&first, &second}) {
            window->MakeCurrent();
            window->Clear();
            EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
            EXPECT_TRUE(window->ShowsBall());
        }
    stage.engine.reset();
}

// The connection has the engine's context, too, when the host shares its own.
TEST_F(GLXHost, MayCloseItsWindowOrDisplayAtAnyTime) {
    for (const int8_t hostGLState : {0, 1})
        for (const bool closesDisplay : {false, true})
            for (const bool opensAnother : {false, true}) {
                SCOPED_TRACE(testing::Message()
                             << int(hostGLState) << closesDisplay << opensAnother);
                Stage stage(hostGLState);
                auto window = std::make_unique<HostWindow>(*gServer);
                const std::vector<uint8_t> picture = stage.Picture();
                stage.DrawToScreen(true);
                EXPECT_EQ(stage.Render() == QEL_ERROR_NONE, hostGLState == 1);
                closesDisplay ? window->CloseDisplay() : window->Close();
                if (opensAnother) {
                    const HostWindow another(*gServer);
                    EXPECT_EQ(stage.Picture(), picture);
                    EXPECT_TRUE(another.IsCurrent());
                }
                EXPECT_EQ(stage.Picture(), picture);
                window.reset();
                stage.engine.reset();
            }
}

TEST_F(GLXHost, MayCloseAnythingInItsFunctions) {
    enum Closing { kWindow, kContext, kDisplay, kCount };
    constexpr std::pair<int8_t, bool> kPictures[] = {{0, false}, {1, false}, {1, true}};
    for (const auto& [hostGLState, isOnScreen] : kPictures)
        for (int closing = 0; closing < kCount; ++closing)
            for (const bool opensAnother : {false, true}) {
                SCOPED_TRACE(testing::Message() << int(hostGLState) << isOnScreen << ' ' << closing
                                                << ' ' << opensAnother);
                Stage stage(hostGLState);
                stage.AddMap(*stage.displayList.materials.begin(), QelDiffuseMap, 16, 16,
                             [](float, float) {
                                 return QelVector4{1, 0, 0, 1};
                             });
                stage.RenderState().appData = stage.state->appData;
                auto window = std::make_unique<HostWindow>(*gServer);
                std::unique_ptr<HostWindow> another;
                int calls = 0;
                DoInHostCall<&QelRenderState::getTextureFunction>(&stage.RenderState(), [&] {
                    if (calls++) return;
                    EXPECT_TRUE(window->IsCurrent());
                    if (closing == kWindow) window->Close();
                    if (closing == kContext) window->CloseContext();
                    if (closing == kDisplay) window->CloseDisplay();
                    if (opensAnother) another = std::make_unique<HostWindow>(*gServer);
                });
                stage.DrawToScreen(isOnScreen);
                stage.Render();
                EXPECT_GT(calls, 0);
                for (int frame = 0; frame < 2; ++frame) {
                    stage.Picture();
                    EXPECT_TRUE(stage.ShowsBall());
                }
                if (another) {
                    another->MakeCurrent();
                    another->Clear();
                    stage.DrawToScreen(true);
                    EXPECT_EQ(stage.Render() == QEL_ERROR_NONE, hostGLState == 1);
                    EXPECT_EQ(another->ShowsBall(), hostGLState == 1);
                }
                another.reset();
                window.reset();
                stage.engine.reset();
            }
}

// The next connection often gets the address of the closed one, and what is kept of that.
TEST_F(GLXHost, MayOpenADisplayAfterItHasClosedOne) {
    static int gErrors;
    const XErrorHandler before = XSetErrorHandler([](Display*, XErrorEvent*) { return ++gErrors; });
    for (int round = 0; round < 5; ++round) {
        Stage stage;
        HostWindow window(*gServer);
        stage.DrawToScreen(true);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(window.ShowsBall());
        window.CloseDisplay();
        std::vector<std::string> rubbish; // where the freed memory was
        for (size_t size = 24; size < 512; size += 16)
            for (int i = 0; i < 7; ++i)
                rubbish.emplace_back(size, '\xFF');
        const HostWindow next(*gServer);
        next.Clear();
        EXPECT_FALSE(next.ShowsBall());
        stage.engine.reset();
    }
    EXPECT_EQ(gErrors, 0);
    XSetErrorHandler(before);
}

TEST_F(GLXHost, MayGoOnWithEGL) {
    Stage stage;
    const HostWindow window(*gServer);
    stage.DrawToScreen(true);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    glXMakeCurrent(glXGetCurrentDisplay(), None, nullptr);

    const EGLDisplay display =
        eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    eglInitialize(display, nullptr, nullptr);
    eglBindAPI(EGL_OPENGL_API);
    constexpr EGLint kWanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE,
                                  EGL_OPENGL_BIT,   EGL_DEPTH_SIZE,  24,
                                  EGL_NONE};
    constexpr EGLint kSize[] = {EGL_WIDTH, kWidth, EGL_HEIGHT, kHeight, EGL_NONE};
    EGLConfig format;
    EGLint count = 0;
    ASSERT_TRUE(eglChooseConfig(display, kWanted, &format, 1, &count) && count);
    const EGLSurface surface = eglCreatePbufferSurface(display, format, kSize);
    const EGLContext context = eglCreateContext(display, format, nullptr, nullptr);
    ASSERT_TRUE(eglMakeCurrent(display, surface, surface, context));
    window.Clear();
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_EQ(eglGetCurrentContext(), context);
    EXPECT_GT(RedInTheMiddle(), 60);
    stage.engine.reset();
    eglMakeCurrent(display, nullptr, nullptr, nullptr);
    eglDestroyContext(display, context);
    eglDestroySurface(display, surface);
}

// Most formats are for pictures in memory only.
TEST_F(GLXHost, SeesThePictureInMemoryOfGLX) {
    Display* const display = XOpenDisplay(gServer->Name().c_str());
    constexpr int kWanted[] = {
        GLX_DRAWABLE_TYPE, GLX_PBUFFER_BIT, GLX_DEPTH_SIZE, 24, GLX_RED_SIZE, 8, None};
    constexpr int kSize[] = {GLX_PBUFFER_WIDTH, kWidth, GLX_PBUFFER_HEIGHT, kHeight, None};
    int count = 0, uses = 0;
    GLXFBConfig* const formats =
        glXChooseFBConfig(display, DefaultScreen(display), kWanted, &count);
    const GLXFBConfig* const format = std::find_if(formats, formats + count, [&](GLXFBConfig each) {
        glXGetFBConfigAttrib(display, each, GLX_DRAWABLE_TYPE, &uses);
        return !(uses & GLX_WINDOW_BIT);
    });
    ASSERT_NE(format, formats + count);
    const GLXPbuffer memory = glXCreatePbuffer(display, *format, kSize);
    const GLXContext context = glXCreateNewContext(display, *format, GLX_RGBA_TYPE, nullptr, True);
    ASSERT_TRUE(glXMakeCurrent(display, memory, context));
    QelGLLoadFunctions();
    Stage stage;
    stage.DrawToScreen(true);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_GT(RedInTheMiddle(), 60);
    stage.engine.reset();
    glXMakeCurrent(display, None, nullptr);
    glXDestroyContext(display, context);
    glXDestroyPbuffer(display, memory);
    XFree(formats);
    KeepDriverLoaded();
    XCloseDisplay(display);
}

// X ends a program at an error that nobody handles.
TEST_F(GLXHost, HearsOnlyOfItsOwnErrors) {
    static int gErrors;
    const auto handler = [](Display*, XErrorEvent*) { return ++gErrors; };
    const XErrorHandler before = XSetErrorHandler(handler);
    for (const int8_t hostGLState : {0, 1}) {
        gErrors = 0;
        Stage stage(hostGLState);
        const HostWindow window(*gServer);
        window.Close();
        EXPECT_EQ(gErrors, 0);
        XDestroyWindow(glXGetCurrentDisplay(), 1); // X answers while the engine draws
        stage.DrawToScreen(true);
        for (int frame = 0; frame < 3; ++frame)
            EXPECT_NE(stage.Render(), QEL_ERROR_NONE); // nobody sees it
        stage.Picture();
        EXPECT_TRUE(stage.ShowsBall());
        EXPECT_TRUE(window.IsCurrent());
        stage.engine.reset();
        EXPECT_EQ(gErrors, 1);
    }
    EXPECT_EQ(XSetErrorHandler(before), XErrorHandler(handler));
}

// It has its own handler for a while, which may begin in one picture and end in the next.
TEST_F(GLXHost, HearsOfErrorsAfterAnotherThreadHasLookedForSome) {
    static int gErrors;
    Display* const display = XOpenDisplay(gServer->Name().c_str());
    const XErrorHandler before = XSetErrorHandler([](Display*, XErrorEvent*) { return ++gErrors; });
    for (const bool endsInTheNext : {false, true}) {
        gErrors = 0;
        QelHoldXErrors(display);
        const XErrorHandler found = XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
        QelReleaseXErrors();
        if (!endsInTheNext) XSetErrorHandler(found);
        QelHoldXErrors(display);
        if (endsInTheNext) XSetErrorHandler(found);
        XDestroyWindow(display, 1);
        QelReleaseXErrors();
        EXPECT_EQ(gErrors, 0);
        XDestroyWindow(display, 1);
        XSync(display, False);
        EXPECT_EQ(gErrors, 1) << endsInTheNext;
    }
    XSetErrorHandler(before);
    XCloseDisplay(display);
}

// Xlib must not keep a list of all that the others ask for.
TEST_F(GLXHost, DrawsAtFullSpeedWhileOtherThreadsUseItsConnection) {
    static int gErrors;
    gErrors = 0;
    const XErrorHandler before = XSetErrorHandler([](Display*, XErrorEvent*) { return ++gErrors; });
    Display* const display = XOpenDisplay(gServer->Name().c_str());
    std::atomic<bool> isDone = false;
    std::thread other([&] {
        while (!isDone) {
            for (int i = 0; i < 100; ++i)
                XNoOp(display);
            XFlush(display);
        }
    });
    constexpr int kRounds = 50;
    int rounds = 0;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5); // takes 0.1
    for (; rounds < kRounds && std::chrono::steady_clock::now() < end; ++rounds) {
        QelHoldXErrors(display);
        std::thread([display] { // draws, too
            QelHoldXErrors(display);
            QelReleaseXErrors();
        })
            .join();
        for (int i = 0; i < 10; ++i)
            XSync(display, False);
        XDestroyWindow(display, 1);
        QelReleaseXErrors();
    }
    isDone = true;
    other.join();
    EXPECT_EQ(rounds, kRounds);
    EXPECT_EQ(gErrors, 0);
    XDestroyWindow(display, 1);
    XSync(display, False);
    EXPECT_EQ(gErrors, 1);
    XCloseDisplay(display);
    XSetErrorHandler(before);
}

TEST_F(GLXHost, MayEndTheEngineAfterAllElse) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    for (const bool hasWindow : {false, true})
        EXPECT_EXIT(
            {
                if (hasWindow) gLastWindow = std::make_unique<HostWindow>(*gServer);
                gLastStage = std::make_unique<ScreenStage>();
                gLastStage->AddMap(*gLastStage->displayList.materials.begin(), QelDiffuseMap, 15,
                                   15, [](float, float) {
                                       return QelVector4{1, 1, 1, 1};
                                   });
                gLastStage->Picture();
                std::exit(0);
            },
            testing::ExitedWithCode(0), "")
            << hasWindow;
}

// When a person logs out, the X server may end while the host does. Xlib then ends the program.
TEST_F(GLXHost, EndsWhenTheServerEndsBeforeTheEngineHas) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            alarm(60);
            Stage stage;
            const HostWindow window(*gServer);
            stage.Picture();
            gBeforeAContextEnds = [] { gServer.reset(); };
            stage.engine.reset();
        },
        testing::ExitedWithCode(1), "");
}
