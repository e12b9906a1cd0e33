#include "gl/context/objects/QelGLFramebuffer.h"

#include <GL/glew.h>

#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "gl/context/objects/QelGLTexture.h"
#include "gl/errors/QelGLExceptions.h"

// ---- Renderbuffers

QelGLRenderbuffer::QelGLRenderbuffer(uint32_t internalFormat, int width, int height)
    : QelGLObject({"Renderbuffer", GL_RENDERBUFFER_EXT, GL_RENDERBUFFER_BINDING_EXT,
                   glGenRenderbuffersEXT, glDeleteRenderbuffersEXT}),
      fInternalFormat(internalFormat),
      fWidth(width),
      fHeight(height) {
    glBindRenderbufferEXT(target(), objectID());
    QelGLThrowOnError();
    glRenderbufferStorageEXT(target(), internalFormat, width, height);
    QelGLThrowOnError();
    glBindRenderbufferEXT(target(), 0);
    QelGLAssertNoError();
}

uint32_t QelGLRenderbuffer::attachment() const {
    switch (fInternalFormat) {
        case GL_STENCIL_INDEX1_EXT:
        case GL_STENCIL_INDEX4_EXT:
        case GL_STENCIL_INDEX8_EXT:
        case GL_STENCIL_INDEX16_EXT:
            return GL_STENCIL_ATTACHMENT_EXT;
        case GL_DEPTH_COMPONENT:
        case GL_DEPTH_COMPONENT16:
        case GL_DEPTH_COMPONENT24:
        case GL_DEPTH_COMPONENT32:
        case GL_DEPTH_STENCIL_EXT:
            return GL_DEPTH_ATTACHMENT_EXT;
        default:
            return GL_COLOR_ATTACHMENT0_EXT;
    }
}

// ---- Framebuffers

QelGLFramebuffer::QelGLFramebuffer()
    : QelGLObject({"Framebuffer", GL_FRAMEBUFFER_EXT, GL_FRAMEBUFFER_BINDING_EXT,
                   glGenFramebuffersEXT, glDeleteFramebuffersEXT}) {}

void QelGLFramebuffer::bind() const {
    glBindFramebufferEXT(target(), objectID());
    QelGLAssertNoError();
}

void QelGLFramebuffer::attach(uint32_t attachment, const QelGLObject& object) const {
    if (object.target() == GL_RENDERBUFFER_EXT)
        glFramebufferRenderbufferEXT(target(), attachment, object.target(), object.objectID());
    else
        glFramebufferTexture2DEXT(target(), attachment, object.target(), object.objectID(), 0);
}

void QelGLFramebuffer::unbind() const {
    QelGLRequire(isBound(), "isBound()");
    glBindFramebufferEXT(target(), 0);
    QelGLAssertNoError();
}

void QelGLFramebuffer::attachRenderbuffer(const QelGLRenderbuffer& buffer) const {
    QelGLRequire(isBound(), "isBound()");
    const uint32_t attachment = buffer.attachment();
    QelGLRequire(attachment == GL_COLOR_ATTACHMENT0_EXT || attachment == GL_DEPTH_ATTACHMENT_EXT,
                 "b && ((b->attachment() == GL_COLOR_ATTACHMENT0_EXT) || (b->attachment() == "
                 "GL_DEPTH_ATTACHMENT_EXT))");
    attach(attachment, buffer);
    QelGLRequire(QelGLIsFramebufferComplete(), "statusOkay(&eStatus)");
    QelGLAssertNoError();
}

void QelGLFramebuffer::attachTexture2D(const QelGLTexture2D& texture) const {
    QelGLRequire(!texture.isBound(), "t && !t->isBound()");
    AttachTexture(texture);
}

void QelGLFramebuffer::attachTextureRECT(const QelGLTextureRECT& texture) const {
    QelGLRequire(!texture.isBound(), "tr && !tr->isBound()");
    AttachTexture(texture);
}

void QelGLFramebuffer::AttachTexture(const QelGLObject& texture) const {
    QelGLRequire(isBound(), "isBound()");
    attach(GL_COLOR_ATTACHMENT0_EXT, texture);
    QelGLRequire(QelGLIsFramebufferComplete(), "statusOkay(&eStatus)");
    QelGLAssertNoError();
}

void QelGLFramebuffer::detachRenderbuffer(const QelGLRenderbuffer& buffer) const {
    QelGLRequire(isBound(), "isBound()");
    glFramebufferRenderbufferEXT(target(), buffer.attachment(), buffer.target(), 0);
    QelGLAssertNoError();
}

void QelGLFramebuffer::detachTexture2D() const {
    QelGLRequire(isBound(), "isBound()");
    glFramebufferTexture2DEXT(target(), GL_COLOR_ATTACHMENT0_EXT, GL_TEXTURE_2D, 0, 0);
    QelGLAssertNoError();
}

bool QelGLIsFramebufferComplete() {
    const GLenum status = glCheckFramebufferStatusEXT(GL_FRAMEBUFFER_EXT);
    QelGLAssertNoError();
    if (status == GL_FRAMEBUFFER_COMPLETE_EXT) return true;
    QelLogPrint("--- !!!FBO ERROR!!!: ");
    QelLogFramebufferStatus(status);
    return false;
}
