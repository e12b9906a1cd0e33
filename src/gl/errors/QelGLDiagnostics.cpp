#include "gl/errors/QelGLDiagnostics.h"

#include <GL/gl.h>
#include <GL/glu.h>

#include "base/QelAssert.h"
#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "base/QelPaths.h"

constinit bool QelGLInitFailed = false;

namespace {
constexpr unsigned kInvalidFramebufferOperation = 0x506;
}

const char* QelGLErrorText(unsigned error) {
    // The utility library has no name for this one.
    if (error == kInvalidFramebufferOperation) return "Invalid Framebuffer Operation";
    const GLubyte* text = gluErrorString(error);
    return text ? reinterpret_cast<const char*>(text) : "Unknown error";
}

void QelGLErrorCheckpoint(std::source_location where) {
    if (QelGLInitFailed) return;
    const unsigned error = glGetError();
    if (error == GL_NO_ERROR) return;

    QelLogPrint("GL ERROR at checkpoint at %s:%d, Error %d (0x%X) '%s'\n",
                QelFindFileName(where.file_name()), static_cast<int>(where.line()), error, error,
                QelGLErrorText(error));
    // The host's framebuffer may not be ready yet, which is no fault.
    QEL_ASSERT(error == kInvalidFramebufferOperation, "OpenGL reports an error");
}

void QelLogGLMatrix(unsigned name) {
    float elements[16];
    glGetFloatv(name, elements);
    QelLogMatrix(elements);
}
