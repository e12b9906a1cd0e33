// Draws the views of a picture one by one and mixes them in memory. Most purely ray-traced pictures
// don't need it: the ray tracer's own cameras mix the views.
#pragma once

#include <optional>
#include <vector>

#include "engine/views/QelCameraView.h"
#include "records/QelDrawBuffer.h"

class QelGLCamera;

// Made for one frame.
class QelViewComposer {
public:
    // `frame` is null without OpenGL.
    QelViewComposer(const QelBoundRecord& bound, const QelFramePlan& plan, QelGLFrame* frame,
                    QelCameraView& cameraView)
        : fBound(bound), fPlan(plan), fFrame(frame), fCameraView(cameraView) {}

    // The picture has bytes, also in a buffer for floats. One of 16 bits is refused with
    // QEL_ERROR_MEMORY.
    QelPicturePlace Draw(const QelGLCamera& camera, QelDrawBuffer& into);

private:
    // One of the views, in memory; none when there is nothing to draw.
    std::optional<QelDrawBuffer> DrawView(const QelGLView& view);

    QelPicturePlace DrawMixed(const QelGLCamera& camera, QelDrawBuffer& into);
    void TakeView(QelDrawBuffer& picture, const QelDrawBuffer& view, const QelViewNumber& number);
    // Ray traced in final quality, such a picture is finished after one call: its tiles aren't
    // those that the ray tracer knows, so the host couldn't be told which of them need more passes.
    bool IsRefined() const;
    QelPicturePlace DrawAllPasses(const QelGLCamera& camera, QelDrawBuffer& into);
    QelPicturePlace DrawSideBySide(const QelGLCamera& camera, QelDrawBuffer& into);

    const QelBoundRecord& fBound;
    const QelFramePlan& fPlan;
    QelGLFrame* const fFrame;
    QelCameraView& fCameraView;
    std::vector<uint8_t> fPixels;    // of the view
    std::vector<uint8_t> fOpacities; // of an Alioscopy screen's colours
};
