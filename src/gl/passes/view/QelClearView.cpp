#include "gl/passes/view/QelClearView.h"

#include <GL/glew.h>

#include "base/QelAssert.h"
#include "gl/context/QelGLContextManager.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/frame/QelGLTarget.h"
#include "gl/texturespace/QelUVMap.h"
#include "records/RenderRecord.h"

void QelClearView(const RenderRecord& record, const QelGLTarget& target) {
    const QelRenderState& state = record.renderState;
    const bool onScreen = !record.drawBuffer.pixels;
    if (onScreen) {
        // Neither the clearing nor wide lines may reach what the host shows beside it.
        glViewport(state.viewRect.left, state.viewRect.top, target.width, target.height);
        glScissor(state.viewRect.left, state.viewRect.top, target.width, target.height);
        glEnable(GL_SCISSOR_TEST);
    } else {
        QEL_ASSERT(
            target.width <= kQelOffscreenBufferSize && target.height <= kQelOffscreenBufferSize,
            "WARNING: viewport for offscreen rendering is outside of allocated offscreen buffer "
            "boundaries (junk pixels possible)",
            target.width, target.height);
        glViewport(0, 0, target.width, target.height);
        glDisable(GL_SCISSOR_TEST);
    }
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    glDepthRange(0, 1);
    // Texture space is laid over what the host has drawn there, and the controls over the picture.
    // In a view of the printer's room the depth of that picture is still there.
    const QelOverlayState& overlay = record.overlayState;
    if (onScreen && state.currentRenderSettings.projection == QEL_PROJECT_UV) return;
    if (overlay.overlayPass && overlay.printVolumeView) return;
    glClearDepth(1);
    if (state.currentRenderSettings.projection == QEL_PROJECT_UV && QelMakesNormalMap(state))
        glClearColor(0.49803921f, 0.49803921f, 1, 1); // flat
    else if (record.overlayState.printVolumeView)
        glClearColor(0.7f, 0.7f, 0.7f, 0);
    else
        glClearColor(0, 0, 0, target.keepsTransmittance ? 1 : 0);
    const bool keepsColors = overlay.overlayPass || (onScreen && !state.clearColorWithDepth);
    // The offscreen buffer may be larger than the picture.
    if (!onScreen) {
        glEnable(GL_SCISSOR_TEST);
        glScissor(0, 0, target.width, target.height);
    }
    glClear(keepsColors ? GL_DEPTH_BUFFER_BIT : GL_DEPTH_BUFFER_BIT | GL_COLOR_BUFFER_BIT);
    if (!onScreen) glDisable(GL_SCISSOR_TEST);
    QelGLErrorCheckpoint();
}
