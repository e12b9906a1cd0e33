// glslang's HLSL front end reads most of a Cg text, but refuses some of it and silently drops
// other parts. This writes the same program in words that it understands.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

// The initial value of a parameter is a constant of its own, with this in front of its name.
inline constexpr std::string_view kQelInitialValue = "qelInitial_";

struct QelRewrittenCg {
    std::string text;
    std::string error;                         // a listing; the text can't be compiled then
    std::set<std::string> rectangles;          // samplers whose images are measured in texels
    std::map<std::string, std::string> states; // parameters that OpenGL keeps, and its names
};

// `text` is preprocessed. The parameters of the entry function become those of the program.
QelRewrittenCg QelRewriteCg(std::string_view text, std::string_view entry);
