#include "gl/volume/QelVolumeBoxes.h"

#include <GL/glew.h>

#include <algorithm>

#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/frame/QelStrokeMargin.h"
#include "gl/meshes/QelDrawMeshBox.h"
#include "scene/settings/QelCrossSection.h"

namespace {

void DrawFaces(const QelGLCamera& camera, std::span<const QelPlacedBox> boxes) {
    const QelGLMatrixGuard matrices;
    QelGLZeroState();
    for (const GLenum feature : {GL_BLEND, GL_CLIP_PLANE0, GL_CULL_FACE, GL_LIGHTING})
        glDisable(feature);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    glDepthMask(GL_TRUE);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    for (const auto& [box, toWorld] : boxes) {
        camera.LoadProjection();
        glMultMatrixf(toWorld.Data());
        QelDrawBoxSides(box);
    }
}

} // namespace

void QelDrawVolumeEdges(const QelGLCamera& camera, std::span<const QelPlacedBox> boxes,
                        const QelVolumeStroke& stroke, const std::optional<float4>& plane) {
    const QelGLAttributeGuard attributes(GL_CURRENT_BIT | GL_ENABLE_BIT | GL_LINE_BIT |
                                         GL_TRANSFORM_BIT | GL_DEPTH_BUFFER_BIT);
    const QelGLMatrixGuard matrices;
    QelGLZeroState();
    glDisable(GL_BLEND);
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_TRUE);
    const float width = std::max(stroke.width * camera.GetScaleFactor(), 1.0f);
    const QelStrokeMargin margin(camera, width);
    glLineWidth(width);
    glColor4f(stroke.color.x, stroke.color.y, stroke.color.z, 0);
    for (const auto& [box, toWorld] : boxes) {
        margin.Camera().LoadProjection();
        if (plane) {
            const double equation[] = {plane->x, plane->y, plane->z, plane->w};
            glClipPlane(GL_CLIP_PLANE0, equation);
            glEnable(GL_CLIP_PLANE0);
        }
        glMultMatrixf(toWorld.Data());
        QelDrawBoxLines(box);
        glDisable(GL_CLIP_PLANE0);
        if (plane && stroke.showsCut) QelDrawBoxCut(box, QelTransformPlane(*plane, toWorld));
    }
}

void QelDrawVolumeDepth(const QelGLCamera& camera, std::span<const QelPlacedBox> boxes) {
    const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT |
                                         GL_POLYGON_BIT);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    DrawFaces(camera, boxes);
}

void QelDrawVolumeIDs(const QelGLCamera& camera, std::span<const QelPlacedBox> boxes) {
    const QelGLAttributeGuard attributes(GL_CURRENT_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT |
                                         GL_POLYGON_BIT | GL_COLOR_BUFFER_BIT);
    glColor4f(0, 0, 0, 1);
    DrawFaces(camera, boxes);
}
