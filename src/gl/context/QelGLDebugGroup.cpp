#include "gl/context/QelGLDebugGroup.h"

#include <GL/glew.h>

#include <cstring>

QelGLDebugGroup::QelGLDebugGroup(const char* name) {
    constexpr size_t kLongest = 255; // every driver takes as much
    if (GLEW_KHR_debug)
        glPushDebugGroup(GL_DEBUG_SOURCE_APPLICATION, 0, GLsizei(strnlen(name, kLongest)), name);
}

QelGLDebugGroup::~QelGLDebugGroup() {
    if (GLEW_KHR_debug) glPopDebugGroup();
}
