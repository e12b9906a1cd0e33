// Draws the controls over the picture. Before each call, update the caches with the scene and clear
// the frame's view.
#pragma once

#include <functional>
#include <memory>

#include "engine/pixels/QelFrameTarget.h"
#include "gl/QelGLSupplementalRenderer.h"
#include "overlay/QelGLOverlayRenderer.h"

class QelGLContextManager;
struct QelBoundRecord;
struct QelGLFrame;
struct RenderRecord;

class QelControlsPass : public QelGLSupplementalRenderer {
public:
    // A call that draws nothing else: over the host's picture or into its item buffer.
    void Draw(const QelBoundRecord& bound, const QelGLCamera& camera, const QelGLFrame& frame,
              QelGLContextManager& context);

    // A view of the 3D printer's room: the plate, the scene on it, and the other controls.
    void DrawPrintVolume(const QelBoundRecord& bound, const QelGLCamera& camera,
                         const QelGLFrame& frame, const std::function<void()>& drawScene);

    // The ground over a picture that was drawn straight to the screen.
    void DrawGroundPlane(const QelBoundRecord& bound, const QelGLCamera& camera,
                         const QelGLFrame& frame);

    // The texture that the host paints, as `drawFaces` draws it. The numbers of the faces go into
    // the item buffer, a picture gets the cross-hair.
    void DrawTextureSpace(const QelBoundRecord& bound, const QelGLCamera& camera,
                          const QelGLFrame& frame, QelGLContextManager& context,
                          const std::function<void()>& drawFaces);

    // The host's axis widget alone. There may be no scene.
    void DrawAxisWidget(const QelBoundRecord& bound);

    void ReleaseGLResources() override;
    // Before the engine goes: the record must not keep the list of controls. It may be null.
    void Withdraw(RenderRecord* record);

private:
    QelGLOverlayRenderer& Renderer(const QelBoundRecord& bound);

    std::unique_ptr<QelGLOverlayRenderer> fRenderer;
};
