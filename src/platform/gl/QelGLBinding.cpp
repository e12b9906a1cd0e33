#include "platform/gl/QelGLBinding.h"

#include <EGL/egl.h>
#include <GL/glx.h>

#include "platform/gl/QelXErrors.h"

namespace {

void* ToHandle(GLXDrawable drawable) { return reinterpret_cast<void*>(drawable); }
GLXDrawable ToDrawable(void* handle) { return reinterpret_cast<GLXDrawable>(handle); }

bool MakeCurrentInEGL(const QelGLBinding& binding) {
    const EGLDisplay display = binding ? binding.display : eglGetCurrentDisplay();
    if (display == EGL_NO_DISPLAY) return true;
    return eglMakeCurrent(display, binding.drawSurface, binding.readSurface, binding.context);
}

bool MakeCurrentInGLX(const QelGLBinding& binding) {
    // A thread's context is gone as soon as the host closes its display.
    Display* const display =
        binding ? static_cast<Display*>(binding.display) : glXGetCurrentDisplay();
    if (!display) return true;
    QelHoldXErrors(display);
    const bool ok = glXMakeContextCurrent(display, ToDrawable(binding.drawSurface),
                                          ToDrawable(binding.readSurface),
                                          static_cast<GLXContext>(binding.context));
    QelReleaseXErrors();
    return ok;
}

} // namespace

QelGLRequests::QelGLRequests() : fBefore(eglQueryAPI()) { eglBindAPI(EGL_OPENGL_API); }
QelGLRequests::~QelGLRequests() { eglBindAPI(fBefore); }

// A thread has one context, whichever of the two its requests are about.

QelGLBinding QelGLGetCurrentBinding() {
    if (const EGLContext context = eglGetCurrentContext())
        return {eglGetCurrentDisplay(), context, eglGetCurrentSurface(EGL_DRAW),
                eglGetCurrentSurface(EGL_READ)};
    if (const GLXContext context = glXGetCurrentContext())
        return {glXGetCurrentDisplay(), context, ToHandle(glXGetCurrentDrawable()),
                ToHandle(glXGetCurrentReadDrawable()), true};
    return {};
}

bool QelGLIsCurrent(const QelGLBinding& binding) {
    if (!binding) return false;
    return binding.context == (binding.isGLX ? glXGetCurrentContext() : eglGetCurrentContext());
}

bool QelGLMakeCurrent(const QelGLBinding& binding) {
    // Neither of the two replaces a context of the other one.
    if (binding.isGLX) return MakeCurrentInEGL({}) && MakeCurrentInGLX(binding);
    return MakeCurrentInGLX({}) && MakeCurrentInEGL(binding);
}

bool QelGLGiveBack(const QelGLBinding& host) {
    const QelGLBinding withoutSurface = {host.display, host.context, nullptr, nullptr, host.isGLX};
    if (QelGLMakeCurrent(host) || QelGLMakeCurrent(withoutSurface)) return true;
    QelGLMakeCurrent({});
    return false;
}
