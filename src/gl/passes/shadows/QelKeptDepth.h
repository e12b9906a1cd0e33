// Keeps the depths that have been drawn, for passes that need others for a while.
#pragma once

#include <optional>

#include "gl/context/objects/QelGLFramebuffer.h"
#include "math/shapes/QelFrustum.h"

class QelKeptDepth {
public:
    // Of the viewport in the bound framebuffer. Where the driver can't copy that, as with some
    // windows of hosts, nothing is kept.
    QelKeptDepth();

    // Of a window of the viewport, since that takes as long as it is large.
    void PutBack(const QelViewWindow& window = {}) const;

private:
    void Copy(int from, int to, const QelViewWindow& window = {}) const;

    int fViewport[4] = {};
    int fSource = 0; // the framebuffer
    std::optional<QelGLRenderbuffer> fDepth;
    std::optional<QelGLFramebuffer> fFramebuffer;
};
