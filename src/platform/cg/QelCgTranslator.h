// Cg programs on this system: their text is translated to GLSL, which OpenGL compiles itself.
#pragma once

#include <string>
#include <string_view>
#include <vector>

enum class QelCgStage { kVertex, kFragment };

// The value that a parameter has until the program sets another. Vectors fill `values` in order.
struct QelCgDefault {
    std::string uniform;
    std::vector<float> values;
};

struct QelCgTranslation {
    std::string glsl;    // a whole shader with its version line; empty after a failure
    std::string listing; // what the compiler has to say, line by line
    std::vector<QelCgDefault> defaults;

    explicit operator bool() const { return !glsl.empty(); }
};

// Translates one entry of a text, which may hold several. Vertex and fragment shaders that were
// translated apart fit together, since what passes between them lies in OpenGL's own variables. So
// OpenGL can also stand in for a missing one.
QelCgTranslation QelTranslateCg(std::string_view text, QelCgStage stage, const std::string& entry);

// What GLSL calls a parameter of a translated text, such as "lights[2].position". Each stage has
// parameters of its own, even where the names are the same.
std::string QelCgUniformName(QelCgStage stage, std::string_view parameter);
