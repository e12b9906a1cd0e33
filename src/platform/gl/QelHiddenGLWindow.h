// An OpenGL context that needs no screen and draws into memory.
//
// Take the steps in order. Each may fail; LastError() then has the driver's error number. They are
// virtual so that tests can make them fail.
#pragma once

#include <memory>

#include "platform/gl/QelChain.h"
#include "platform/gl/QelGLBinding.h"
#include "platform/gl/QelGLXContext.h"

class QelHiddenGLWindow {
public:
    // Textures and buffers are shared with the context of `shared`, if that is possible.
    explicit QelHiddenGLWindow(const QelGLBinding& shared = {}) : fShared(shared) {}
    virtual ~QelHiddenGLWindow(); // leaves the thread without a context if this one is current
    QelHiddenGLWindow(const QelHiddenGLWindow&) = delete;
    QelHiddenGLWindow& operator=(const QelHiddenGLWindow&) = delete;

    virtual bool Connect();                            // to the graphics driver
    virtual bool ChooseFormat();                       // 8 bits for each channel, 24 for depth
    virtual bool CreateSurface(int width, int height); // in pixels; none where none is needed
    virtual bool CreateContext();                      // with the fixed functions
    virtual bool MakeCurrent() const;
    // Draws into the surface of another binding, on the same display.
    bool MakeCurrentAt(const QelGLBinding& surface) const;

    // The host may have closed the display, and all contexts with it.
    bool Exists() const;
    const QelGLBinding& Binding() const { return fBinding; }
    static int LastError();

private:
    friend class QelChain<QelHiddenGLWindow>;

    QelGLBinding fShared;
    QelGLBinding fBinding;
    int fContextFormat = 0;              // 0: none
    QelHiddenGLWindow* fNext = nullptr;  // of all that have a context
    void* fFormat = nullptr;             // of the surface
    std::unique_ptr<QelGLXContext> fGLX; // in place of all of EGL's, if the host uses GLX
};
