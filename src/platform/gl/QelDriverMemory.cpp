#include "platform/gl/QelDriverMemory.h"

#include <GL/gl.h>
#include <malloc.h>

#include <cstring>

void QelGLKeepDriverMemory() {
    const GLubyte* renderer = glGetString(GL_RENDERER);
    if (!renderer || !std::strstr(reinterpret_cast<const char*>(renderer), "llvmpipe")) return;
    constexpr int kMegabyte = 1 << 20;
    // The driver draws whenever 36 megabytes are full, and goes on collecting meanwhile.
    mallopt(M_TRIM_THRESHOLD, 128 * kMegabyte);
    // The C library raises this to as much by itself, but no longer once the other one is set.
    mallopt(M_MMAP_THRESHOLD, 32 * kMegabyte);
}
