// The engine's own context beside a host that uses GLX. It lives on the host's connection to the X
// server, since contexts of two connections share no textures, and ends with it.
#pragma once

#include <memory>

#include "platform/gl/QelChain.h"
#include "platform/gl/QelGLWindow.h"

class QelGLXWindow : public QelGLWindow {
public:
    // Has the format of the host's context, and shares its objects if that is possible. None if the
    // driver refuses.
    static std::unique_ptr<QelGLXWindow> MakeBeside(const QelGLBinding& host);
    ~QelGLXWindow() override;

    // Draws into that window if it is still there. Until another context is made current, no error
    // of X reaches the host.
    bool MakeCurrentAt(const QelGLBinding& surface) const override;
    bool Exists() const override;

    // X calls it while the connection still works.
    static void EndAllOf(const void* display);
    // X calls no more.
    static void UnhookAll();

private:
    friend class QelChain<QelGLXWindow>;
    QelGLXWindow(const QelGLBinding& binding, int hook);
    void Unhook() const;
    void End();

    const int fHook; // by which X tells that the host closes the connection
    bool fExists = true;
    QelGLXWindow* fNext = nullptr; // of all that there are
};
