// The calls that draw nothing but controls, and the renderer that they share.
#pragma once

#include <memory>

#include "overlay/QelGLOverlayRenderer.h"

class QelGLContextManager;
struct QelBoundRecord;
struct QelGLFrame;
struct RenderRecord;

class QelControlsPass {
public:
    // Over the host's picture or into its item buffer. The frame's view must be cleared, and the
    // caches as a frame of the same scene left them.
    void Draw(const QelBoundRecord& bound, const QelGLCamera& camera, const QelGLFrame& frame,
              QelGLContextManager& context);

    // The context must be current. `record` may be null.
    void Release(RenderRecord* record);

private:
    std::unique_ptr<QelGLOverlayRenderer> fRenderer;
};
