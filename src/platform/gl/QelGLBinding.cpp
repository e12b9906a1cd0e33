#include "platform/gl/QelGLBinding.h"

#include <EGL/egl.h>

QelGLBinding QelGLGetCurrentBinding() {
    // Otherwise a thread that never drew would get the binding of OpenGL ES.
    eglBindAPI(EGL_OPENGL_API);
    if (eglGetCurrentContext() == EGL_NO_CONTEXT) return {};
    return {eglGetCurrentDisplay(), eglGetCurrentContext(), eglGetCurrentSurface(EGL_DRAW),
            eglGetCurrentSurface(EGL_READ)};
}

bool QelGLMakeCurrent(const QelGLBinding& binding) {
    eglBindAPI(EGL_OPENGL_API);
    if (binding)
        return eglMakeCurrent(binding.display, binding.drawSurface, binding.readSurface,
                              binding.context);
    const EGLDisplay display = eglGetCurrentDisplay();
    if (display == EGL_NO_DISPLAY) return true;
    return eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}
