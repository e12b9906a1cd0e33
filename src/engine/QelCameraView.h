// Draws the scene through one camera: the whole of it, or what lies beyond the cross-section and
// then what lies before it.
#pragma once

#include <optional>
#include <vector>

#include "engine/QelSidePass.h"

// Made for one frame.
class QelCameraView {
public:
    // `frame` is null without OpenGL.
    QelCameraView(const QelBoundRecord& bound, const QelFramePlan& plan, const QelGLReadiness& gl,
                  const QelGLFrame* frame, QelRaytracePass& raytracePass)
        : fBound(bound), fFrame(frame), fSidePass(bound, plan, gl, frame, raytracePass) {}

    QelPicturePlace Draw(const QelGLView& view, QelDrawBuffer& into);

private:
    // What one block of settings shows.
    struct Side {
        const QelRenderSettings* settings;
        std::optional<float4> cut; // in eye space
    };
    // The farthest first.
    std::vector<Side> GetSides(const QelGLCamera& camera) const;

    QelPicturePlace DrawOver(const QelGLView& view, const QelRenderSettings& settings,
                             QelDrawBuffer& picture);

    const QelBoundRecord& fBound;
    const QelGLFrame* const fFrame;
    QelSidePass fSidePass;
};
