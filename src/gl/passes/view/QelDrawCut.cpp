#include "gl/passes/view/QelDrawCut.h"

#include <GL/glew.h>

#include <cmath>

#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/cut/QelGLCut.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/frame/QelGLTarget.h"
#include "gl/frame/QelGLView.h"
#include "gl/frame/QelSceneInput.h"
#include "gl/frame/QelStrokeMargin.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/frame/QelBoundRecord.h"
#include "scene/section/QelSectionOutline.h"
#include "scene/section/QelSectionSheet.h"
#include "scene/settings/QelCrossSection.h"

namespace {

// Pictures that are read as numbers, and those of texture space, show no cut. A volume shows its
// own.
bool ShowsCut(const QelSceneInput& scene) {
    const QelRenderSettings& settings = scene.state->currentRenderSettings;
    if (settings.projection != QEL_PROJECT_SCREEN || settings.face_style == k3DStyleFaceIDs)
        return false;
    if (settings.face_style == k3DStyleUnlitTexture && !settings.unlitOverride) return false;
    return !QelSceneIsVolume(scene.scene);
}

void DrawSheet(const std::array<QelVector3, 4>& corners, const QelRenderState& state) {
    const QelClipPlaneSettings& cut = state.clipPlane;
    // An overlay is blended into the ray-traced picture later, where its opacity counts again.
    const bool isOverlay = state.currentRenderSettings.face_style == k3DStyleRaytraceOverlay;
    const float opacity = isOverlay ? std::sqrt(cut.planeOpacity) : cut.planeOpacity;
    glColor4f(cut.planeColor.x, cut.planeColor.y, cut.planeColor.z, opacity);
    glBegin(GL_QUADS);
    for (const QelVector3& corner : corners)
        glVertex3f(corner.x, corner.y, corner.z);
    glEnd();
}

// Moves everything towards the eye, by some pixels' heights, and leaves it where it is seen.
QelSSEMatrix MoveNearer(const QelGLCamera& camera, float pixels) {
    const float gap = pixels * camera.GetPixelHeight(1);
    if (camera.IsOrthographic()) return QelSSEMatrix::Translation(0, 0, gap);
    return QelSSEMatrix::Scaling(1 - gap, 1 - gap, 1 - gap);
}

void DrawLines(const std::vector<QelSectionLine>& lines, const QelGLCamera& camera,
               const QelVector3& color, float width, GLenum depthTest) {
    if (lines.empty()) return;
    glLineWidth(width);
    glColor4f(color.x, color.y, color.z, 1);
    // The near side ends where the lines are, and would cover half their width. So they stand a
    // little in front of it.
    constexpr float kSteepest = 4; // of the near side against the picture
    glLoadMatrixf((MoveNearer(camera, kSteepest * width) * camera.GetModelViewMatrix()).Data());
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(depthTest);
    glDepthMask(GL_TRUE);
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glEnableClientState(GL_VERTEX_ARRAY);
    glVertexPointer(3, GL_FLOAT, sizeof(QelVector3), lines.data());
    glDrawArrays(GL_LINES, 0, GLsizei(2 * lines.size()));
    glPopClientAttrib();
}

void SetUpState(const QelGLTarget& target, bool showsDepth) {
    QelGLZeroState();
    target.ApplyBlending();
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    for (const GLenum feature : {GL_CLIP_PLANE0, GL_CULL_FACE, GL_LIGHTING, GL_LINE_SMOOTH})
        glDisable(feature);
    if (!showsDepth && !target.depthIsRead) return glDisable(GL_DEPTH_TEST);
    // In the depth buffer, which a lens reads too, the sheet is as solid as a mesh.
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_ALWAYS);
    glDepthMask(GL_TRUE);
}

void Draw(const QelSceneInput& scene, const QelGLView& view, const QelGLTarget& target,
          QelSectionOutline& outline, bool drawsPlane, GLenum depthTest) {
    const QelRenderState& state = *scene.state;
    const QelClipPlaneSettings& cut = state.clipPlane;
    const std::optional<float4> plane = QelGetCrossSectionPlane(state);
    if (!plane || !scene.scene || !ShowsCut(scene)) return;
    const auto sheet = QelGetSectionSheet(state, scene.scene->globalBoundingBox);
    if (!sheet) return;

    const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT |
                                         GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT | GL_LINE_BIT |
                                         GL_POLYGON_BIT | GL_VIEWPORT_BIT);
    const QelGLMatrixGuard matrices;
    view.camera->LoadProjection();
    SetUpState(target, state.currentRenderSettings.face_style == k3DStyleDepth ||
                           state.contextRenderSettings.face_style == k3DStyleDepth);
    const QelGLCut part(view);
    if (drawsPlane) DrawSheet(*sheet, state);
    if (cut.drawIntersection && scene.displayList) {
        const float width =
            QelGetCutLineWidth(state.currentRenderSettings) * view.camera->GetScaleFactor();
        const QelStrokeMargin margin(*view.camera, width);
        margin.Camera().LoadProjection();
        DrawLines(outline.Get(*scene.displayList, *plane), margin.Camera(), cut.intersectionColor,
                  width, depthTest);
    }
    QelGLAssertNoError();
}

} // namespace

void QelDrawCut(const QelSceneInput& scene, const QelGLView& view, const QelGLTarget& target,
                QelSectionOutline& outline) {
    Draw(scene, view, target, outline, scene.state->clipPlane.drawPlane, GL_ALWAYS);
}

void QelDrawCutOutline(const QelSceneInput& scene, const QelGLView& view, const QelGLTarget& target,
                       QelSectionOutline& outline) {
    QelGLView whole = view; // the outline lies where a half ends
    whole.cut.reset();
    Draw(scene, whole, target, outline, false, GL_LEQUAL);
}
