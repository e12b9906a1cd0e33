#include "platform/gl/QelGLBinding.h"

#include <EGL/egl.h>

QelGLRequests::QelGLRequests() : fBefore(eglQueryAPI()) { eglBindAPI(EGL_OPENGL_API); }
QelGLRequests::~QelGLRequests() { eglBindAPI(fBefore); }

// A thread has one context, whichever of the two its requests are about.

QelGLBinding QelGLGetCurrentBinding() {
    const EGLContext context = eglGetCurrentContext();
    if (context == EGL_NO_CONTEXT) return {};
    return {eglGetCurrentDisplay(), context, eglGetCurrentSurface(EGL_DRAW),
            eglGetCurrentSurface(EGL_READ)};
}

bool QelGLIsCurrent(const QelGLBinding& binding) {
    return binding && eglGetCurrentContext() == binding.context;
}

bool QelGLMakeCurrent(const QelGLBinding& binding) {
    if (binding)
        return eglMakeCurrent(binding.display, binding.drawSurface, binding.readSurface,
                              binding.context);
    const EGLDisplay display = eglGetCurrentDisplay();
    if (display == EGL_NO_DISPLAY) return true;
    return eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}
