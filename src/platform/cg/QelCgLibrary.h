// Functions of Cg that the front end or GLSL lacks, or has with another meaning. The text goes in
// front of every program; QelRewriteCgCall() leads calls to them.
#pragma once

#include <set>
#include <string>

// Without the products of matrices that the program has itself: "float4x4,float4x3".
std::string QelWriteCgLibrary(const std::set<std::string>& ownProducts);
