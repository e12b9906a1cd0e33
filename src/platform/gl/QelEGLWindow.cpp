#include "platform/gl/QelEGLWindow.h"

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

constinit QelChain<QelEGLWindow> gWindows; // that have a context

// The format of a context; 0 if it has none, -1 if there is no such context.
EGLint FormatOf(const QelGLBinding& binding) {
    EGLint format = 0;
    const bool exists = eglQueryContext(binding.display, binding.context, EGL_CONFIG_ID, &format);
    return exists ? format : -1;
}

// For drivers whose contexts must have one: the host's own, so that it fits the window, or any.
EGLConfig FindFormat(EGLDisplay display, const QelGLBinding& shared) {
    const EGLint wanted[] = {shared ? EGL_CONFIG_ID : EGL_RENDERABLE_TYPE,
                             shared ? FormatOf(shared) : EGL_OPENGL_BIT, EGL_NONE};
    EGLConfig format = nullptr;
    EGLint count = 0;
    return eglChooseConfig(display, wanted, &format, 1, &count) && count ? format : nullptr;
}

} // namespace

QelEGLWindow::~QelEGLWindow() {
    const bool isGone = fBinding && !Exists();
    gWindows.Remove(this);
    if (isGone) return; // the handles may be the host's by now
    // The connection to the driver stays open: the host may use it too.
    if (fBinding && QelGLGetCurrentBinding().context == fBinding.context) QelGLMakeCurrent({});
    if (fBinding.context) eglDestroyContext(fBinding.display, fBinding.context);
    if (fBinding.drawSurface) eglDestroySurface(fBinding.display, fBinding.drawSurface);
}

bool QelEGLWindow::Connect() {
    KeepDriverLoaded();
    const EGLDisplay display = fShared ? fShared.display
                                       : eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA,
                                                               EGL_DEFAULT_DISPLAY, nullptr);
    if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr)) return false;
    fBinding.display = display;
    return true;
}

bool QelEGLWindow::ChooseFormat() {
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

bool QelEGLWindow::CreateSurface(int width, int height) {
    if (!fFormat) return true;
    const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
    fBinding.drawSurface = eglCreatePbufferSurface(fBinding.display, fFormat, size);
    fBinding.readSurface = fBinding.drawSurface;
    return fBinding.drawSurface != EGL_NO_SURFACE;
}

bool QelEGLWindow::CreateContext() {
    constexpr EGLint kCompatible[] = {EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                      EGL_CONTEXT_OPENGL_COMPATIBILITY_PROFILE_BIT, EGL_NONE};
    // Contexts share their objects only if all of them are lost together, or none is.
    constexpr EGLint kRobust[] = {
        EGL_CONTEXT_OPENGL_PROFILE_MASK, EGL_CONTEXT_OPENGL_COMPATIBILITY_PROFILE_BIT,
        EGL_CONTEXT_OPENGL_RESET_NOTIFICATION_STRATEGY, EGL_LOSE_CONTEXT_ON_RESET, EGL_NONE};
    const QelGLRequests requests;
    const auto create = [&](EGLContext shared, const EGLint* wanted) {
        if (fBinding.context) return;
        // Without a format it draws into all windows.
        fBinding.context = eglCreateContext(fBinding.display, EGL_NO_CONFIG_KHR, shared, wanted);
        if (fBinding.context || eglGetError() != EGL_BAD_CONFIG) return;
        fBinding.context = eglCreateContext(
            fBinding.display, fFormat ? fFormat : FindFormat(fBinding.display, fShared), shared,
            wanted);
    };
    create(fShared.context, kCompatible);
    create(fShared.context, kRobust);
    create(EGL_NO_CONTEXT, kCompatible); // the host has OpenGL ES
    if (!fBinding.context) return false;
    fContextFormat = FormatOf(fBinding);
    gWindows.Add(this);
    return true;
}

bool QelEGLWindow::MakeCurrentAt(const QelGLBinding& surface) const {
    return QelGLMakeCurrent(
        {fBinding.display, fBinding.context, surface.drawSurface, surface.readSurface});
}

bool QelEGLWindow::Exists() const {
    // When a display is closed, its contexts go without a word, and new ones get their handles. So
    // whoever has made the last one with a handle owns it.
    const QelEGLWindow* owner = gWindows.First();
    while (owner && owner->fBinding.context != fBinding.context)
        owner = owner->fNext;
    // A new context of the host's may get the same handle, but most have another format.
    return owner == this && fContextFormat == FormatOf(fBinding);
}
