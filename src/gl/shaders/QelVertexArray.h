// Values that OpenGL reads for each vertex by itself, such as places or colors.
#pragma once

#include <cstdint>
#include <string>

#include "gl/errors/QelGLNoObject.h"

struct QelVertexArray {
    int size = 4; // components
    uint32_t type = 0;
    int stride = 0;                   // in bytes; 0: they stand side by side
    uint32_t buffer = kQelGLNoObject; // none: they are in main memory
    const void* values = nullptr;     // there
};

// `variable` is GLSL's name for them, such as "gl_Vertex" or "gl_MultiTexCoord3". False if OpenGL
// has no array for it.
bool QelSetVertexArray(const std::string& variable, const QelVertexArray& array);
bool QelDisableVertexArray(const std::string& variable);
