#include "gl/context/objects/QelGLTexture.h"

#include <GL/glew.h>

#include "gl/context/objects/QelGLUploads.h"
#include "gl/errors/QelGLExceptions.h"

namespace {

QelGLObjectKind Kind(const char* label, GLenum target, GLenum bindingQuery) {
    return {label, target, bindingQuery, glGenTextures, glDeleteTextures};
}

// Gives the texture that is bound its storage. The one that was bound before comes back.
void Allocate(const QelGLObject& texture, GLenum internalFormat, int width, int height,
              GLint filter) {
    const GLuint before = texture.currentBinding();
    const GLenum target = texture.target();
    const GLenum format = internalFormat == GL_DEPTH_COMPONENT24 ? GL_DEPTH_COMPONENT : GL_BGRA;
    glBindTexture(target, texture.objectID());
    glTexImage2D(target, 0, static_cast<GLint>(internalFormat), width, height, 0, format,
                 GL_UNSIGNED_BYTE, nullptr);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_REPLACE);
    glTexParameteri(target, GL_TEXTURE_MIN_FILTER, filter);
    glTexParameteri(target, GL_TEXTURE_MAG_FILTER, filter);
    glTexParameteri(target, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(target, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glBindTexture(target, before);
}

} // namespace

QelGLTexture2D::QelGLTexture2D(uint32_t internalFormat, int width, int height)
    : QelGLObject(Kind("Texture2D", GL_TEXTURE_2D, GL_TEXTURE_BINDING_2D)),
      fWidth(width),
      fHeight(height) {
    Allocate(*this, internalFormat, width, height, GL_LINEAR);
    QelGLAssertNoError();
}

QelGLTextureRECT::QelGLTextureRECT(int width, int height)
    : QelGLObject(Kind("TextureRECT", GL_TEXTURE_RECTANGLE_ARB, GL_TEXTURE_BINDING_RECTANGLE_ARB)),
      fWidth(width),
      fHeight(height) {}

std::unique_ptr<QelGLTextureRECT> QelGLTextureRECT::Create(uint32_t internalFormat, int width,
                                                           int height) {
    glGetError(); // what was pending isn't about this texture
    std::unique_ptr<QelGLTextureRECT> texture(new QelGLTextureRECT(width, height));
    Allocate(*texture, internalFormat, width, height, GL_NEAREST);
    if (glGetError() != GL_NO_ERROR) return nullptr;
    QelGLLogStoredFormat("TextureRECT", *texture);
    return texture;
}
