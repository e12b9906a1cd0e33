// The engine's own OpenGL context, made step by step.
#pragma once

#include <memory>

#include "platform/gl/QelEGLWindow.h"

class QelGLOffscreenContext {
public:
    // Takes every step from the driver to a current context, and logs the one that fails. Throws
    // ExceptionOGL then.
    explicit QelGLOffscreenContext(
        std::unique_ptr<QelGLWindow> window = std::make_unique<QelEGLWindow>());
    ~QelGLOffscreenContext();

    bool makeCurrent() const;
    bool makeCurrentAt(const QelGLBinding& surface) const; // false if it can't draw there
    bool Exists() const { return fWindow->Exists(); }
    const QelGLBinding& Binding() const { return fWindow->Binding(); }
    const QelGLWindow& Window() const { return *fWindow; }

private:
    const std::unique_ptr<QelGLWindow> fWindow;
};
