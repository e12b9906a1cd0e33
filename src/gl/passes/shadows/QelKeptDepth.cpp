#include "gl/passes/shadows/QelKeptDepth.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLExceptions.h"

namespace {

// Depths are only copied between buffers of one format.
GLenum FormatOfDepths(int framebuffer) {
    GLint depthBits = 0, stencilBits = 0, type = 0;
    glGetIntegerv(GL_DEPTH_BITS, &depthBits);
    glGetIntegerv(GL_STENCIL_BITS, &stencilBits);
    if (depthBits == 32)
        glGetFramebufferAttachmentParameteriv(GL_DRAW_FRAMEBUFFER,
                                              framebuffer ? GL_DEPTH_ATTACHMENT : GL_DEPTH,
                                              GL_FRAMEBUFFER_ATTACHMENT_COMPONENT_TYPE, &type);
    if (type == GL_FLOAT) return stencilBits > 0 ? GL_DEPTH32F_STENCIL8 : GL_DEPTH_COMPONENT32F;
    if (stencilBits > 0) return GL_DEPTH24_STENCIL8;
    if (depthBits == 32) return GL_DEPTH_COMPONENT32;
    return depthBits == 16 ? GL_DEPTH_COMPONENT16 : GL_DEPTH_COMPONENT24;
}

} // namespace

QelKeptDepth::QelKeptDepth() {
    glGetIntegerv(GL_VIEWPORT, fViewport);
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &fSource);
    const GLenum format = FormatOfDepths(fSource);
    const QelGLFramebufferGuard framebuffer;
    try {
        fDepth.emplace(format, fViewport[0] + fViewport[2], fViewport[1] + fViewport[3]);
        fFramebuffer.emplace();
        fFramebuffer->bind();
        fFramebuffer->attach(GL_DEPTH_ATTACHMENT_EXT, *fDepth);
        glDrawBuffer(GL_NONE);
        glReadBuffer(GL_NONE);
        QelGLRequire(QelGLIsFramebufferComplete(), "statusOkay(&eStatus)");
        Copy(fSource, int(fFramebuffer->objectID()));
        QelGLThrowOnError();
    } catch (const std::exception&) {
        QelLogPrint("Unseen things hide what lies behind them: the depths can't be copied.\n");
        fFramebuffer.reset();
    }
}

void QelKeptDepth::PutBack(const QelViewWindow& window) const {
    if (!fFramebuffer) return;
    const QelGLFramebufferGuard framebuffer;
    Copy(int(fFramebuffer->objectID()), fSource, window);
}

void QelKeptDepth::Copy(int from, int to, const QelViewWindow& window) const {
    const auto [x, y, width, height] = fViewport;
    const auto pixels = [](float fraction, int size) {
        return std::clamp(fraction, 0.0f, 1.0f) * float(size);
    };
    const int left = x + int(std::floor(pixels(window.x0, width)));
    const int right = x + int(std::ceil(pixels(window.x1, width)));
    const int bottom = y + int(std::floor(pixels(window.y0, height)));
    const int top = y + int(std::ceil(pixels(window.y1, height)));
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GLuint(from));
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, GLuint(to));
    glBlitFramebuffer(left, bottom, right, top, left, bottom, right, top, GL_DEPTH_BUFFER_BIT,
                      GL_NEAREST);
}
