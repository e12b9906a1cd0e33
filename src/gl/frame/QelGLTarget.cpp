#include "gl/frame/QelGLTarget.h"

#include <GL/glew.h>

void QelGLTarget::ApplyBlending(bool areMultiplied) const {
    glEnable(GL_BLEND);
    glBlendFuncSeparate(areMultiplied ? GL_ONE : GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA,
                        keepsTransmittance ? GL_ZERO : GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}
