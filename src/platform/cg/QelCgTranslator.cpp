// glslang's HLSL front end reads the Cg text, and SPIRV-Cross writes it as GLSL 1.20. The code here
// ties both ends to OpenGL: parameters become separate uniforms, and everything with a semantic
// becomes the built-in variable that fixed-function OpenGL uses for it.
#include "platform/cg/QelCgTranslator.h"

#define ENABLE_HLSL
#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

#include <algorithm>
#include <set>
#include <spirv_cross/spirv_glsl.hpp>

namespace {

constexpr const char* kPrelude =
    "#define POSITION SV_Position\n"
    "#define WPOS SV_Position\n"
    "#define DEPTH SV_Depth\n"
    "#define fixed half\n"
    "#define fixed2 half2\n"
    "#define fixed3 half3\n"
    "#define fixed4 half4\n"
    "#define samplerRECT sampler2D\n"
    "#define texRECT tex2D\n"
    // The front end's own multiplies by the exponent.
    "#define lit qelLit\n"
    "float4 qelLit(float diffuse, float specular, float exponent) {\n"
    "    bool shines = diffuse > 0 && specular > 0;\n"
    "    return float4(1, max(diffuse, 0), shines ? pow(specular, exponent) : 0, 1);\n"
    "}\n";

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

// ---- Cg to SPIR-V

constexpr auto kMessages =
    static_cast<EShMessages>(EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules |
                             EShMsgHlslDX9Compatible | EShMsgHlslLegalization);
constexpr int kDefaultGlslVersion = 110;

EShLanguage languageOf(QelCgStage stage) {
    static const CompilerProcess process;
    return stage == QelCgStage::kVertex ? EShLangVertex : EShLangFragment;
}

// What the "#define" and "#if" lines leave of a text. The text itself if they are wrong: compiling
// it tells why.
std::string preprocess(const std::string& text, QelCgStage stage) {
    glslang::TShader shader(languageOf(stage));
    const char* source = text.c_str();
    shader.setStrings(&source, 1);
    glslang::TShader::ForbidIncluder includer;
    std::string result;
    const bool isDone = shader.preprocess(GetDefaultResources(), kDefaultGlslVersion, ENoProfile,
                                          false, false, kMessages, &result, includer);
    return isDone ? result : text;
}

std::vector<uint32_t> compileToSpirv(const std::string& text, QelCgStage stage,
                                     const std::string& entry, std::string* listing) {
    const EShLanguage language = languageOf(stage);
    constexpr int kHlslVersion = 100;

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
    // A missing entry point is only a warning to the linker.
    if (!linked || linkLog.find("Entry point not found") != std::string::npos) return {};

    glslang::SpvOptions options;
    options.disableOptimizer = false; // samplers can't be handed to functions otherwise
    std::vector<uint32_t> spirv;
    glslang::GlslangToSpv(*program.getIntermediate(language), spirv, &options);
    return spirv;
}

// ---- SPIR-V to GLSL

// The built-in variables for a semantic; null where there is none.
struct BuiltIn {
    std::string_view semantic;
    const char* vertexInput;
    const char* passedOn; // written by the vertex shader
    const char* fragmentInput;
};
constexpr BuiltIn kBuiltIns[] = {
    {"SV_POSITION", "gl_Vertex", nullptr, nullptr},
    {"NORMAL", "vec4(gl_Normal, 0.0)", nullptr, nullptr},
    {"COLOR0", "gl_Color", "gl_FrontColor", "gl_Color"},
    {"COLOR1", "gl_SecondaryColor", "gl_FrontSecondaryColor", "gl_SecondaryColor"},
    {"TEXCOORD0", "gl_MultiTexCoord0", "gl_TexCoord[0]", "gl_TexCoord[0]"},
    {"TEXCOORD1", "gl_MultiTexCoord1", "gl_TexCoord[1]", "gl_TexCoord[1]"},
    {"TEXCOORD2", "gl_MultiTexCoord2", "gl_TexCoord[2]", "gl_TexCoord[2]"},
    {"TEXCOORD3", "gl_MultiTexCoord3", "gl_TexCoord[3]", "gl_TexCoord[3]"},
    {"TEXCOORD4", "gl_MultiTexCoord4", "gl_TexCoord[4]", "gl_TexCoord[4]"},
    {"TEXCOORD5", "gl_MultiTexCoord5", "gl_TexCoord[5]", "gl_TexCoord[5]"},
    {"TEXCOORD6", "gl_MultiTexCoord6", "gl_TexCoord[6]", "gl_TexCoord[6]"},
    {"TEXCOORD7", "gl_MultiTexCoord7", "gl_TexCoord[7]", "gl_TexCoord[7]"},
};

// Null if the semantic can't be used there.
const char* findBuiltIn(std::string semantic, QelCgStage stage, bool isInput) {
    std::ranges::transform(semantic, semantic.begin(),
                           [](unsigned char c) { return static_cast<char>(std::toupper(c)); });
    if (semantic == "COLOR" || semantic == "TEXCOORD") semantic += '0';
    const auto* found = std::ranges::find(kBuiltIns, semantic, &BuiltIn::semantic);
    if (found == std::end(kBuiltIns)) return nullptr;
    if (!isInput) return found->passedOn;
    return stage == QelCgStage::kVertex ? found->vertexInput : found->fragmentInput;
}

class GlslWriter {
public:
    GlslWriter(std::vector<uint32_t> spirv, QelCgStage stage)
        : fCompiler(std::move(spirv)), fStage(stage), fPrefix(uniformPrefix(stage)) {}

    // Throws spirv_cross::CompilerError for anything that GLSL 1.20 can't express.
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
        insertAfter(
            glsl, "#version 120\n",
            (rectangleSamplers.empty() ? "" : "#extension GL_ARB_texture_rectangle : enable\n") +
                fDefines);
        insertAfter(glsl, "void main()\n{\n", fInitialValues);
        return glsl;
    }

private:
    void bindToOpenGL(const spirv_cross::Resource& variable, bool isInput) {
        const std::string semantic =
            fCompiler.get_decoration_string(variable.id, spv::DecorationUserSemantic);
        const char* builtIn = findBuiltIn(semantic, fStage, isInput);
        if (!builtIn)
            throw spirv_cross::CompilerError("the semantic '" + semantic + "' of '" +
                                             variable.name + "' can't be used here");
        const uint32_t size = fCompiler.get_type(variable.base_type_id).vecsize;
        std::string name = isInput ? "in_" : "out_";
        name += std::to_string(variable.id);
        fCompiler.set_name(variable.id, name);
        fCompiler.set_remapped_variable_state(variable.id, true);
        fDefines += "#define " + name + " " + builtIn;
        if (size < 4) fDefines.append(".").append("xyzw", size);
        fDefines += "\n";
        // Fixed-function texturing reads all four components.
        if (!isInput && size < 4)
            fInitialValues.append("    ").append(builtIn).append(" = vec4(0.0, 0.0, 0.0, 1.0);\n");
    }

    // A struct with all parameters would keep the unused ones alive, so each becomes a uniform.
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

} // namespace

QelCgTranslation QelTranslateCg(std::string_view text, QelCgStage stage, const std::string& entry) {
    const std::string source = QelRewriteCg(text);
    QelCgTranslation result;
    const std::string active = preprocess(source, stage);
    result.defaults = QelFindCgDefaults(active, uniformPrefix(stage), &result.listing);
    if (!result.listing.empty()) return result;

    std::vector<uint32_t> spirv = compileToSpirv(source, stage, entry, &result.listing);
    if (spirv.empty()) {
        if (result.listing.empty()) result.listing = "ERROR: no code came of '" + entry + "'\n";
        return result;
    }
    try {
        result.glsl = GlslWriter(std::move(spirv), stage).Write(QelFindCgRectangleSamplers(active));
    } catch (const spirv_cross::CompilerError& error) {
        result.listing += std::string("ERROR: ") + error.what() + "\n";
    }
    return result;
}

std::string QelCgUniformName(QelCgStage stage, std::string_view parameter) {
    return std::string(uniformPrefix(stage)).append(parameter);
}
