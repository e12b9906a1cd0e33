#include "platform/cg/rewrite/QelCgWords.h"

#include <cctype>
#include <iterator>
#include <map>
#include <set>
#include <sstream>

#include "platform/cg/rewrite/QelCgTokens.h"

namespace {

// Names in Cg, keywords in HLSL or GLSL.
const std::set<std::string, std::less<>> kForeignKeywords = [] {
    std::istringstream words(R"(
    AppendStructuredBuffer Buffer ByteAddressBuffer ConsumeStructuredBuffer InputPatch
    LineStream OutputPatch PointStream RWBuffer RWByteAddressBuffer RWStructuredBuffer
    RWTexture1D RWTexture1DArray RWTexture2D RWTexture2DArray RWTexture3D SamplerComparisonState
    SamplerState StructuredBuffer SubpassInput SubpassInputMS Texture1D Texture1DArray Texture2D
    Texture2DArray Texture2DMS Texture2DMSArray Texture3D TextureBuffer TextureCube
    TextureCubeArray TriangleStream active attribute cbuffer centroid common dword filter flat
    globallycoherent groupshared input invariant layout line lineadj linear lowp matrix mediump
    nointerpolation noise noperspective output packoffset patch point precise precision resource
    sample shared smooth snorm subroutine texture triangle triangleadj unorm varying vector)");
    return std::set<std::string, std::less<>>(std::istream_iterator<std::string>(words), {});
}();

// Functions that QelCgLibrary.h has, with kOwn in front.
const std::set<std::string_view> kLibrary = {
    "bitfieldExtract", "bitfieldInsert", "cosh",  "fmod",  "frexp",       "inverse",
    "isfinite",        "isinf",          "isnan", "ldexp", "lit",         "modf",
    "pack_2half",      "sinh",           "tanh",  "trunc", "unpack_2half"};
constexpr const char* kOwn = "qel_";

// Functions that the front end has under another name.
const std::map<std::string_view, const char*> kRenamed = {
    {"bitCount", "countbits"},     {"bitfieldReverse", "reversebits"},
    {"findLSB", "firstbitlow"},    {"findMSB", "firstbithigh"},
    {"floatToIntBits", "asint"},   {"floatToRawIntBits", "asint"},
    {"intBitsToFloat", "asfloat"},
};

const std::set<std::string_view> kQualifiers = {
    "const",  "extern",  "in",      "inline",   "inout",    "out",       "packed",      "shared",
    "static", "uniform", "varying", "volatile", "unsigned", "row_major", "column_major"};

const std::set<std::string_view> kEffectTypes = {
    "texture", "texture1D", "texture2D", "texture3D", "textureCUBE", "textureRECT", "string"};

// Types of less or more than full precision are floats, since OpenGL computes with those.
std::string rewriteType(std::string_view word) {
    for (const std::string_view type : {"half", "fixed", "double"})
        if (word.starts_with(type) &&
            (word.size() == type.size() || std::isdigit(word[type.size()])))
            return "float" + std::string(word.substr(type.size()));
    return std::string(word);
}

std::string rewriteName(std::string_view name) {
    return (kForeignKeywords.contains(name) ? kOwn : "") + std::string(name);
}

// "h3tex2D": a look-up with fewer results.
bool isShortLookUp(std::string_view word) {
    return word.size() > 5 && word.substr(2, 3) == "tex" && word[1] >= '1' && word[1] <= '4' &&
           (word[0] == 'f' || word[0] == 'h' || word[0] == 'x');
}

} // namespace

std::string QelRewriteCgWord(std::string_view word) {
    if (isShortLookUp(word))
        return "(float" + std::string(word.substr(1, 1)) + ")" + QelRewriteCgWord(word.substr(2));
    if (word.starts_with("texRECT")) return "tex2D" + std::string(word.substr(7));
    if (word == "samplerRECT") return "sampler2D";
    return rewriteName(rewriteType(word));
}

bool QelIsInCgLibrary(std::string_view function) { return kLibrary.contains(function); }

std::string QelRewriteCgCall(std::string_view function, bool isOwn) {
    if (isOwn) return QelRewriteCgWord(function);
    if (QelIsInCgLibrary(function)) return kOwn + std::string(function);
    const auto renamed = kRenamed.find(function);
    return renamed == kRenamed.end() ? QelRewriteCgWord(function) : renamed->second;
}

// GLSL 1.20 gets no true or false from the front end. A number does the same.
std::string QelRewriteCgStoredType(const std::string& type) {
    return type.starts_with("bool") ? "float" + type.substr(4) : type;
}

bool QelIsCgQualifier(std::string_view word) { return kQualifiers.contains(word); }
bool QelIsCgSampler(std::string_view type) { return type.starts_with("sampler"); }
bool QelIsCgMatrix(std::string_view type) {
    const size_t end = type.size();
    return end > 3 && std::isdigit(type[end - 3]) && type[end - 2] == 'x' &&
           std::isdigit(type[end - 1]);
}
bool QelIsCgEffectType(std::string_view type) { return kEffectTypes.contains(type); }

size_t QelGetCgElementLength(std::string_view word) {
    const size_t length = word.starts_with("_m") ? 4 : 3;
    if (word.size() <= length || word.size() % length != 0) return 0;
    for (size_t i = 0; i < word.size(); i += length)
        if (word[i] != '_' || !std::isdigit(word[i + length - 1]) ||
            !std::isdigit(word[i + length - 2]))
            return 0;
    return length;
}

std::string QelRewriteCgPath(std::string_view path) {
    std::string result;
    for (const QelCgToken& token : QelReadCgTokens(path))
        result += rewriteName(token.text);
    return result;
}

std::string QelRewriteCgSamplerPath(std::string_view path) {
    std::string name, indices;
    bool isIndex = false;
    for (const QelCgToken& token : QelReadCgTokens(path)) {
        isIndex |= token == "[";
        if (isIndex)
            indices += token.text;
        else
            name += token == "." ? "_" : rewriteName(token.text);
        isIndex &= !(token == "]");
    }
    return name + indices;
}
