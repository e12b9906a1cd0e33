#include "platform/gl/QelGLBinding.h"

#include <EGL/egl.h>

QelGLRequests::QelGLRequests() : fBefore(eglQueryAPI()) { eglBindAPI(EGL_OPENGL_API); }
QelGLRequests::~QelGLRequests() { eglBindAPI(fBefore); }

QelGLBinding QelGLGetCurrentBinding() {
    const QelGLRequests requests;
    if (eglGetCurrentContext() == EGL_NO_CONTEXT) return {};
    return {eglGetCurrentDisplay(), eglGetCurrentContext(), eglGetCurrentSurface(EGL_DRAW),
            eglGetCurrentSurface(EGL_READ)};
}

bool QelGLMakeCurrent(const QelGLBinding& binding) {
    const QelGLRequests requests;
    if (binding)
        return eglMakeCurrent(binding.display, binding.drawSurface, binding.readSurface,
                              binding.context);
    const EGLDisplay display = eglGetCurrentDisplay();
    if (display == EGL_NO_DISPLAY) return true;
    return eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}
