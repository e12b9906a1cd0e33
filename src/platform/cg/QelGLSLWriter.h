// Writes a compiled Cg program as GLSL 1.20, tied to OpenGL: parameters become separate uniforms,
// and what has a semantic is read from or written to the variable that fixed-function OpenGL uses
// for it.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/cg/QelCgSemantics.h"

struct QelGLSLNames {
    std::string prefix;                        // of all uniforms
    std::set<std::string> rectangles;          // samplers whose images are measured in texels
    std::map<std::string, std::string> states; // parameters that OpenGL keeps, and its names
    std::map<std::string, std::vector<double>> initialValues; // of parameters
};

struct QelGLSLText {
    std::string text; // with its version line
    std::map<std::string, std::string>
        inputs; // what OpenGL calls them, such as "gl_MultiTexCoord1"
};

// Throws spirv_cross::CompilerError for anything that GLSL 1.20 can't express.
QelGLSLText QelWriteGLSL(std::vector<uint32_t> spirv, QelCgStage stage, const QelGLSLNames& names);
