// The exceptions of the OpenGL code, and the checks that follow its calls. The engine catches both
// exceptions and goes on without OpenGL or without the pass.
#pragma once

#include <cstdint>
#include <exception>
#include <source_location>

// OpenGL can't be used, or refused something.
class ExceptionOGL : public std::exception {
public:
    // `message` must outlive the exception. The code is OpenGL's, 0 when it reported nothing.
    explicit ExceptionOGL(const char* message, uint32_t code = 0,
                          std::source_location where = std::source_location::current());

    const char* what() const noexcept override { return message; }

    const char* file;
    int line;
    const char* message;
    uint32_t code;
};

// A wrapper was used wrongly, or the driver gave out no name.
class InternalException : public std::exception {
public:
    InternalException(const char* condition, std::source_location where);

    const char* what() const noexcept override { return condition; }

    const char* file;
    int line;
    const char* condition; // what should have held
};

inline void QelGLRequire(bool holds, const char* condition,
                         std::source_location where = std::source_location::current()) {
    if (!holds) [[unlikely]]
        throw InternalException(condition, where);
}

// Both read one pending error. The first logs an assertion and goes on; the second throws
// ExceptionOGL, or reads nothing while OpenGL is known to be unusable.
void QelGLAssertNoError(std::source_location where = std::source_location::current());
void QelGLThrowOnError(std::source_location where = std::source_location::current());
