#include "gl/frame/QelGLTarget.h"

#include <GL/glew.h>

void QelGLTarget::ApplyBlending() const {
    glEnable(GL_BLEND);
    if (keepsTransmittance)
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
    else
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}
