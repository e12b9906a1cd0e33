// The text goes through glslang's HLSL front end, which reads Cg but for a few names, and comes back
// out of SPIRV-Cross as GLSL 1.20. What remains to be done here is to tie both ends to OpenGL: the
// parameters become uniforms of their own, and everything with a semantic becomes the built-in
// variable that fixed-function OpenGL uses for it.
#include "platform/cg/QelCgTranslator.h"

#define ENABLE_HLSL
#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

#include <algorithm>
#include <charconv>
#include <optional>
#include <regex>
#include <set>
#include <spirv_cross/spirv_glsl.hpp>

namespace {

constexpr const char* kPrelude = "#define POSITION SV_Position\n"
                                 "#define WPOS SV_Position\n"
                                 "#define fixed half\n"
                                 "#define fixed2 half2\n"
                                 "#define fixed3 half3\n"
                                 "#define fixed4 half4\n"
                                 "#define samplerRECT sampler2D\n"
                                 "#define texRECT tex2D\n";

constexpr const char* kParameterBlock = "qelParameters";

struct CompilerProcess {
    CompilerProcess() { glslang::InitializeProcess(); }
    ~CompilerProcess() { glslang::FinalizeProcess(); }
};

std::string_view uniformPrefix(QelCgStage stage) {
    return stage == QelCgStage::kVertex ? "vertex_" : "fragment_";
}

void replaceAll(std::string& text, std::string_view from, std::string_view to) {
    for (size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
        text.replace(at, from.size(), to);
}

// Lines may end in "\n\r", which would count as two.
std::string withPlainLineEnds(std::string_view text) {
    std::string result(text);
    std::erase(result, '\r');
    return result;
}

// ---- Cg to SPIR-V

std::vector<uint32_t> compileToSpirv(const std::string& text, QelCgStage stage,
                                     const std::string& entry, std::string* listing) {
    static const CompilerProcess process;
    const EShLanguage language = stage == QelCgStage::kVertex ? EShLangVertex : EShLangFragment;
    constexpr auto kMessages = static_cast<EShMessages>(
        EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules | EShMsgHlslDX9Compatible |
        EShMsgHlslLegalization);
    constexpr int kHlslVersion = 100;
    constexpr int kDefaultGlslVersion = 110;

    glslang::TShader shader(language);
    const char* source = text.c_str();
    shader.setStrings(&source, 1);
    shader.setPreamble(kPrelude);
    shader.setEntryPoint(entry.c_str());
    shader.setSourceEntryPoint(entry.c_str());
    shader.setEnvInput(glslang::EShSourceHlsl, language, glslang::EShClientVulkan, kHlslVersion);
    shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0);
    shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);
    shader.setEnvTargetHlslFunctionality1(); // keeps the semantics
    shader.setAutoMapLocations(true);
    shader.setAutoMapBindings(true);
    const bool parsed = shader.parse(GetDefaultResources(), kDefaultGlslVersion, false, kMessages);
    *listing += shader.getInfoLog();
    if (!parsed) return {};

    glslang::TProgram program;
    program.addShader(&shader);
    const bool linked = program.link(kMessages) && program.mapIO();
    const std::string linkLog = program.getInfoLog();
    *listing += linkLog;
    // The linker only warns of this.
    if (!linked || linkLog.find("Entry point not found") != std::string::npos) return {};

    glslang::SpvOptions options;
    options.disableOptimizer = false; // samplers can't be handed to functions otherwise
    std::vector<uint32_t> spirv;
    glslang::GlslangToSpv(*program.getIntermediate(language), spirv, &options);
    return spirv;
}

// ---- SPIR-V to GLSL

// The built-in variable for a semantic, with four components, or nothing.
std::string builtInVariable(std::string semantic, QelCgStage stage, bool isInput) {
    std::ranges::transform(semantic, semantic.begin(),
                           [](unsigned char c) { return static_cast<char>(std::toupper(c)); });
    const bool isVertexInput = stage == QelCgStage::kVertex && isInput;
    const size_t digits = semantic.find_last_not_of("0123456789") + 1;
    const std::string kind = semantic.substr(0, digits);
    const std::string index = digits < semantic.size() ? semantic.substr(digits) : "0";
    if (kind == "TEXCOORD" && index.size() == 1 && index < "8")
        return isVertexInput ? "gl_MultiTexCoord" + index : "gl_TexCoord[" + index + "]";
    if (kind == "COLOR" && index == "0")
        return stage == QelCgStage::kVertex && !isInput ? "gl_FrontColor" : "gl_Color";
    if (kind == "COLOR" && index == "1")
        return stage == QelCgStage::kVertex && !isInput ? "gl_FrontSecondaryColor"
                                                        : "gl_SecondaryColor";
    if (!isVertexInput) return {};
    if (kind == "SV_POSITION") return "gl_Vertex";
    if (kind == "NORMAL") return "vec4(gl_Normal, 0.0)";
    return {};
}

class GlslWriter {
public:
    GlslWriter(std::vector<uint32_t> spirv, QelCgStage stage)
        : fCompiler(std::move(spirv)), fStage(stage), fPrefix(uniformPrefix(stage)) {}

    // Throws spirv_cross::CompilerError for what GLSL 1.20 can't say.
    std::string Write(const std::set<std::string>& rectangleSamplers) {
        spirv_cross::CompilerGLSL::Options options = fCompiler.get_common_options();
        options.version = 120;
        options.es = false;
        options.enable_420pack_extension = false;
        fCompiler.set_common_options(options);

        const spirv_cross::ShaderResources resources = fCompiler.get_shader_resources();
        for (const spirv_cross::Resource& input : resources.stage_inputs)
            bindToOpenGL(input, true);
        if (fStage == QelCgStage::kVertex)
            for (const spirv_cross::Resource& output : resources.stage_outputs)
                bindToOpenGL(output, false);
        for (const spirv_cross::Resource& block : resources.uniform_buffers)
            fCompiler.set_name(block.id, kParameterBlock);
        for (const spirv_cross::Resource& sampler : resources.sampled_images)
            fCompiler.set_name(sampler.id, fPrefix + sampler.name);

        std::string glsl = fCompiler.compile();
        splitParameterBlock(glsl);
        for (const std::string& name : rectangleSamplers)
            useRectangle(glsl, fPrefix + name);
        insertAfter(glsl, "#version 120\n",
                    (rectangleSamplers.empty() ? ""
                                               : "#extension GL_ARB_texture_rectangle : enable\n") +
                        fDefines);
        insertAfter(glsl, "void main()\n{\n", fInitialValues);
        return glsl;
    }

private:
    void bindToOpenGL(const spirv_cross::Resource& variable, bool isInput) {
        const std::string semantic =
            fCompiler.get_decoration_string(variable.id, spv::DecorationUserSemantic);
        const std::string builtIn = builtInVariable(semantic, fStage, isInput);
        if (builtIn.empty())
            throw spirv_cross::CompilerError("the semantic '" + semantic + "' of '" +
                                             variable.name + "' can't be used here");
        const uint32_t size = fCompiler.get_type(variable.base_type_id).vecsize;
        const std::string name = std::string(isInput ? "in_" : "out_") + std::to_string(variable.id);
        fCompiler.set_name(variable.id, name);
        fCompiler.set_remapped_variable_state(variable.id, true);
        fDefines += "#define " + name + " " + builtIn;
        if (size < 4) fDefines += "." + std::string("xyzw").substr(0, size);
        fDefines += "\n";
        // Fixed-function texturing reads all four components.
        if (!isInput && size < 4) fInitialValues += "    " + builtIn + " = vec4(0.0, 0.0, 0.0, 1.0);\n";
    }

    // One struct with all parameters would keep the unused ones alive: each becomes a uniform.
    void splitParameterBlock(std::string& glsl) const {
        const std::string instance = std::string(" ") + kParameterBlock + ";\n";
        const size_t end = glsl.find(instance);
        if (end == std::string::npos) return;
        const size_t declaration = glsl.rfind("uniform ", end);
        const std::string type = glsl.substr(declaration + 8, end - declaration - 8);
        glsl.erase(declaration, end + instance.size() - declaration);

        const std::string head = "struct " + type + "\n{\n";
        const size_t start = glsl.find(head);
        const size_t close = glsl.find("};\n", start);
        std::string uniforms;
        for (size_t line = start + head.size(); line < close;) {
            const size_t next = glsl.find('\n', line) + 1;
            std::string member = glsl.substr(line, next - line);
            member.erase(0, member.find_first_not_of(' '));
            member.insert(member.find(' ') + 1, fPrefix);
            uniforms += "uniform " + member;
            line = next;
        }
        glsl.replace(start, close + 3 - start, uniforms);
        replaceAll(glsl, std::string(kParameterBlock) + ".", fPrefix);
    }

    static void useRectangle(std::string& glsl, const std::string& sampler) {
        replaceAll(glsl, "sampler2D " + sampler + ";", "sampler2DRect " + sampler + ";");
        replaceAll(glsl, "texture2D(" + sampler + ",", "texture2DRect(" + sampler + ",");
    }

    static void insertAfter(std::string& text, std::string_view place, const std::string& what) {
        const size_t at = text.find(place);
        if (at != std::string::npos) text.insert(at + place.size(), what);
    }

    spirv_cross::CompilerGLSL fCompiler;
    const QelCgStage fStage;
    const std::string fPrefix;
    std::string fDefines;
    std::string fInitialValues; // of what the fragment shader or OpenGL reads in full
};

// ---- What the front end loses

std::set<std::string> findRectangleSamplers(const std::string& text) {
    static const std::regex pattern(R"(\bsamplerRECT\s+(\w+))");
    std::set<std::string> names;
    for (std::sregex_iterator match(text.begin(), text.end(), pattern), end; match != end; ++match)
        names.insert((*match)[1]);
    return names;
}

std::optional<std::vector<float>> parseNumbers(const std::string& text) {
    static const std::regex number(R"([-+]?(\d+\.?\d*|\.\d+)([eE][-+]?\d+)?)");
    static const std::regex allowed(
        R"(\s*((float|half|fixed)[234]?\s*\(|\{)?\s*([-+]?(\d+\.?\d*|\.\d+)([eE][-+]?\d+)?[fh]?\s*,?\s*)+[)}]?\s*)");
    if (!std::regex_match(text, allowed)) return std::nullopt;
    const size_t open = text.find_first_of("({");
    const std::string list = open == std::string::npos ? text : text.substr(open + 1);
    std::vector<float> values;
    for (std::sregex_iterator match(list.begin(), list.end(), number), end; match != end; ++match) {
        const std::string digits = match->str();
        const char* first = digits.data() + (digits[0] == '+');
        float value = 0;
        std::from_chars(first, digits.data() + digits.size(), value);
        values.push_back(value);
    }
    return values;
}

// The front end drops the initial values of parameters without a word.
std::vector<QelCgDefault> findDefaults(const std::string& text, QelCgStage stage,
                                       std::string* listing) {
    static const std::regex pattern(
        R"(\buniform\s+(float|half|fixed)([234]?)\s+(\w+)\s*(:\s*\w+\s*)?=\s*([^;]+);)");
    std::vector<QelCgDefault> defaults;
    for (std::sregex_iterator match(text.begin(), text.end(), pattern), end; match != end; ++match) {
        const std::string size = (*match)[2], name = (*match)[3];
        std::optional<std::vector<float>> values = parseNumbers((*match)[5]);
        const size_t count = size.empty() ? 1 : static_cast<size_t>(size[0] - '0');
        if (values && values->size() == 1) values->resize(count, values->front());
        if (!values || values->size() != count) {
            *listing += "ERROR: the initial value of '" + name + "' must be written in numbers\n";
            continue;
        }
        defaults.push_back({QelCgUniformName(stage, name), std::move(*values)});
    }
    return defaults;
}

} // namespace

QelCgTranslation QelTranslateCg(std::string_view text, QelCgStage stage, const std::string& entry) {
    const std::string source = withPlainLineEnds(text);
    QelCgTranslation result;
    result.defaults = findDefaults(source, stage, &result.listing);
    if (!result.listing.empty()) return result;

    std::vector<uint32_t> spirv = compileToSpirv(source, stage, entry, &result.listing);
    if (spirv.empty()) {
        if (result.listing.empty()) result.listing = "ERROR: no code came of '" + entry + "'\n";
        return result;
    }
    try {
        result.glsl = GlslWriter(std::move(spirv), stage).Write(findRectangleSamplers(source));
    } catch (const spirv_cross::CompilerError& error) {
        result.listing += std::string("ERROR: ") + error.what() + "\n";
    }
    return result;
}

std::string QelCgUniformName(QelCgStage stage, std::string_view parameter) {
    return std::string(uniformPrefix(stage)).append(parameter);
}
