// A call of the host's that draws nothing but controls: over the picture, or, with face ids as the
// style, into the item buffer.
#pragma once

#include <functional>
#include <span>

#include "gl/camera/QelGLCamera.h"
#include "overlay/QelOverlayInput.h"

class QelGLContextManager;
class QelGLOverlayRenderer;
struct RenderRecord;

// What the host's window shows, or one of several views side by side in it.
struct QelOverlayView {
    QelGLCamera camera;
    QelRect viewport;
    bool mirrored = false; // for viewers who look at the screen through a mirror
};

struct QelOverlayTools {
    QelGLContextManager& context;
    std::function<QelOverlayScenery(const QelOverlayView& view)> sceneryFor;
    bool showsNormals = false;
};

// The record gets the list of controls.
void QelDrawOverlayPass(QelGLOverlayRenderer& renderer, RenderRecord& record,
                        std::span<const QelOverlayView> views, const QelOverlayTools& tools);

// Call it before the renderer is deleted: the record must not keep the address of its list.
void QelWithdrawControls(QelGLOverlayRenderer& renderer, RenderRecord& record);
