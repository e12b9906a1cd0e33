// Functions of Cg that the front end or GLSL lacks, or has with another meaning. The text goes in
// front of every program; QelRewriteCgCall() leads calls to them.
#pragma once

extern const char* const kQelCgLibrary;
