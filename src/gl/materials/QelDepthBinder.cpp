/*
 * Runs the depth program with colour writes on only for k3DStyleDepth; the destructor turns them
 * on again for whatever is drawn next.
 */
#include "gl/materials/QelDepthBinder.h"

#include <GL/glew.h>

#include "gl/cache/QelGLCacher.h"

QelDepthBinder::QelDepthBinder(const QelPassInput& pass, const QelRenderMode& mode)
    : QelProgramBinder(pass, mode, pass.caches.Shaders().Depth()) {
    const GLboolean colored = mode.shading == k3DStyleDepth;
    glColorMask(colored, colored, colored, colored);
}

QelDepthBinder::~QelDepthBinder() { glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE); }
