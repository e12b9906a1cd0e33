// Draws the controls over the picture, and finds out which of them lies where. It owns what they
// keep from frame to frame: images, styles and the list of controls that the host reads. A context
// must be current for all of it, the destructor included.
#pragma once

#include "overlay/QelOverlayInput.h"
#include "overlay/controls/QelCanvasControls.h"
#include "overlay/controls/QelPNGResourceManager.h"
#include "overlay/styles/QelControlStyles.h"
#include "overlay/widgets/axis/QelAxisWidget.h"
#include "overlay/widgets/ground/QelGroundGrid.h"
#include "overlay/widgets/meshes/QelDimensionLabels.h"

class QelControlFrame;

class QelGLOverlayRenderer {
public:
    // The host's resource loader gives the style file and the images.
    explicit QelGLOverlayRenderer(QelShaderProviderCallback loader);

    // Into what is bound now, with blending over what is there. The viewport must be set.
    void Render(const QelOverlayInput& input);
    // Only the ground, whether the host asks for it or not.
    void RenderGroundPlane(const QelOverlayInput& input);
    // Only the cross-hair, where OpenGL's current matrices put it.
    void RenderCrosshair(const QelOverlayState& overlay, const QelRect& viewport);

    // The controls in their keys, into what is bound now, which must be cleared; see
    // QelItemBuffer.h. Controls() lists them afterwards.
    void RenderControlFaceIDs(const QelOverlayInput& input);
    const QelCanvasControlArray& Controls() const { return fControls.Array(); }
    QelCanvasControlArray& Controls() { return fControls.Array(); }

    // Where the handles of the selected object lay in the last picture or hit test.
    const std::optional<QelAxisReport>& AxisReport() const { return fAxisReport; }

    // In place of all that: the host's axis widget alone, as the camera sees it. With `keys` its
    // faces are numbered, and the answer tells where the axes lie.
    std::optional<QelAxisDirections> RenderAxisWidget(const QelOverlayState& overlay,
                                                      const QelRenderState& state,
                                                      const QelGLCamera& camera,
                                                      const QelRect& viewport, bool keys);

    void ReleaseGLResources();

private:
    void DrawPicture(const QelControlFrame& frame, const QelOverlayInput& input);
    void DrawSurroundings(const QelOverlayInput& input) const;
    void DrawGround(const QelControlFrame& frame, const QelOverlayInput& input);

    QelPNGResourceManager fImages;
    QelControlStyles fStyles;
    QelCanvasControls fControls;
    QelGroundGrid fGrid;
    QelDimensionLabels fLabels;
    std::optional<QelAxisReport> fAxisReport;
};
