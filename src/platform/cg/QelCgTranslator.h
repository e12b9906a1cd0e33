// Translates Cg programs to GLSL, which OpenGL compiles itself.
#pragma once

#include <string>
#include <string_view>

#include "platform/cg/QelGLSLWriter.h"

struct QelCgTranslation {
    std::string glsl;    // a whole shader with its version line; empty after a failure
    std::string listing; // what the compiler has to say, line by line
    std::map<std::string, std::string> inputs; // what OpenGL calls them, such as "gl_Vertex"

    explicit operator bool() const { return !glsl.empty(); }
};

// Translates one entry point of a text, which may have several. Vertex and fragment shaders fit
// together even if they were translated separately, since values pass between them in OpenGL's
// built-in variables. OpenGL can therefore also stand in for a missing one.
QelCgTranslation QelTranslateCg(std::string_view text, QelCgStage stage, const std::string& entry);

// The GLSL name of a parameter, such as "lights[2].position". Each stage has its own parameters,
// even if the names are the same.
std::string QelCgUniformName(QelCgStage stage, std::string_view parameter);
// The name of an input, such as "mesh.place", among those of a translation.
std::string QelCgInputName(std::string_view input);
// The same as above for a sampler in a struct, such as "lights[2].shadowMap".
std::string QelCgMemberSamplerName(QelCgStage stage, std::string_view parameter);
