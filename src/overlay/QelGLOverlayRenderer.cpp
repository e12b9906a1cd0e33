#include "overlay/QelGLOverlayRenderer.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelAssert.h"
#include "base/QelXMLDocProvider.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLDiagnostics.h"
#include "gl/context/QelGLGuards.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "overlay/QelOverlayLights.h"
#include "overlay/QelOverlaySelection.h"
#include "overlay/controls/QelControlFrame.h"
#include "overlay/controls/QelMakeProjectionState.h"
#include "overlay/widgets/QelPathOutlines.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/print/QelPrintSettings.h"

namespace {

// How far back a group of controls may lie. What stands on a surface of the scene has to win over
// it, the more so the more important it is.
constexpr double kControlDepth = 0.9999999;
constexpr double kGridDepth = 0.999999;
constexpr double kCageDepth = 0.999997;

// OpenGL as controls need it. All of it is put back.
class ControlState {
public:
    ControlState(const QelGLCamera& camera, bool keys) : fAttributes(GL_ALL_ATTRIB_BITS) {
        QelGLZeroState();
        for (const GLenum feature : {GL_CULL_FACE, GL_LIGHTING, GL_CLIP_PLANE0, GL_LINE_SMOOTH})
            glDisable(feature);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_LEQUAL);
        // Keys hide each other and must never mix.
        glDepthMask(keys ? GL_TRUE : GL_FALSE);
        if (keys)
            glDisable(GL_BLEND);
        else
            glEnable(GL_BLEND);
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE);
        glDepthRange(0, kControlDepth);
        camera.LoadProjection();
    }

private:
    const QelGLMatrixGuard fMatrices;
    const QelGLAttributeGuard fAttributes;
};

float Diagonal(const QelScene& scene) { return Length(Extent(scene.globalBoundingBox)); }

bool CanDraw(const QelOverlayInput& input) {
    QEL_ASSERT(!input.overlay.displayListInvalid, "The display list must not be walked.");
    return !input.overlay.displayListInvalid && input.displayList.rootNode;
}

} // namespace

QelGLOverlayRenderer::QelGLOverlayRenderer(QelShaderProviderCallback loader) : fImages(loader) {
    QelXMLDocProvider files(loader);
    fStyles = QelReadControlStyles(loader ? files.GetDocument("oncanvascontrols.xml") : nullptr);
}

void QelGLOverlayRenderer::Render(const QelOverlayInput& input) {
    if (!CanDraw(input)) return;
    if (input.drawSceneDepth) input.drawSceneDepth();
    const QelOverlayProjectionState view =
        QelMakeProjectionState(input.camera, input.state, input.overlay);
    const QelControlFrame frame(view, fImages);
    const ControlState state(input.camera, false);
    if (input.overlay.crosshairOnly)
        QelDrawCrosshair(frame);
    else
        DrawPicture(frame, input);
    QelGLErrorCheckpoint();
}

void QelGLOverlayRenderer::DrawPicture(const QelControlFrame& frame, const QelOverlayInput& input) {
    const bool drawnWithScene = !input.drawSceneDepth;
    const auto found = QelFindOverlayLights(input.displayList, input.overlay);
    const QelOverlayLights lights(frame, fStyles, found, Diagonal(input.scene),
                                  input.environmentTexture, input.state);

    if (input.overlay.drawLights) lights.DrawUnselected();
    if (input.overlay.drawGroundPlane) {
        glDepthRange(0, drawnWithScene ? 1 : kGridDepth);
        fGrid.Draw(frame,
                   {input.camera, input.scene, input.state, input.print, fStyles.groundPlane},
                   !drawnWithScene);
        const bool printing = input.print && input.print->PrintVolume.x > 0;
        if (input.overlay.drawDimensionLabels || (printing && !drawnWithScene))
            fLabels.Draw(frame, input.scene, input.state,
                         printing ? input.scene.globalBoundingBox : input.state.initialBoundingBox);
    }
    glDepthRange(0, kCageDepth);
    fAxisReport = QelDrawSelection(frame, fStyles);
    glDepthRange(0, kControlDepth);
    QelDrawPathOutlines(frame);
    if (const auto report = lights.DrawSelected()) fAxisReport = report;
    if (!drawnWithScene) lights.DrawIcons();
    QelDrawHighlightBoundary(frame);
}

void QelGLOverlayRenderer::RenderControlFaceIDs(const QelOverlayInput& input) {
    if (!CanDraw(input)) return;
    const QelOverlayProjectionState view =
        QelMakeProjectionState(input.camera, input.state, input.overlay);
    fControls.Begin(view);
    const QelControlFrame frame(view, fImages, &fControls);
    const ControlState state(input.camera, true);
    glViewport(view.viewport[0], view.viewport[1], view.viewport[2], view.viewport[3]);

    const auto found = QelFindOverlayLights(input.displayList, input.overlay);
    const auto selected = std::ranges::find_if(found, &QelOverlayLight::selected);
    if (selected != found.end() && selected->light.type == kQelLightImageBased)
        frame.Register({.id = kQelCanvasDrag});
    const QelOverlayLights lights(frame, fStyles, found, Diagonal(input.scene),
                                  input.environmentTexture, input.state);
    fAxisReport = QelDrawSelection(frame, fStyles);
    if (const auto report = lights.DrawSelected()) fAxisReport = report;
    lights.DrawIcons();
    QelGLErrorCheckpoint();
}

void QelGLOverlayRenderer::ReleaseGLResources() {
    fImages.ReleaseAll();
    fGrid.Release();
}
