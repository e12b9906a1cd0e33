// Draws the views of a picture one by one and mixes them in memory. Purely ray-traced pictures
// don't need it when the ray tracer's own camera can mix the views.
#pragma once

#include <vector>

#include "engine/views/QelCameraView.h"
#include "records/QelDrawBuffer.h"

class QelGLCamera;

// Made for one frame.
class QelViewComposer {
public:
    static bool IsNeededFor(const QelRenderSettings& settings, bool withGL);

    // `frame` is null without OpenGL.
    QelViewComposer(const QelBoundRecord& bound, const QelFramePlan& plan, QelGLFrame* frame,
                    QelCameraView& cameraView)
        : fBound(bound), fPlan(plan), fFrame(frame), fCameraView(cameraView) {}

    // The picture has bytes, also in a buffer for floats; but OpenGL fills no such buffer with a
    // lens sheet or with views side by side, and refuses one of 16 bits with QEL_ERROR_MEMORY.
    QelPicturePlace Draw(const QelGLCamera& camera, QelDrawBuffer& into);

private:
    // One of the views, in memory.
    struct Layer {
        QelPicturePlace place;
        QelDrawBuffer buffer;
    };
    Layer DrawLayer(const QelGLView& view);

    QelPicturePlace DrawMixed(const QelGLCamera& camera, QelDrawBuffer& into);
    // Ray traced in final quality, such a picture is finished after one call: its tiles aren't
    // those that the ray tracer knows, so the host couldn't be told which of them need more passes.
    bool IsRefined() const;
    QelPicturePlace DrawAllPasses(const QelGLCamera& camera, QelDrawBuffer& into);
    QelPicturePlace DrawSideBySide(const QelGLCamera& camera, QelDrawBuffer& into);

    const QelBoundRecord& fBound;
    const QelFramePlan& fPlan;
    QelGLFrame* const fFrame;
    QelCameraView& fCameraView;
    std::vector<uint8_t> fPixels; // of the layer
};
