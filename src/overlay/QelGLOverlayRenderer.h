// Draws the controls over the picture, and tells which control covers which pixels. It owns what
// they keep from frame to frame: images, styles and the list of controls that the host reads. An
// OpenGL context must be current for every call, the destructor included.
#pragma once

#include "gl/QelGLSupplementalRenderer.h"
#include "overlay/QelOverlayInput.h"
#include "overlay/controls/QelCanvasControls.h"
#include "overlay/controls/QelPNGResourceManager.h"
#include "overlay/styles/QelControlStyles.h"
#include "overlay/widgets/axis/QelAxisWidget.h"
#include "overlay/widgets/ground/QelGroundGrid.h"
#include "overlay/widgets/meshes/QelDimensionLabels.h"

class QelControlFrame;

class QelGLOverlayRenderer : public QelGLSupplementalRenderer {
public:
    // The host's resource loader gives the style file and the images.
    explicit QelGLOverlayRenderer(QelShaderProviderCallback loader);

    // Draws into the current framebuffer and viewport, over what is there.
    void Render(const QelOverlayInput& input);
    // Only the ground, whether the host asks for it or not.
    void RenderGroundPlane(const QelOverlayInput& input);
    // Only the cross-hair, where OpenGL's current matrices put it.
    void RenderCrosshair(const QelOverlayState& overlay, const QelRect& viewport);

    // Draws each control in its key into the current framebuffer, which must be clear; see
    // QelItemBuffer.h. Afterwards Controls() lists them.
    void RenderControlFaceIDs(const QelOverlayInput& input);
    const QelCanvasControlArray& Controls() const { return fControls.Array(); }
    QelCanvasControlArray& Controls() { return fControls.Array(); }

    // Where the last hit test found the handles of the selected object.
    const std::optional<QelAxisReport>& AxisReport() const { return fAxisReport; }

    // Draws only the host's axis widget, as the camera sees it. With `keys` it numbers the faces
    // and returns where the axes lie.
    std::optional<QelAxisDirections> RenderAxisWidget(const QelOverlayState& overlay,
                                                      const QelRenderState& state,
                                                      const QelGLCamera& camera,
                                                      const QelRect& viewport, bool keys);

    void ReleaseGLResources() override;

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
