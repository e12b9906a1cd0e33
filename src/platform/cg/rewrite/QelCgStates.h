// What a Cg text reads from OpenGL by itself, such as "matrix.modelview.inverse".
#pragma once

#include <string>
#include <string_view>

// Its name in GLSL; empty if there is no such thing. Matrices come with their rows as columns, like
// all matrices of a translated program.
std::string QelFindCgState(std::string_view path);

// Whether a path may begin like this.
bool QelBeginsCgState(std::string_view start);
