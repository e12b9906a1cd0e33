#include "platform/cg/QelCgSemantics.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <iterator>

namespace {

// A variable of OpenGL. '#' stands for a number of the semantic.
struct Place {
    const char* name;
    uint32_t size = 4;
    explicit operator bool() const { return name != nullptr; }
};
constexpr Place kNone = {nullptr};

struct Semantic {
    const char* name;
    int first, last; // numbers behind the name; without one it is 0
    Place vertexInput, vertexOutput, fragmentInput, fragmentOutput;
};
constexpr Place kPosition = {"gl_Vertex"}, kNormal = {"gl_Normal", 3}, kFog = {"gl_FogCoord", 1};
constexpr Place kPassedFog = {"gl_FogFragCoord", 1}, kPointSize = {"gl_PointSize", 1};
constexpr Place kDepth = {"gl_FragDepth", 1}, kPixel = {"gl_FragCoord"};
constexpr Place kColor = {"gl_Color"}, kSecondColor = {"gl_SecondaryColor"};
constexpr Place kFrontColor = {"gl_FrontColor"}, kFrontSecondColor = {"gl_FrontSecondaryColor"};
constexpr Place kData = {"gl_FragData[#]"}, kTexCoord = {"gl_TexCoord[#]"};
constexpr Place kMultiTexCoord = {"gl_MultiTexCoord#"};

constexpr Semantic kSemantics[] = {
    {"POSITION", 0, 0, kPosition, {"gl_Position"}, kPixel, kNone},
    {"HPOS", 0, 0, kPosition, {"gl_Position"}, kPixel, kNone},
    {"WPOS", 0, 0, kNone, kNone, kPixel, kNone},
    {"VPOS", 0, 0, kNone, kNone, kPixel, kNone},
    {"FACE", 0, 0, kNone, kNone, {"(gl_FrontFacing ? 1.0 : -1.0)", 1}, kNone},
    {"NORMAL", 0, 0, kNormal, kNone, kNone, kNone},
    {"COLOR", 0, 0, kColor, kFrontColor, kColor, kData},
    {"COLOR", 1, 1, kSecondColor, kFrontSecondColor, kSecondColor, kData},
    {"COLOR", 2, 7, kNone, kNone, kNone, kData},
    {"COL", 0, 0, kColor, kFrontColor, kColor, kData},
    {"COL", 1, 1, kSecondColor, kFrontSecondColor, kSecondColor, kData},
    {"DIFFUSE", 0, 0, kColor, kFrontColor, kColor, kNone},
    {"SPECULAR", 0, 0, kSecondColor, kFrontSecondColor, kSecondColor, kNone},
    {"BCOL", 0, 0, kNone, {"gl_BackColor"}, kNone, kNone},
    {"BCOL", 1, 1, kNone, {"gl_BackSecondaryColor"}, kNone, kNone},
    {"TEXCOORD", 0, 7, kMultiTexCoord, kTexCoord, kTexCoord, kNone},
    {"TEX", 0, 7, kMultiTexCoord, kTexCoord, kTexCoord, kNone},
    {"TANGENT", 0, 0, {"gl_MultiTexCoord6"}, kNone, kNone, kNone},
    {"BINORMAL", 0, 0, {"gl_MultiTexCoord7"}, kNone, kNone, kNone},
    {"FOG", 0, 0, kFog, kPassedFog, kPassedFog, kNone},
    {"FOGC", 0, 0, kFog, kPassedFog, kPassedFog, kNone},
    {"FOGCOORD", 0, 0, kFog, kPassedFog, kPassedFog, kNone},
    {"PSIZE", 0, 0, kNone, kPointSize, kNone, kNone},
    {"PSIZ", 0, 0, kNone, kPointSize, kNone, kNone},
    {"DEPTH", 0, 0, kNone, kNone, kNone, kDepth},
    {"DEPR", 0, 0, kNone, kNone, kNone, kDepth},
    // Attributes by their numbers.
    {"ATTR", 0, 0, kPosition, kNone, kNone, kNone},
    {"ATTR", 2, 2, kNormal, kNone, kNone, kNone},
    {"ATTR", 3, 3, kColor, kNone, kNone, kNone},
    {"ATTR", 4, 4, kSecondColor, kNone, kNone, kNone},
    {"ATTR", 5, 5, kFog, kNone, kNone, kNone},
    {"ATTR", 8, 15, kMultiTexCoord, kNone, kNone, kNone},
};

} // namespace

QelGLSLVariable QelFindSemantic(const std::string& semantic, uint32_t vector, QelCgStage stage,
                                bool isInput) {
    const size_t end = semantic.find_last_not_of("0123456789") + 1;
    const int number = std::atoi(semantic.c_str() + end) + int(vector);
    std::string word = semantic.substr(0, end);
    std::ranges::transform(word, word.begin(), toupper);
    const auto* found = std::ranges::find_if(kSemantics, [&](const Semantic& known) {
        return known.name == word && number >= known.first && number <= known.last;
    });
    if (found == std::end(kSemantics)) return {};
    const bool isVertex = stage == QelCgStage::kVertex;
    const Place& place = isVertex ? (isInput ? found->vertexInput : found->vertexOutput)
                                  : (isInput ? found->fragmentInput : found->fragmentOutput);
    if (!place) return {};
    std::string name = place.name;
    const size_t sign = name.find('#');
    if (sign != std::string::npos)
        name.replace(sign, 1, std::to_string(word == "ATTR" ? number - 8 : number));
    return {name, place.size};
}
