#include "overlay/controls/QelModelPicture.h"

#include <GL/glew.h>

#include "gl/context/QelGLGuards.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLNoObject.h"
#include "overlay/controls/QelControlShapes.h"
#include "records/controls/QelHostOffscreenBuffer.h"

namespace {

void DrawIntoBuffer(const QelHostOffscreenBuffer& buffer, const std::function<void()>& draw) {
    const QelGLFramebufferGuard framebuffer;
    const QelGLMatrixGuard matrices;
    const QelGLAttributeGuard attributes(GL_ALL_ATTRIB_BITS);
    glBindFramebufferEXT(GL_FRAMEBUFFER_EXT, buffer.framebufferID);
    if (!QelGLIsFramebufferComplete()) return;
    glViewport(0, 0, GLsizei(buffer.width), GLsizei(buffer.height));
    glDisable(GL_SCISSOR_TEST);
    glDepthRange(0, 1);
    glDepthMask(GL_TRUE);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    // Colours come out multiplied by their alpha, as edges need it when the picture gets smaller.
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    draw();
}

} // namespace

bool QelCanDrawModelPicture(const QelControlFrame& frame) {
    const QelHostOffscreenBuffer* buffer = frame.overlay.reusableSkerrowOffscreenBuffer;
    return !frame.IsHitTest() && buffer && buffer->framebufferID != kQelGLNoObject &&
           glIsFramebufferEXT(buffer->framebufferID) && glIsTexture(buffer->colorTextureID);
}

void QelDrawModelPicture(const QelControlFrame& frame, const float4& anchor, float pixels,
                         const std::function<void()>& draw) {
    const QelHostOffscreenBuffer& buffer = *frame.overlay.reusableSkerrowOffscreenBuffer;
    const auto square = QelGetConstantScreenSizeTransform(frame.screen, anchor, pixels);
    if (!square) return;
    DrawIntoBuffer(buffer, draw);

    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_TEXTURE_BIT);
    glBindTexture(GL_TEXTURE_2D, buffer.colorTextureID);
    glGenerateMipmapEXT(GL_TEXTURE_2D);
    glDisable(GL_DEPTH_TEST);
    glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE);
    QelControlShapes shapes(frame);
    shapes.AddImage({buffer.colorTextureID, int(buffer.width), int(buffer.height), true}, *square);
    shapes.DrawImages();
    QelGLErrorCheckpoint();
}
