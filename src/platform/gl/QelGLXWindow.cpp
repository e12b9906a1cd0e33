#include "platform/gl/QelGLXWindow.h"

#include <GL/glx.h>

#include <algorithm>
#include <cstring>
#include <mutex>

#include "platform/gl/QelChain.h"
#include "platform/gl/QelXErrors.h"

// Has XESetCloseDisplay, and macros that break the headers of the standard library.
#include <X11/Xlibint.h>
#include <X11/extensions/XShm.h>

namespace {

// The host may close its connection on another thread, and after the library's variables are gone.
// If the X server is gone, too, Xlib ends the program in the middle of End(), and that unloads us.
constinit std::recursive_mutex gMutex;
constinit QelChain<QelGLXWindow> gContexts;

int HearOfClosing(Display* display, XExtCodes*) {
    QelGLXWindow::EndAllOf(display);
    return 0;
}

// A host may unload the library without having ended the engine.
const struct AtUnloading {
    ~AtUnloading() { QelGLXWindow::UnhookAll(); }
} gAtUnloading;

int Ask(const QelGLBinding& host, int what) {
    int answer = 0;
    glXQueryContext(static_cast<Display*>(host.display), static_cast<GLXContext>(host.context),
                    what, &answer);
    return answer;
}

GLXFBConfig FormatOf(const QelGLBinding& host) {
    Display* const display = static_cast<Display*>(host.display);
    const auto surface = reinterpret_cast<GLXDrawable>(host.drawSurface);
    int name = GLX_FBCONFIG_ID, wanted = Ask(host, name);
    // Mesa doesn't tell it for a context that was made for a visual. That is the surface's.
    if (wanted == int(GLX_DONT_CARE)) {
        XWindowAttributes window;
        if (XGetWindowAttributes(display, surface, &window)) {
            name = GLX_VISUAL_ID;
            wanted = int(XVisualIDFromVisual(window.visual));
        } else { // GLX has made it
            glXQueryDrawable(display, surface, name, reinterpret_cast<unsigned*>(&wanted));
        }
    }
    int count = 0;
    GLXFBConfig* const formats = glXGetFBConfigs(display, Ask(host, GLX_SCREEN), &count);
    const GLXFBConfig* const format = std::find_if(formats, formats + count, [&](GLXFBConfig each) {
        int value = 0;
        return glXGetFBConfigAttrib(display, each, name, &value) == Success && value == wanted;
    });
    const GLXFBConfig found = format != formats + count ? *format : nullptr;
    if (formats) XFree(formats);
    return found;
}

bool HasContextsWithoutFormat(const QelGLBinding& host) {
    const char* extensions =
        glXQueryExtensionsString(static_cast<Display*>(host.display), Ask(host, GLX_SCREEN));
    return extensions && std::strstr(extensions, "GLX_EXT_no_config_context");
}

GLXContext Create(const QelGLBinding& host) {
    const auto create = reinterpret_cast<PFNGLXCREATECONTEXTATTRIBSARBPROC>(
        glXGetProcAddressARB(reinterpret_cast<const GLubyte*>("glXCreateContextAttribsARB")));
    // Without a format it draws into all windows of the host's, but must be told the screen.
    const bool needsFormat = !HasContextsWithoutFormat(host);
    const GLXFBConfig format = needsFormat ? FormatOf(host) : nullptr;
    if (!create || (needsFormat && !format)) return nullptr;
    const int screen[] = {GLX_SCREEN, Ask(host, GLX_SCREEN), None};
    // Contexts share their objects only if all of them are lost together, or none is.
    const int robust[] = {GLX_SCREEN, screen[1], GLX_CONTEXT_RESET_NOTIFICATION_STRATEGY_ARB,
                          GLX_LOSE_CONTEXT_ON_RESET_ARB, None};
    const auto createWith = [&](GLXContext shared, const int* wanted) {
        return create(static_cast<Display*>(host.display), format, shared, True,
                      needsFormat ? wanted + 2 : wanted);
    };
    const auto shared = static_cast<GLXContext>(host.context);
    if (const GLXContext context = createWith(shared, screen)) return context;
    if (const GLXContext context = createWith(shared, robust)) return context;
    return createWith(nullptr, screen); // the host has OpenGL ES
}

// X doesn't know the windows that GLX has made, and not every driver answers for the others.
bool IsThere(const QelGLBinding& surface) {
    Display* const display = static_cast<Display*>(surface.display);
    const auto drawable = reinterpret_cast<GLXDrawable>(surface.drawSurface);
    Window root;
    int x, y;
    unsigned width = 0, height, border, depth;
    if (!drawable) return false;
    if (XGetGeometry(display, drawable, &root, &x, &y, &width, &height, &border, &depth))
        return true;
    glXQueryDrawable(display, drawable, GLX_WIDTH, &width);
    return width > 0;
}

} // namespace

std::unique_ptr<QelGLXWindow> QelGLXWindow::MakeBeside(const QelGLBinding& host) {
    Display* const display = static_cast<Display*>(host.display);
    // X calls the latest hook first. Ours still needs the memory that software drivers share with
    // X.
    XShmQueryExtension(display);
    const XExtCodes* const hook = XAddExtension(display);
    if (!hook) return nullptr;
    QelHoldXErrors(display);
    const GLXContext context = Create(host);
    QelReleaseXErrors();
    if (!context) return nullptr;
    return std::unique_ptr<QelGLXWindow>(
        new QelGLXWindow({.display = display, .context = context, .isGLX = true}, hook->extension));
}

QelGLXWindow::QelGLXWindow(const QelGLBinding& binding, int hook)
    : QelGLWindow(binding), fHook(hook) {
    XESetCloseDisplay(static_cast<Display*>(binding.display), hook, HearOfClosing);
    const std::scoped_lock lock(gMutex);
    gContexts.Add(this);
}

QelGLXWindow::~QelGLXWindow() {
    const std::scoped_lock lock(gMutex);
    gContexts.Remove(this);
    if (!fExists) return;
    Unhook();
    End();
}

bool QelGLXWindow::MakeCurrentAt(const QelGLBinding& surface) const {
    QelGLBinding binding = fBinding;
    QelHoldXErrors(binding.display);
    // Mesa takes the size of a closed window from memory that it hasn't set, and writes anywhere.
    if (surface.isGLX && IsThere(surface))
        binding.drawSurface = binding.readSurface = surface.drawSurface;
    const bool ok = QelGLMakeCurrent(binding);
    if (ok) QelHoldXErrors(binding.display);
    return ok;
}

bool QelGLXWindow::Exists() const {
    const std::scoped_lock lock(gMutex);
    return fExists;
}

void QelGLXWindow::EndAllOf(const void* display) {
    const std::scoped_lock lock(gMutex);
    for (QelGLXWindow* context = gContexts.First(); context; context = context->fNext)
        if (context->fExists && context->fBinding.display == display) context->End();
}

void QelGLXWindow::UnhookAll() {
    const std::scoped_lock lock(gMutex);
    for (const QelGLXWindow* context = gContexts.First(); context; context = context->fNext)
        if (context->fExists) context->Unhook();
}

void QelGLXWindow::Unhook() const {
    XESetCloseDisplay(static_cast<Display*>(fBinding.display), fHook, nullptr);
}

void QelGLXWindow::End() {
    fExists = false;
    if (QelGLIsCurrent(fBinding)) QelGLMakeCurrent({});
    QelHoldXErrors(fBinding.display);
    glXDestroyContext(static_cast<Display*>(fBinding.display),
                      static_cast<GLXContext>(fBinding.context));
    QelReleaseXErrors();
}
