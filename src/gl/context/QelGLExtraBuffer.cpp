#include "gl/context/QelGLExtraBuffer.h"

#include <GL/glew.h>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/errors/QelGLExceptions.h"

QelGLExtraBuffer::Loan::~Loan() {
    if (fBuffer) fBuffer->fLent = false;
}

std::optional<QelGLExtraBuffer::Loan> QelGLExtraBuffer::Borrow(const QelGLTexture2D& depth) {
    QEL_ASSERT(!fLent, "The extra buffer is already in use");
    if (fLent || !Prepare(depth)) return std::nullopt;
    fLent = true;
    return Loan(this);
}

bool QelGLExtraBuffer::Prepare(const QelGLTexture2D& depth) {
    if (fColor && fDepthID == depth.objectID() && fColor->width() == depth.width() &&
        fColor->height() == depth.height())
        return true;
    Release();
    const QelGLFramebufferGuard framebuffer;
    try {
        fColor = std::make_unique<QelGLTexture2D>(GL_RGBA8, depth.width(), depth.height());
        fFramebuffer = std::make_unique<QelGLFramebuffer>();
        fFramebuffer->bind();
        fFramebuffer->attachTexture2D(*fColor);
        fFramebuffer->attach(GL_DEPTH_ATTACHMENT_EXT, depth);
        QelGLRequire(QelGLIsFramebufferComplete(), "statusOkay(&eStatus)");
    } catch (const InternalException&) {
        QelLogPrint("ERROR: Cannot acquire extra rendering buffer. Go ask Brann again.\n");
        Release();
        return false;
    }
    fDepthID = depth.objectID();
    return true;
}

void QelGLExtraBuffer::Release() {
    fFramebuffer.reset();
    fColor.reset();
    fDepthID = 0;
}

QelGLExtraBufferTarget::QelGLExtraBufferTarget(const QelGLExtraBuffer::Loan& loan)
    : fViewport(GL_VIEWPORT_BIT) {
    loan.framebuffer().bind();
    glViewport(0, 0, loan.color().width(), loan.color().height());
}
