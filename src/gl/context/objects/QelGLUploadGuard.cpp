#include "gl/context/objects/QelGLUploadGuard.h"

#include <GL/glew.h>

#include "gl/context/objects/QelGLUploads.h"

QelGLUploadGuard::QelGLUploadGuard(uint32_t target, uint32_t texture, int rowPixels)
    : fTarget(target) {
    glGetIntegerv(target == GL_TEXTURE_3D ? GL_TEXTURE_BINDING_3D : GL_TEXTURE_BINDING_2D,
                  &fBefore);
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, rowPixels);
    QelGLBindTexture(target, texture);
}

QelGLUploadGuard::~QelGLUploadGuard() {
    glPopClientAttrib();
    glBindTexture(fTarget, static_cast<GLuint>(fBefore));
}
