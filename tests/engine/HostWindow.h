// A host that lends its OpenGL context: its windows, and a stage that is drawn there.
#pragma once

#include <GL/glew.h>

#include <EGL/egl.h>
#include <EGL/eglext.h>

#include "gl/context/QelGLSupports.h"
#include "tests/engine/KeepDriverLoaded.h"
#include "tests/engine/ScreenStage.h"

// A window of the host's. It may share its objects with another one.
class HostWindow {
public:
    enum class Kind { kUsual, kCore, kRobust, kOpenGLES };

    explicit HostWindow(const HostWindow* shared = nullptr, Kind kind = Kind::kUsual,
                        bool hasSurface = true, int depthBits = 24) {
        fDisplay =
            eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        eglInitialize(fDisplay, nullptr, nullptr);
        const bool isES = kind == Kind::kOpenGLES;
        eglBindAPI(isES ? EGL_OPENGL_ES_API : EGL_OPENGL_API);
        const EGLint wanted[] = {EGL_SURFACE_TYPE,
                                 EGL_PBUFFER_BIT,
                                 EGL_RENDERABLE_TYPE,
                                 isES ? EGL_OPENGL_ES3_BIT : EGL_OPENGL_BIT,
                                 EGL_RED_SIZE,
                                 8,
                                 EGL_ALPHA_SIZE,
                                 8,
                                 EGL_DEPTH_SIZE,
                                 depthBits,
                                 EGL_NONE};
        EGLint count = 0;
        EGLConfig format;
        EXPECT_TRUE(eglChooseConfig(fDisplay, wanted, &format, 1, &count) && count);
        const EGLint size[] = {EGL_WIDTH, kWidth, EGL_HEIGHT, kHeight, EGL_NONE};
        if (hasSurface) fSurface = eglCreatePbufferSurface(fDisplay, format, size);
        std::vector<EGLint> version = {EGL_CONTEXT_MAJOR_VERSION, 3};
        if (!isES)
            version.insert(version.end(),
                           {EGL_CONTEXT_MINOR_VERSION, 3, EGL_CONTEXT_OPENGL_PROFILE_MASK,
                            kind == Kind::kCore ? EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT
                                                : EGL_CONTEXT_OPENGL_COMPATIBILITY_PROFILE_BIT});
        if (kind == Kind::kRobust)
            version.insert(version.end(), {EGL_CONTEXT_OPENGL_RESET_NOTIFICATION_STRATEGY,
                                           EGL_LOSE_CONTEXT_ON_RESET});
        version.push_back(EGL_NONE);
        fContext =
            eglCreateContext(fDisplay, format, shared ? shared->fContext : nullptr, version.data());
        EXPECT_TRUE(fContext);
        MakeCurrent();
        QelGLLoadFunctions();
    }
    ~HostWindow() {
        if (eglGetCurrentContext() == fContext) LeaveAll();
        eglDestroyContext(fDisplay, fContext);
        if (fSurface) eglDestroySurface(fDisplay, fSurface);
    }
    void MakeCurrent() const {
        EXPECT_TRUE(eglMakeCurrent(fDisplay, fSurface, fSurface, fContext));
    }
    void LeaveAll() const { eglMakeCurrent(fDisplay, nullptr, nullptr, nullptr); }
    bool IsCurrent() const { return eglGetCurrentContext() == fContext; }
    void CloseSurface() { eglDestroySurface(fDisplay, std::exchange(fSurface, EGL_NO_SURFACE)); }
    void CloseDisplay() const { // ends all contexts, also the engine's
        KeepDriverLoaded();
        eglTerminate(fDisplay);
    }

private:
    EGLDisplay fDisplay;
    EGLContext fContext;
    EGLSurface fSurface = EGL_NO_SURFACE;
};

inline std::vector<uint32_t> ReadScreen() {
    std::vector<uint32_t> pixels(kWidth * kHeight);
    glReadPixels(0, 0, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    return pixels;
}

inline bool ShowsBall(const std::vector<uint32_t>& screen) {
    const uint32_t middle = screen[kHeight / 2 * kWidth + kWidth / 2];
    return (middle & 0xFF) > 60 && screen[kWidth + 1] != middle;
}

class LentContextStage : public ScreenStage {
public:
    LentContextStage() {
        AddMap(*displayList.materials.begin(), QelDiffuseMap, 16, 16, [](float u, float) {
            return QelVector4{1, u / 4, 0, 1};
        });
        AddBall({0.7f, 1.2f, 1.6f}, 0.3f, 0); // throws a shadow
        Measure();
        RenderState().appData = state->appData;
        Settings().render_shadows = 1;
    }
};
