// Where OpenGL keeps what a Cg program marks with a semantic, such as "TEXCOORD1".
#pragma once

#include <cstdint>
#include <string>

enum class QelCgStage { kVertex, kFragment };

// A variable of OpenGL, or a part of one.
struct QelGLSLVariable {
    std::string name;
    uint32_t size = 4;
};

// `vector` counts on from the semantic's own number. The name is empty where the stage has no such
// input or output.
QelGLSLVariable QelFindSemantic(const std::string& semantic, uint32_t vector, QelCgStage stage,
                                bool isInput);
