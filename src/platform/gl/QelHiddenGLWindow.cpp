#include "platform/gl/QelHiddenGLWindow.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <dlfcn.h>

#include <cstring>

namespace {

// The driver's threads outlive the connection. If the engine were the only one to hold the library,
// each unloading would leave them behind, and the next loading would start new ones.
void KeepDriverLoaded() {
    static void* const gLibrary = dlopen("libEGL.so.1", RTLD_LAZY | RTLD_NODELETE);
    static_cast<void>(gLibrary);
}

} // namespace

QelHiddenGLWindow::~QelHiddenGLWindow() {
    if (fBinding && !Exists()) return; // the handles may be the host's by now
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
    // Wayland has no surfaces in memory.
    const char* extensions = eglQueryString(fBinding.display, EGL_EXTENSIONS);
    if (extensions && std::strstr(extensions, "EGL_KHR_surfaceless_context")) return true;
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
    if (!fFormat) return true;
    const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
    fBinding.drawSurface = eglCreatePbufferSurface(fBinding.display, fFormat, size);
    fBinding.readSurface = fBinding.drawSurface;
    return fBinding.drawSurface != EGL_NO_SURFACE;
}

bool QelHiddenGLWindow::CreateContext() {
    constexpr EGLint kCompatible[] = {EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                      EGL_CONTEXT_OPENGL_COMPATIBILITY_PROFILE_BIT, EGL_NONE};
    // Contexts share their objects only if all of them are lost together, or none is.
    constexpr EGLint kRobust[] = {
        EGL_CONTEXT_OPENGL_PROFILE_MASK, EGL_CONTEXT_OPENGL_COMPATIBILITY_PROFILE_BIT,
        EGL_CONTEXT_OPENGL_RESET_NOTIFICATION_STRATEGY, EGL_LOSE_CONTEXT_ON_RESET, EGL_NONE};
    const QelGLRequests requests;
    const auto create = [&](EGLContext shared, const EGLint* wanted) {
        if (fBinding.context) return; // without a format it draws into all windows
        fBinding.context = eglCreateContext(fBinding.display, EGL_NO_CONFIG_KHR, shared, wanted);
    };
    create(fShared.context, kCompatible);
    create(fShared.context, kRobust);
    create(EGL_NO_CONTEXT, kCompatible); // the host has OpenGL ES
    return fBinding.context != EGL_NO_CONTEXT;
}

bool QelHiddenGLWindow::MakeCurrent() const {
    return fBinding.context && QelGLMakeCurrent(fBinding);
}

bool QelHiddenGLWindow::MakeCurrentAt(const QelGLBinding& surface) const {
    return QelGLMakeCurrent(
        {fBinding.display, fBinding.context, surface.drawSurface, surface.readSurface});
}

bool QelHiddenGLWindow::Exists() const {
    // A new context may get the same handle, but the host's have formats.
    EGLint format = 0;
    return eglQueryContext(fBinding.display, fBinding.context, EGL_CONFIG_ID, &format) && !format;
}

int QelHiddenGLWindow::LastError() { return eglGetError(); }
