// Programs from GLSL texts. What the driver says about them goes to the log. While the marker file
// "save_qel_log.txt" exists, the texts of a failing program and the driver's report stay behind in
// the Documents folder; they do so too when the driver crashes on them.
#pragma once

#include <cstdint>
#include <optional>

// GL_VERTEX_SHADER or GL_FRAGMENT_SHADER. kQelGLNoObject when the text doesn't compile.
uint32_t QelGLSLCompileShader(uint32_t type, const char* source); // for clients

// 0 on failure. The shaders still belong to the caller, who may link them again.
uint32_t QelGLSLLinkProgram(uint32_t vertexShader, uint32_t fragmentShader); // for clients

// Both steps in one. kQelGLNoObject when the driver refuses the texts; nothing when it has no room
// for a program, which may change.
std::optional<uint32_t> QelGLSLCreateProgram(const char* vertexSource, const char* fragmentSource);

// The name is kQelGLNoObject afterwards; one that is so already stays.
void QelGLSLDeleteProgram(uint32_t* program);
