// Draws the scene through one camera: the whole of it, or one side of the cross-section after the
// other.
#pragma once

#include <functional>
#include <vector>

#include "engine/passes/QelDrawnStylePass.h"
#include "engine/passes/QelPicturePlace.h"
#include "engine/passes/QelRaytracePass.h"
#include "engine/plan/QelPlanLayers.h"

// Made for one frame.
class QelCameraView {
public:
    // `frame` is null without OpenGL, which isn't usable then.
    QelCameraView(const QelBoundRecord& bound, const QelFramePlan& plan, const QelGLReadiness& gl,
                  QelGLFrame* frame, QelRaytracePass& raytracePass, QelDrawnStylePass& drawnStyles)
        : fBound(bound),
          fPlan(plan),
          fGL(gl),
          fFrame(frame),
          fRaytracePass(raytracePass),
          fDrawnStyles(drawnStyles) {}

    QelPicturePlace Draw(const QelGLView& view, QelDrawBuffer& into);

    // Whether the ray tracer has stood in for OpenGL. It does so quickly and at once: further
    // passes would add nothing to what was drawn, though the host wants some.
    bool IsFinishedEarly() const { return fIsFinishedEarly; }
    bool IsCancelled() const { return fRaytracePass.IsCancelled(); }
    void SetPass(const QelRenderShare& pass) { fRaytracePass.SetPass(pass); }

private:
    // Whether the host has a picture below this one that a background would hide.
    bool LiesOverPicture() const;

    using Layers = std::vector<QelLayer>;
    QelPicturePlace DrawLayers(const Layers& layers, const QelGLView& view, QelDrawBuffer& into);
    void DrawWithGL(const QelLayer& layer, const QelGLView& view);
    void DrawOutline(const QelLayer& layer, const QelPassInput& pass);
    void Trace(const QelLayer& layer, QelDrawBuffer& into);
    // Lays what it traces over OpenGL's frame, or over the picture in memory.
    void TraceOver(const QelLayer& layer, bool inFrame, QelDrawBuffer& below);

    // Calls `draw` with a view that sees enough for the blur before and behind the focus.
    void DrawThroughLens(const QelGLView& view, const std::function<void(const QelGLView&)>& draw);

    // For a drawn style: the graph as a whole, and the scene for one of its nodes.
    void DrawStyle(const QelGLView& view);
    // `state` is the frame's, with the settings that the node wants.
    void DrawForNode(const QelGLView& view, QelRenderState& state);

    const QelBoundRecord& fBound;
    const QelFramePlan& fPlan;
    const QelGLReadiness& fGL;
    QelGLFrame* const fFrame;
    QelRaytracePass& fRaytracePass;
    QelDrawnStylePass& fDrawnStyles;
    bool fIsFinishedEarly = false;
};
