// The engine's own OpenGL context. It draws into memory, or into a window of the host's.
//
// Take the steps in order. Each may fail; LastError() then has the driver's error number.
#pragma once

#include <memory>

#include "platform/gl/QelGLBinding.h"

class QelGLWindow {
public:
    // Of the kind that the host has. Textures and buffers are shared with its context, if that is
    // possible.
    static std::unique_ptr<QelGLWindow> MakeBeside(const QelGLBinding& host);
    virtual ~QelGLWindow() = default; // leaves the thread without a context if this one is current
    QelGLWindow(const QelGLWindow&) = delete;
    QelGLWindow& operator=(const QelGLWindow&) = delete;

    virtual bool Connect() { return true; }               // to the graphics driver
    virtual bool ChooseFormat() { return true; }          // 8 bits for each channel, 24 for depth
    virtual bool CreateSurface(int, int) { return true; } // of that width and height, in pixels
    virtual bool CreateContext() { return true; }         // with the fixed functions
    virtual bool MakeCurrent() const { return fBinding && MakeCurrentAt(fBinding); }

    // Draws into the surface of another binding, on the same display.
    virtual bool MakeCurrentAt(const QelGLBinding& surface) const = 0;
    // The host may have closed the display, and all contexts with it.
    virtual bool Exists() const = 0;
    const QelGLBinding& Binding() const { return fBinding; }
    static int LastError();

protected:
    explicit QelGLWindow(const QelGLBinding& binding = {}) : fBinding(binding) {}

    QelGLBinding fBinding;
};
