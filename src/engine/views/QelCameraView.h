// Draws the scene through one camera: the whole of it, or one side of the cross-section after the
// other.
#pragma once

#include <functional>
#include <vector>

#include "engine/passes/QelDrawnStylePass.h"
#include "engine/passes/QelSidePass.h"
#include "gl/cut/QelCutSides.h"

// Made for one frame.
class QelCameraView {
public:
    // `frame` is null without OpenGL.
    QelCameraView(const QelBoundRecord& bound, const QelFramePlan& plan, const QelGLReadiness& gl,
                  QelGLFrame* frame, QelRaytracePass& raytracePass, QelDrawnStylePass& drawnStyles)
        : fBound(bound),
          fPlan(plan),
          fGL(gl),
          fFrame(frame),
          fSidePass(bound, plan, gl, frame, raytracePass),
          fDrawnStyles(drawnStyles) {}

    QelPicturePlace Draw(const QelGLView& view, QelDrawBuffer& into);

    // Whether further passes would add nothing to what was drawn, though the host wants some.
    bool IsFinishedEarly() const { return fSidePass.IsFinishedEarly(); }

private:
    // Whether the host has a picture below this one that a background would hide.
    bool LiesOverPicture() const;

    QelPicturePlace DrawSides(const QelGLView& view, QelDrawBuffer& into);

    // Calls `draw` with a view that sees enough for the blur before and behind the focus.
    using DrawView = std::function<QelPicturePlace(const QelGLView&)>;
    QelPicturePlace DrawThroughLens(const QelGLView& view, const DrawView& draw);
    bool HasLens(const QelGLCamera& camera) const;

    // Whether OpenGL draws one side of the cut, and the ray tracer, which has a lens of its own,
    // the other.
    bool IsMixed() const;

    // The sides come together where OpenGL draws, or in memory when it draws none of them.
    bool DrawsInFrame(const std::vector<QelCutSide>& sides, const QelDrawBuffer& into) const;
    QelPicturePlace DrawInFrame(QelGLView view, const QelCutSide& side, const QelDrawBuffer& tile);
    QelPicturePlace DrawOver(const QelGLView& view, const QelRenderSettings& settings,
                             QelDrawBuffer& picture);

    // For a drawn style: the graph as a whole, and the scene for one of its nodes.
    void DrawStyle(const QelGLView& view);
    // `state` is the frame's, with the settings that the node wants.
    void DrawForNode(const QelGLView& view, QelRenderState& state);

    const QelBoundRecord& fBound;
    const QelFramePlan& fPlan;
    const QelGLReadiness& fGL;
    QelGLFrame* const fFrame;
    QelSidePass fSidePass;
    QelDrawnStylePass& fDrawnStyles;
};
