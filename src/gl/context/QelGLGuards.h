// Scopes for OpenGL's state. Each guard saves a part of it when it is made, and restores that at
// the end of the scope.
#pragma once

#include <array>
#include <cstdint>

// Groups of state by OpenGL's own masks: GL_VIEWPORT_BIT (with the depth range),
// GL_COLOR_BUFFER_BIT (blending, colour mask, clear colour), GL_DEPTH_BUFFER_BIT, GL_POLYGON_BIT
// (culling, polygon offset), GL_ENABLE_BIT, ...
// What belongs to a framebuffer goes back to the one that was bound at first.
class QelGLAttributeGuard {
public:
    explicit QelGLAttributeGuard(uint32_t attributes);
    ~QelGLAttributeGuard();
    QelGLAttributeGuard(const QelGLAttributeGuard&) = delete;
    QelGLAttributeGuard& operator=(const QelGLAttributeGuard&) = delete;

private:
    bool fPushed; // the stack of the driver has 16 places
    // Mesa's own stack mixes up the equations for colour and alpha.
    bool fHasBlending = false;
    std::array<int, 2> fBlendEquations = {};
    int fDrawFramebuffer = 0;
};

// The framebuffers that are drawn into and read from. On the host's screen a scissor keeps a frame
// to its own part; as long as the guard lives there is none, so that others can be drawn into as a
// whole.
class QelGLFramebufferGuard {
public:
    QelGLFramebufferGuard();
    ~QelGLFramebufferGuard();
    QelGLFramebufferGuard(const QelGLFramebufferGuard&) = delete;
    QelGLFramebufferGuard& operator=(const QelGLFramebufferGuard&) = delete;

private:
    int fDraw = 0, fRead = 0;
    int fScissor[4];
    bool fHasScissor;
};

// The projection, model-view and texture matrix, and which of them is being changed.
class QelGLMatrixGuard {
public:
    QelGLMatrixGuard();
    ~QelGLMatrixGuard();
    QelGLMatrixGuard(const QelGLMatrixGuard&) = delete;
    QelGLMatrixGuard& operator=(const QelGLMatrixGuard&) = delete;

private:
    int fMode = 0;
    std::array<float, 16> fProjection, fModelView, fTexture;
};

// No texture on any of the first eight units, and no program.
void QelGLZeroState();
