#include "gl/passes/view/QelDrawScene.h"

#include <GL/glew.h>

#include <algorithm>

#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/context/QelGLSupports.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/meshes/QelDrawMesh.h"
#include "scene/displaylist/QelDLNodes.h"

namespace {

// Faces make room for the lines or dots over them, which reach half their width to each side.
void SetPolygonOffset(const QelRenderMode& mode, float size) {
    constexpr float kUnits = 4;
    if (!mode.pushedBack || mode.primitive != QelPrimitive::kTriangles) return;
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(std::max(size / 2, 1.0f), kUnits);
}

// Where the depth is read, lines need it and have hard borders.
bool DrawsSmoothLines(const QelRenderMode& mode, const QelPassInput& pass) {
    return mode.primitive == QelPrimitive::kLines && mode.smoothLines && !pass.target.depthIsRead;
}

// `size` is that of lines and points, in pixels.
void SetSizes(const QelRenderMode& mode, const QelPassInput& pass, float size) {
    const auto clampTo = [&](const float(&range)[2]) {
        return std::clamp(size, range[0], std::max(range[0], range[1]));
    };
    const QelGLSupports& supports = *pass.target.supports;
    glLineWidth(clampTo(supports.fAliasedLineWidthRange));
    glPointSize(clampTo(supports.fAliasedPointSizeRange));
    DrawsSmoothLines(mode, pass) ? glEnable(GL_LINE_SMOOTH) : glDisable(GL_LINE_SMOOTH);
}

} // namespace

QelScenePassState::QelScenePassState(const QelPassInput& pass, const QelRenderMode& mode)
    : fAttributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT | GL_POLYGON_BIT |
                  GL_LINE_BIT | GL_POINT_BIT | GL_CURRENT_BIT) {
    pass.view.camera->LoadProjection();
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    // Over a ray-traced picture, faces only cut out the lines behind them.
    if (mode.exactColors || mode.shading == k3DStyleRaytraceOverlay)
        glDisable(GL_BLEND);
    else
        pass.target.ApplyBlending();
    const float size = mode.size * pass.view.camera->GetScaleFactor();
    SetPolygonOffset(mode, size);
    SetSizes(mode, pass, size);
    // With depth, the soft end of a line would leave a gap in the line that it touches.
    if (DrawsSmoothLines(mode, pass)) glDepthMask(GL_FALSE);
}

void QelDrawScene(const QelPassInput& pass, const QelRenderMode& mode, const QelFaceFilter& filter,
                  QelMaterialBinder& materials) {
    const QelDisplayList* displayList = pass.scene.displayList;
    if (!displayList || !displayList->rootNode) return;

    const QelScenePassState state(pass, mode);
    for (const QelDrawItem& item : QelWalkScene(displayList->rootNode)) {
        if (item.onlyCatchesShadows || !filter.Wants(item)) continue;
        glLoadMatrixf(QelMeshToEye(pass.view, item).Data());
        QelDrawMesh(pass, mode, filter, item, materials);
        QelGLErrorCheckpoint();
    }
}
