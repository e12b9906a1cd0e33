// A context of EGL's, which needs no screen.
#pragma once

#include "platform/gl/QelChain.h"
#include "platform/gl/QelGLWindow.h"

class QelEGLWindow : public QelGLWindow {
public:
    explicit QelEGLWindow(const QelGLBinding& shared = {}) : fShared(shared) {}
    ~QelEGLWindow() override;

    bool Connect() override;
    bool ChooseFormat() override;
    bool CreateSurface(int width, int height) override; // none where none is needed
    bool CreateContext() override;
    bool MakeCurrentAt(const QelGLBinding& surface) const override;
    bool Exists() const override;

private:
    friend class QelChain<QelEGLWindow>;

    const QelGLBinding fShared;
    int fContextFormat = 0;        // 0: none
    QelEGLWindow* fNext = nullptr; // of all that have a context
    void* fFormat = nullptr;       // of the surface
};
