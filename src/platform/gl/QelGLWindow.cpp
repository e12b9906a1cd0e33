#include "platform/gl/QelGLWindow.h"

#include <EGL/egl.h>

#include "platform/gl/QelEGLWindow.h"
#include "platform/gl/QelGLXWindow.h"

std::unique_ptr<QelGLWindow> QelGLWindow::MakeBeside(const QelGLBinding& host) {
    if (!host.isGLX) return std::make_unique<QelEGLWindow>(host);
    if (std::unique_ptr<QelGLWindow> window = QelGLXWindow::MakeBeside(host)) return window;
    return std::make_unique<QelEGLWindow>(); // pictures in memory need nothing of the host's
}

int QelGLWindow::LastError() { return eglGetError(); }
