// Draws the scene through one camera: the whole of it, or what lies beyond the cross-section and
// then what lies before it.
#pragma once

#include <optional>
#include <vector>

#include "engine/QelSidePass.h"

// Made for one frame.
class QelCameraView {
public:
    QelCameraView(const QelBoundRecord& bound, const QelFramePlan& plan, const QelGLReadiness& gl,
                  QelRaytracePass& raytracePass)
        : fBound(bound), fSidePass(bound, plan, gl, raytracePass) {}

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
    QelSidePass fSidePass;
};
