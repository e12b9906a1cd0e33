#include "gl/QelGLDiagnostics.h"

#include <GL/gl.h>
#include <GL/glu.h>

#include "base/QelAssert.h"
#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "base/QelPaths.h"

constinit bool QelGLInitFailed = false;

void QelGLErrorCheckpoint(std::source_location where) {
    if (QelGLInitFailed) return;
    const int error = static_cast<int>(glGetError());
    if (error == GL_NO_ERROR) return;

    // The utility library has no name for this one. It comes up when the host's framebuffer is not
    // ready yet, so it is no assertion.
    constexpr int kInvalidFramebufferOperation = 0x506;
    const bool incomplete = error == kInvalidFramebufferOperation;
    const char* text = incomplete ? "Invalid Framebuffer Operation"
                                  : reinterpret_cast<const char*>(gluErrorString(error));
    QelLogPrint("GL ERROR at checkpoint at %s:%d, Error %d (0x%X) '%s'\n",
                QelFindFileName(where.file_name()), static_cast<int>(where.line()), error, error,
                text);
    if (!incomplete) QelAssertFailed(QEL_SOURCE_POSITION, "[ FALSE ]", "GL ERROR");
}

void QelLogGLMatrix(unsigned name) {
    float elements[16];
    glGetFloatv(name, elements);
    QelLogMatrix(elements);
}
