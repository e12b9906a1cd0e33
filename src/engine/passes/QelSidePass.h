// Draws one block of render settings through one camera, and picks who does it.
#pragma once

#include "engine/passes/QelGLFrame.h"
#include "engine/passes/QelRaytracePass.h"
#include "engine/plan/QelGLReadiness.h"

// Where the picture is after a step.
enum class QelPicturePlace {
    kNowhere,     // there was nothing to draw
    kFramebuffer, // where OpenGL draws
    kMemory,      // in the buffer that the step was given
    kUnfinished,  // there too, as far as it came before the host cancelled
};

// Made for one frame.
class QelSidePass {
public:
    // `frame` is null without OpenGL.
    QelSidePass(const QelBoundRecord& bound, const QelFramePlan& plan, const QelGLReadiness& gl,
                const QelGLFrame* frame, QelRaytracePass& raytracePass)
        : fBound(bound), fPlan(plan), fGL(gl), fFrame(frame), fRaytracePass(raytracePass) {}

    // When the ray tracer stands in for OpenGL, the record is at interactive quality afterwards, so
    // that the host doesn't wait for further passes.
    QelPicturePlace Draw(const QelGLView& view, const QelRenderSettings& settings,
                         QelDrawBuffer& into);

    // Whether Draw() leaves the side in the framebuffer.
    bool UsesGL(const QelRenderSettings& settings, const QelDrawBuffer& into) const;

private:
    QelPicturePlace Trace(const QelGLView& view, const QelRenderSettings& settings,
                          QelDrawBuffer& into);

    const QelBoundRecord& fBound;
    const QelFramePlan& fPlan;
    const QelGLReadiness& fGL;
    const QelGLFrame* const fFrame;
    QelRaytracePass& fRaytracePass;
};
