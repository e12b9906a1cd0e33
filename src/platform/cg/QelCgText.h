// The compiler's front end silently loses parts of a Cg text. These functions keep them.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

// The initial value of a parameter. Vectors fill `values` in order.
struct QelCgDefault {
    std::string uniform;
    std::vector<float> values;
    bool isInteger = false; // as OpenGL knows the parameter
};

// The same text, with other words for what the front end would get wrong.
std::string QelRewriteCg(std::string_view text);

// What parameters are when nobody sets them. The names of their uniforms begin with `prefix`. A
// value that isn't a number gets an error in the listing. `text` is preprocessed.
std::vector<QelCgDefault> QelFindCgDefaults(std::string_view text, std::string_view prefix,
                                            std::string* listing);

// Their images are measured in texels. `text` is preprocessed.
std::set<std::string> QelFindCgRectangleSamplers(std::string_view text);
