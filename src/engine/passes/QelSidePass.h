// Draws one block of render settings through one camera, with OpenGL or with the ray tracer.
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

    QelPicturePlace Draw(const QelGLView& view, const QelRenderSettings& settings,
                         QelDrawBuffer& into);

    // Whether Draw() leaves the side in the framebuffer.
    bool UsesGL(const QelRenderSettings& settings, const QelDrawBuffer& into) const;

    // Whether the ray tracer has stood in for OpenGL. It does so quickly and at once: from then on
    // the frame is at interactive quality, and further passes would add nothing.
    bool IsFinishedEarly() const { return fIsFinishedEarly; }

private:
    int Quality() const; // QelRenderQuality
    QelPicturePlace StandInForGL(const QelGLView& view, const QelRenderSettings& settings,
                                 QelDrawBuffer& into);
    QelPicturePlace Trace(const QelGLView& view, const QelRenderSettings& settings,
                          QelDrawBuffer& into);

    const QelBoundRecord& fBound;
    const QelFramePlan& fPlan;
    const QelGLReadiness& fGL;
    const QelGLFrame* const fFrame;
    QelRaytracePass& fRaytracePass;
    bool fIsFinishedEarly = false;
};
