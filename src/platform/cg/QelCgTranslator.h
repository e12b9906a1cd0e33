// Translates Cg programs to GLSL, which OpenGL compiles itself.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/cg/QelCgText.h"

enum class QelCgStage { kVertex, kFragment };

struct QelCgTranslation {
    std::string glsl;    // a whole shader with its version line; empty after a failure
    std::string listing; // what the compiler has to say, line by line
    std::vector<QelCgDefault> defaults;

    explicit operator bool() const { return !glsl.empty(); }
};

// Translates one entry point of a text, which may have several. Vertex and fragment shaders fit
// together even if they were translated separately, since values pass between them in OpenGL's
// built-in variables. OpenGL can therefore also stand in for a missing one.
QelCgTranslation QelTranslateCg(std::string_view text, QelCgStage stage, const std::string& entry);

// The GLSL name of a parameter, such as "lights[2].position". Each stage has its own parameters,
// even if the names are the same.
std::string QelCgUniformName(QelCgStage stage, std::string_view parameter);
