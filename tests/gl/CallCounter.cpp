#include "tests/gl/CallCounter.h"

#include <GL/glew.h>
#include <dlfcn.h>

#include <utility>

namespace {

GLCalls calls;

// The driver's own function, which the one of the same name below hides.
template <typename Function>
Function Real(const char* name, Function) {
    return reinterpret_cast<Function>(dlsym(RTLD_NEXT, name));
}

PFNGLBUFFERDATAPROC realBufferData = nullptr;
PFNGLBUFFERSUBDATAPROC realBufferSubData = nullptr;
PFNGLCOMPILESHADERPROC realCompileShader = nullptr;
PFNGLTEXIMAGE3DPROC realTexImage3D = nullptr;

void CountBufferData(GLenum target, GLsizeiptr size, const void* data, GLenum usage) {
    ++calls.bufferData;
    realBufferData(target, size, data, usage);
}

void CountBufferSubData(GLenum target, GLintptr offset, GLsizeiptr size, const void* data) {
    ++calls.bufferData;
    realBufferSubData(target, offset, size, data);
}

void CountCompileShader(GLuint shader) {
    ++calls.compileShader;
    realCompileShader(shader);
}

void CountTexImage3D(GLenum target, GLint level, GLint internalFormat, GLsizei width,
                     GLsizei height, GLsizei depth, GLint border, GLenum format, GLenum type,
                     const void* pixels) {
    ++calls.texImage2D;
    realTexImage3D(target, level, internalFormat, width, height, depth, border, format, type,
                   pixels);
}

// GLEW loads its functions anew with each context.
template <typename Function>
void Hook(Function* current, Function* real, Function counting) {
    if (*current == counting) return;
    *real = *current;
    *current = counting;
}

} // namespace

extern "C" void glTexImage2D(GLenum target, GLint level, GLint internalFormat, GLsizei width,
                             GLsizei height, GLint border, GLenum format, GLenum type,
                             const void* pixels) {
    static const auto real = Real("glTexImage2D", &glTexImage2D);
    ++calls.texImage2D;
    real(target, level, internalFormat, width, height, border, format, type, pixels);
}

extern "C" void glTexSubImage2D(GLenum target, GLint level, GLint x, GLint y, GLsizei width,
                                GLsizei height, GLenum format, GLenum type, const void* pixels) {
    static const auto real = Real("glTexSubImage2D", &glTexSubImage2D);
    ++calls.texSubImage2D;
    real(target, level, x, y, width, height, format, type, pixels);
}

GLCalls TakeGLCalls() {
    Hook(&__glewBufferData, &realBufferData, &CountBufferData);
    Hook(&__glewBufferSubData, &realBufferSubData, &CountBufferSubData);
    Hook(&__glewCompileShader, &realCompileShader, &CountCompileShader);
    Hook(&__glewTexImage3D, &realTexImage3D, &CountTexImage3D);
    return std::exchange(calls, {});
}
