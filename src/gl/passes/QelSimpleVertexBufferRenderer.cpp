#include "gl/passes/QelSimpleVertexBufferRenderer.h"

#include <GL/glew.h>

#include <exception>

#include "base/QelLog.h"
#include "gl/cache/QelGeometryStore.h"
#include "gl/context/QelGLGuards.h"
#include "gl/context/QelGLSupports.h"
#include "gl/frame/QelDrawItem.h"
#include "records/QelDisplayList.h"
#include "scene/displaylist/QelDLNodes.h"

QelErrorCode QelSimpleVertexBufferRenderer::Draw(const QelDisplayList* displayList,
                                                 const QelGLSupports& supports,
                                                 QelGeometryStore& geometry) {
    if (fIsBroken || !displayList || !displayList->rootNode) return QEL_ERROR_MEMORY;
    if (supports.fMinimalGLMode || !supports.fOpenGL20 || !supports.fVertexBufferObjects)
        return QEL_ERROR_NONE;
    const QelGLMatrixGuard matrices;
    glMatrixMode(GL_MODELVIEW);
    try {
        for (const QelDrawItem& item : QelWalkScene(displayList->rootNode)) {
            if (item.mesh->isVolume || !QelDLIsNodeVisible(item.node)) continue;
            const QelGLVertexBuffer* buffer = geometry.Get(item);
            if (!buffer) continue; // the ground
            glPushMatrix();
            glMultMatrixf(item.transform.m);
            buffer->DrawAll();
            glPopMatrix();
        }
    } catch (const std::exception& exception) {
        QelLogPrint("Caching vertex buffers threw - probably all out of memory... (%s)\n",
                    exception.what());
        fIsBroken = true;
        return QEL_ERROR_MEMORY;
    }
    return QEL_ERROR_NONE;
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
