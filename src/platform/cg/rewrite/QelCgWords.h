// Single words of a Cg text, and what the front end or GLSL calls them.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Of a type, a variable, a member or a function that isn't called here.
std::string QelRewriteCgWord(std::string_view word);

// Whether a function of Cg has its text in QelCgLibrary.h.
bool QelIsInCgLibrary(std::string_view function);

// Of a function that is called. `isOwn`: the text defines it itself.
std::string QelRewriteCgCall(std::string_view function, bool isOwn);

// The type of what OpenGL stores: parameters and members of structs.
std::string QelRewriteCgStoredType(const std::string& type);

bool QelIsCgQualifier(std::string_view word);
bool QelIsCgSampler(std::string_view type);
bool QelIsCgMatrix(std::string_view type); // "float3x4"
// Describes an effect, such as "string". Callers set samplers in their own way.
bool QelIsCgEffectType(std::string_view type);

// The length of one "_m03" or "_14" where `word` names several elements of a matrix; otherwise 0.
size_t QelGetCgElementLength(std::string_view word);

// What a parameter such as "material.texture" is called afterwards.
std::string QelRewriteCgPath(std::string_view path);

// "lights_shadowMap[2]" for "lights[2].shadowMap": samplers can't stay in their struct.
std::string QelRewriteCgSamplerPath(std::string_view path);
