// Handles the calls in which the host wants only the controls: over its picture or, when the style
// is face ids, as keys in the item buffer.
#pragma once

#include <functional>
#include <span>

#include "gl/camera/QelGLCamera.h"
#include "overlay/QelOverlayInput.h"

class QelGLContextManager;
class QelGLOverlayRenderer;
struct RenderRecord;

// The picture in the host's window, or one of several side by side.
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

// Stores the list of controls in the record.
void QelDrawOverlayPass(QelGLOverlayRenderer& renderer, RenderRecord& record,
                        std::span<const QelOverlayView> views, const QelOverlayTools& tools);

// Only looks for the controls, whatever the style. Never throws: false, with the reason in the log,
// when the item buffer wasn't filled. For clients.
bool QelFindControls(QelGLOverlayRenderer& renderer, RenderRecord& record,
                     std::span<const QelOverlayView> views, const QelOverlayTools& tools);

// Call it before the renderer is deleted: the record must not keep the address of its list.
void QelWithdrawControls(QelGLOverlayRenderer& renderer, RenderRecord& record);
