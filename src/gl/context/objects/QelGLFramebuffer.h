// Framebuffers, and the buffers without a texture that they may draw into. Wrong use throws
// InternalException.
#pragma once

#include "gl/context/objects/QelGLObject.h"

class QelGLTexture2D;
class QelGLTextureRECT;

class QelGLRenderbuffer : public QelGLObject {
public:
    // Throws ExceptionOGL when the driver has no memory for it.
    QelGLRenderbuffer(uint32_t internalFormat, int width, int height);

    uint32_t attachment() const; // colour, depth or stencil, as its format asks
    int width() const { return fWidth; }
    int height() const { return fHeight; }

private:
    uint32_t fInternalFormat;
    int fWidth, fHeight;
};

class QelGLFramebuffer : public QelGLObject {
public:
    QelGLFramebuffer();

    void bind() const;
    void unbind() const; // leaves the window's own framebuffer

    // The framebuffer must be bound, the textures mustn't. A colour texture or buffer goes first.
    void attachRenderbuffer(const QelGLRenderbuffer& buffer) const;
    void attachTexture2D(const QelGLTexture2D& texture) const;
    // For clients, as the two below.
    void attachTextureRECT(const QelGLTextureRECT& texture) const;
    void detachRenderbuffer(const QelGLRenderbuffer& buffer) const;
    void detachTexture2D() const;
    // As OpenGL does it, without any check.
    void attach(uint32_t attachment, const QelGLObject& object) const;

private:
    void AttachTexture(const QelGLObject& texture) const;
};

// Whether the bound framebuffer can be drawn into. The log tells why not.
bool QelGLIsFramebufferComplete();
