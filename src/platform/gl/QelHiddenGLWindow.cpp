#include "platform/gl/QelHiddenGLWindow.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <dlfcn.h>

namespace {

// The driver's threads outlive the connection. If the engine were the only one to hold the library,
// each unloading would leave them behind, and the next loading would start new ones.
void KeepDriverLoaded() {
    static void* const gLibrary = dlopen("libEGL.so.1", RTLD_LAZY | RTLD_NODELETE);
    static_cast<void>(gLibrary);
}

} // namespace

QelHiddenGLWindow::~QelHiddenGLWindow() {
    // The connection to the driver stays open: the host may use it too.
    if (fBinding && QelGLGetCurrentBinding().context == fBinding.context) QelGLMakeCurrent({});
    if (fBinding.context) eglDestroyContext(fBinding.display, fBinding.context);
    if (fBinding.drawSurface) eglDestroySurface(fBinding.display, fBinding.drawSurface);
}

bool QelHiddenGLWindow::Connect() {
    KeepDriverLoaded();
    const EGLDisplay display = fShared ? fShared.display
                                       : eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA,
                                                               EGL_DEFAULT_DISPLAY, nullptr);
    if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr)) return false;
    fBinding.display = display;
    return true;
}

bool QelHiddenGLWindow::ChooseFormat() {
    constexpr EGLint kWanted[] = {EGL_SURFACE_TYPE,
                                  EGL_PBUFFER_BIT,
                                  EGL_RENDERABLE_TYPE,
                                  EGL_OPENGL_BIT,
                                  EGL_RED_SIZE,
                                  8,
                                  EGL_GREEN_SIZE,
                                  8,
                                  EGL_BLUE_SIZE,
                                  8,
                                  EGL_ALPHA_SIZE,
                                  8,
                                  EGL_DEPTH_SIZE,
                                  24,
                                  EGL_NONE};
    EGLint count = 0;
    return eglChooseConfig(fBinding.display, kWanted, &fFormat, 1, &count) && count > 0;
}

bool QelHiddenGLWindow::CreateSurface(int width, int height) {
    const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
    fBinding.drawSurface = eglCreatePbufferSurface(fBinding.display, fFormat, size);
    fBinding.readSurface = fBinding.drawSurface;
    return fBinding.drawSurface != EGL_NO_SURFACE;
}

bool QelHiddenGLWindow::CreateContext() {
    constexpr EGLint kCompatible[] = {EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                      EGL_CONTEXT_OPENGL_COMPATIBILITY_PROFILE_BIT, EGL_NONE};
    const QelGLRequests requests;
    const auto create = [&](EGLContext shared) { // without a format it draws into all windows
        return eglCreateContext(fBinding.display, EGL_NO_CONFIG_KHR, shared, kCompatible);
    };
    fBinding.context = create(fShared.context);
    if (!fBinding.context) fBinding.context = create(EGL_NO_CONTEXT); // the host has OpenGL ES
    return fBinding.context != EGL_NO_CONTEXT;
}

bool QelHiddenGLWindow::MakeCurrent() const { return IsValid() && QelGLMakeCurrent(fBinding); }

bool QelHiddenGLWindow::MakeCurrentAt(const QelGLBinding& surface) const {
    return QelGLMakeCurrent(
        {fBinding.display, fBinding.context, surface.drawSurface, surface.readSurface});
}

int QelHiddenGLWindow::LastError() { return eglGetError(); }
