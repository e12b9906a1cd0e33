#include "gl/errors/QelGLExceptions.h"

#include <GL/gl.h>

#include <string>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "gl/errors/QelGLDiagnostics.h"

ExceptionOGL::ExceptionOGL(const char* message, uint32_t code, std::source_location where)
    : file(QelFindFileName(where.file_name())),
      line(static_cast<int>(where.line())),
      message(message),
      code(code) {}

InternalException::InternalException(const char* condition, std::source_location where)
    : file(QelFindFileName(where.file_name())),
      line(static_cast<int>(where.line())),
      condition(condition) {}

void QelGLAssertNoError(std::source_location where) {
    if (glGetError() == GL_NO_ERROR) [[likely]]
        return;
    const std::string position =
        std::string(QelFindFileName(where.file_name())) + ":" + std::to_string(where.line()) + ": ";
    QelAssertFailed(position.c_str(), "[ glGetError() == GL_NO_ERROR ]", "OpenGL reports an error");
}

void QelGLThrowOnError(std::source_location where) {
    if (QelGLInitFailed) return;
    const GLenum error = glGetError();
    if (error == GL_NO_ERROR) [[likely]]
        return;
    const char* text = QelGLErrorText(error);
    QelLogPrint("GL ERROR at checkpoint at %s:%d, '%s'\n", QelFindFileName(where.file_name()),
                static_cast<int>(where.line()), text);
    throw ExceptionOGL(text, error, where);
}
