#include "engine/steps/QelSimpleVertexBufferRenderer.h"

#include <GL/glew.h>

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLSupports.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/materials/QelFaceCulling.h"
#include "gl/surface/QelHeadLight.h"
#include "records/QelDisplayList.h"
#include "scene/displaylist/QelDLNodes.h"

void QelSimpleVertexBufferRenderer::PreRender(const QelPassInput& pass) {
    constexpr float kGrey = 0.7f;
    pass.view.camera->LoadProjection();
    QelGLResetRasterState();
    pass.target.ApplyBlending(); // the faces are solid, but the host may read alpha the other way
    glEnable(GL_DEPTH_TEST);
    glColor3f(kGrey, kGrey, kGrey);
    QelSetHeadLight();
}

void QelSimpleVertexBufferRenderer::DoRender(const QelPassInput& pass) {
    const QelGLSupports& supports = *pass.target.supports;
    if (supports.fMinimalGLMode || !supports.fOpenGL20 || !supports.fVertexBufferObjects) return;
    const QelSSEMatrix projection = pass.view.camera->GetProjectionMatrix(QelViewPart::kTile);
    for (const QelDrawItem& item : QelWalkScene(pass.scene.displayList->rootNode)) {
        if (item.isVolume || !QelDLIsNodeVisible(item.node)) continue;
        const QelGLVertexBuffer* buffer = pass.caches.Geometry().Get(item);
        if (!buffer) continue; // the ground
        const QelSSEMatrix toEye = QelMeshToEye(pass.view, item);
        QelSetFrontFaces(projection * toEye);
        glLoadMatrixf(toEye.Data());
        buffer->DrawAll();
    }
}

void QelGLResetRasterState() {
    glEnable(GL_POLYGON_OFFSET_FILL);
    for (const GLenum state : {GL_POLYGON_SMOOTH, GL_POINT_SMOOTH, GL_LINE_SMOOTH, GL_ALPHA_TEST,
                               GL_MULTISAMPLE, GL_NORMALIZE, GL_LIGHTING, GL_BLEND})
        glDisable(state);
    glShadeModel(GL_SMOOTH);
    glDepthFunc(GL_LESS);
    glLineWidth(1);
    glPointSize(1);
}
