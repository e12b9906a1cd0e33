#include "overlay/QelGLOverlayRenderer.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelAssert.h"
#include "base/QelXMLDocProvider.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/camera/QelGLGroundPlaneSlice.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelRectangle.h"
#include "overlay/QelMaterialTint.h"
#include "overlay/QelOverlayLights.h"
#include "overlay/QelOverlaySelection.h"
#include "overlay/controls/QelControlFrame.h"
#include "overlay/controls/QelMakeProjectionState.h"
#include "overlay/widgets/axis/QelAxisView.h"
#include "overlay/widgets/ground/QelGround.h"
#include "overlay/widgets/meshes/QelNormalsView.h"
#include "overlay/widgets/meshes/QelPathOutlines.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"

namespace {

// How far back a group of controls may lie. What stands on a surface of the scene has to win over
// it, the more so the more important it is.
constexpr double kControlDepth = 0.9999999;
constexpr double kGridDepth = 0.999999;
constexpr double kCageDepth = 0.999997;

// OpenGL as controls need it. All of it is put back.
class ControlState {
public:
    explicit ControlState(bool keys) : fAttributes(GL_ALL_ATTRIB_BITS) {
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
    }

private:
    const QelGLMatrixGuard fMatrices;
    const QelGLAttributeGuard fAttributes;
};

QelOverlayProjectionState ViewOf(const QelOverlayInput& input) {
    return QelMakeProjectionState(input.camera, input.state, input.overlay, input.viewport);
}

bool CanDraw(const QelOverlayInput& input) {
    return QEL_ASSERT(!input.overlay.displayListInvalid,
                      "We've decided to completely cut the overlays if the Display List is bad, it "
                      "should never make it here!") &&
           input.displayList.rootNode;
}

} // namespace

QelGLOverlayRenderer::QelGLOverlayRenderer(QelShaderProviderCallback loader) : fImages(loader) {
    QEL_ASSERT(loader, "Unable to initialize XML doc provider object!");
    QelXMLDocProvider files(loader);
    fStyles = QelReadControlStyles(loader ? files.GetDocument("oncanvascontrols.xml") : nullptr);
}

void QelGLOverlayRenderer::Render(const QelOverlayInput& input) {
    if (!CanDraw(input)) return;
    if (input.scenery.drawDepth) input.scenery.drawDepth();
    const QelOverlayProjectionState view = ViewOf(input);
    const QelControlFrame frame(view, fImages);
    const ControlState state(false);
    input.camera.LoadProjection();
    if (input.overlay.crosshairOnly)
        QelDrawCrosshair(frame);
    else
        DrawPicture(frame, input);
    QelGLErrorCheckpoint();
}

void QelGLOverlayRenderer::DrawPicture(const QelControlFrame& frame, const QelOverlayInput& input) {
    const QelOverlayState& overlay = input.overlay;
    const float size = Length(Extent(input.scene.globalBoundingBox));
    const auto found = QelFindOverlayLights(input.displayList, overlay);
    const QelOverlayLights lights(frame, fStyles, found, size, input.scenery.environmentTexture,
                                  input.state);

    if (QelOnlyImageBasedLightSelected(found)) DrawSurroundings(input);
    if (overlay.drawLights) lights.DrawUnselected();
    if (overlay.drawGroundPlane) DrawGround(frame, input);
    QelTintHoveredMaterial(input, fStyles.materialOverlay);
    glDepthRange(0, kCageDepth);
    QelDrawSelection(frame, fStyles);
    QelTintSelectedMaterials(input, fStyles.materialOverlay);
    glDepthRange(0, kControlDepth);
    QelDrawPathOutlines(frame);
    if (input.showsNormals) QelDrawNormals(input.displayList, size);
    lights.DrawSelected();
    if (!input.IsDrawnWithScene()) lights.DrawIcons();
    QelDrawHighlightBoundary(frame);
}

void QelGLOverlayRenderer::DrawSurroundings(const QelOverlayInput& input) const {
    if (input.scenery.drawSurroundings)
        input.scenery.drawSurroundings(fStyles.imageBasedLight.backgroundOpacity);
}

void QelGLOverlayRenderer::RenderGroundPlane(const QelOverlayInput& input) {
    if (!CanDraw(input)) return;
    const QelOverlayProjectionState view = ViewOf(input);
    const ControlState state(false);
    input.camera.LoadProjection();
    DrawGround(QelControlFrame(view, fImages), input);
    QelGLErrorCheckpoint();
}

void QelGLOverlayRenderer::DrawGround(const QelControlFrame& frame, const QelOverlayInput& input) {
    const auto ground = QelFindGround(input.camera, input.scene, input.state, input.print);
    if (!ground) return;
    const QelGLAttributeGuard depthRange(GL_VIEWPORT_BIT);
    const bool isLast = !input.IsDrawnWithScene();
    glDepthRange(0, isLast ? kGridDepth : 1);
    const QelGLGroundPlaneSlice slice =
        QelGLComputeGroundPlaneSlice(input.camera, ground->origin, ground->normal);
    fGrid.Draw(frame, *ground, slice, fStyles.groundPlane, isLast);

    const bool isPlate = ground->IsPrintPlate();
    const bool wanted = input.overlay.drawDimensionLabels;
    if (!wanted && !(isLast && (isPlate || input.overlay.onScreenOverlay))) return;
    // From below the plate would hide them, and without the ground they are all that is left.
    const bool overAll = (isPlate && ground->below) || slice.corners.empty();
    fLabels.Draw(frame, input.scene, input.state, ground->origin, overAll);
}

void QelGLOverlayRenderer::RenderCrosshair(const QelOverlayState& overlay,
                                           const QelRect& viewport) {
    QelSSEMatrix projection, modelview;
    glGetFloatv(GL_PROJECTION_MATRIX, projection.Data());
    glGetFloatv(GL_MODELVIEW_MATRIX, modelview.Data());
    const QelSSEMatrix toClip = projection * modelview;
    const std::optional<QelSSEMatrix> fromClip = Inverse(toClip);
    QEL_ASSERT(fromClip, "The projection matrix can't be inverted");
    if (!fromClip) return;

    QelOverlayProjectionState view = {};
    view.modelviewProjection = toClip;
    view.inverseModelviewProjection = *fromClip;
    view.viewport[2] = WidthOf(viewport);
    view.viewport[3] = HeightOf(viewport);
    view.overlayState = overlay;
    const ControlState state(false);
    glDisable(GL_DEPTH_TEST);
    QelDrawCrosshair(QelControlFrame(view, fImages));
    QelGLErrorCheckpoint();
}

void QelGLOverlayRenderer::RenderControlFaceIDs(const QelOverlayInput& input) {
    if (!CanDraw(input)) return;
    const QelOverlayProjectionState view = ViewOf(input);
    fControls.Begin(view);
    if (input.overlay.crosshairOnly) return;
    const QelControlFrame frame(view, fImages, &fControls);
    const ControlState state(true);
    input.camera.LoadProjection();

    const auto found = QelFindOverlayLights(input.displayList, input.overlay);
    const auto selected = std::ranges::find_if(found, &QelOverlayLight::selected);
    if (selected != found.end() && selected->light.type == kQelLightImageBased)
        frame.Register({.id = kQelCanvasDrag});
    const QelOverlayLights lights(frame, fStyles, found,
                                  Length(Extent(input.scene.globalBoundingBox)),
                                  input.scenery.environmentTexture, input.state);
    fAxisReport = QelDrawSelection(frame, fStyles);
    if (const auto report = lights.DrawSelected()) fAxisReport = report;
    if (!input.IsDrawnWithScene()) lights.DrawIcons();
    QelGLErrorCheckpoint();
}

std::optional<QelAxisDirections> QelGLOverlayRenderer::RenderAxisWidget(
    const QelOverlayState& overlay, const QelRenderState& state, const QelGLCamera& camera,
    const QelRect& viewport, bool keys) {
    const QelOverlayProjectionState view = QelMakeProjectionState(camera, state, overlay, viewport);
    QelCanvasControls numbers; // the faces need no records
    const QelControlFrame frame(view, fImages, keys ? &numbers : nullptr);
    const ControlState attributes(keys);
    glDepthMask(GL_TRUE);
    camera.LoadProjection();
    QelDrawAxisView(frame, camera, fStyles.axisWidget);
    QelGLErrorCheckpoint();
    if (!keys) return std::nullopt;
    return QelMeasureAxes(frame.screen.toClip * camera.GetObjectTransform(), frame.screen.width,
                          frame.screen.height);
}

void QelGLOverlayRenderer::ReleaseGLResources() {
    fImages.ReleaseAll();
    fGrid.Release();
}
