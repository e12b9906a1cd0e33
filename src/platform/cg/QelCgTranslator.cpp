// The text is rewritten for glslang's HLSL front end, and SPIRV-Cross writes what comes of it as
// GLSL.
#include "platform/cg/QelCgTranslator.h"

#define ENABLE_HLSL
#define ENABLE_OPT 1
#include <glslang/MachineIndependent/localintermediate.h>
#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>
#include <glslang/SPIRV/SpvTools.h>
#include <glslang/SPIRV/spirv.hpp>

#include <algorithm>
#include <spirv_cross/spirv_cross_error_handling.hpp>

#include "platform/cg/QelCgRewriter.h"
#include "platform/cg/QelCgWords.h"

namespace {

// Functions of Cg that the front end or GLSL 1.20 lacks, or has with another meaning.
constexpr const char* kLibrary = R"(
    #define QEL_FOR_EACH_SIZE(T, B) \
        T qel_trunc(T a) { return sign(a) * floor(abs(a)); } \
        T qel_fmod(T a, T b) { return a % b; } \
        T qel_modf(T a, out T whole) { whole = qel_trunc(a); return a - whole; } \
        T qel_ldexp(T a, T exponent) { return a * exp2(exponent); } \
        T qel_frexp(T a, out T exponent) { \
            exponent = a == 0 ? 0 : floor(log2(abs(a))) + 1; \
            return a * exp2(-exponent); \
        } \
        T qel_sinh(T a) { return (exp(a) - exp(-a)) / 2; } \
        T qel_cosh(T a) { return (exp(a) + exp(-a)) / 2; } \
        T qel_tanh(T a) { return 1 - 2 / (exp(2 * a) + 1); } \
        B qel_isnan(T a) { return a != a; } \
        B qel_isinf(T a) { return abs(a) > 3.4e38; } \
        B qel_isfinite(T a) { return abs(a) <= 3.4e38; }
    QEL_FOR_EACH_SIZE(float, bool)
    QEL_FOR_EACH_SIZE(float2, bool2)
    QEL_FOR_EACH_SIZE(float3, bool3)
    QEL_FOR_EACH_SIZE(float4, bool4)

    float4 qel_lit(float diffuse, float specular, float exponent) {
        bool shines = diffuse > 0 && specular > 0;
        return float4(1, max(diffuse, 0), shines ? pow(specular, exponent) : 0, 1);
    }
    float4 tex2Dproj(sampler2D image, float3 place) { return tex2D(image, place.xy / place.z); }
)";

struct CompilerProcess {
    CompilerProcess() { glslang::InitializeProcess(); }
    ~CompilerProcess() { glslang::FinalizeProcess(); }
};

std::string uniformPrefix(QelCgStage stage) {
    return stage == QelCgStage::kVertex ? "vertex_" : "fragment_";
}

constexpr auto kMessages =
    static_cast<EShMessages>(EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules |
                             EShMsgHlslDX9Compatible | EShMsgHlslLegalization);
constexpr int kDefaultGlslVersion = 110;

EShLanguage languageOf(QelCgStage stage) {
    static const CompilerProcess process;
    return stage == QelCgStage::kVertex ? EShLangVertex : EShLangFragment;
}

// What the "#define" and "#if" lines leave of a text.
bool preprocess(const std::string& text, QelCgStage stage, std::string* result,
                std::string* listing) {
    glslang::TShader shader(languageOf(stage));
    const char* source = text.c_str();
    shader.setStrings(&source, 1);
    glslang::TShader::ForbidIncluder includer;
    const bool isDone = shader.preprocess(GetDefaultResources(), kDefaultGlslVersion, ENoProfile,
                                          false, false, kMessages, result, includer);
    *listing += shader.getInfoLog();
    return isDone;
}

// The constants that hold the initial values of parameters.
class InitialValueReader : public glslang::TIntermTraverser {
public:
    void visitSymbol(glslang::TIntermSymbol* symbol) override {
        const std::string_view name = symbol->getName().c_str();
        if (!name.starts_with(kQelInitialValue)) return;
        const std::string parameter(name.substr(kQelInitialValue.size()));
        const glslang::TConstUnionArray& constants = symbol->getConstArray();
        if (constants.empty())
            fListing += "ERROR: the initial value of '" + parameter + "' isn't constant\n";
        for (int i = 0; i < constants.size(); ++i)
            fValues[parameter].push_back(ValueOf(constants[i]));
    }

    std::map<std::string, std::vector<double>> fValues;
    std::string fListing;

private:
    static double ValueOf(const glslang::TConstUnion& constant) {
        switch (constant.getType()) {
            case glslang::EbtInt:
                return constant.getIConst();
            case glslang::EbtUint:
                return constant.getUConst();
            case glslang::EbtBool:
                return constant.getBConst();
            default:
                return constant.getDConst();
        }
    }
};

// The front end gives "%" of whole numbers the sign of the divisor, and the optimizer computes it
// so for constants. In Cg it has that of the dividend.
void keepSignsOfRemainders(std::vector<uint32_t>& spirv) {
    constexpr size_t kHeader = 5;
    for (size_t at = kHeader; at < spirv.size(); at += std::max(spirv[at] >> 16, 1u))
        if ((spirv[at] & 0xffff) == spv::OpSMod) spirv[at] = (spirv[at] & ~0xffffu) | spv::OpSRem;
}

std::vector<uint32_t> compileToSpirv(const std::string& text, QelCgStage stage,
                                     const std::string& entry, QelGLSLNames* names,
                                     std::string* listing) {
    const EShLanguage language = languageOf(stage);
    constexpr int kHlslVersion = 100;

    glslang::TShader shader(language);
    const char* source = text.c_str();
    shader.setStrings(&source, 1);
    shader.setPreamble(kLibrary);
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

    InitialValueReader reader;
    shader.getIntermediate()->getTreeRoot()->traverse(&reader);
    *listing += reader.fListing;
    if (!reader.fListing.empty()) return {};
    names->initialValues = std::move(reader.fValues);

    glslang::TProgram program;
    program.addShader(&shader);
    const bool linked = program.link(kMessages) && program.mapIO();
    const std::string linkLog = program.getInfoLog();
    *listing += linkLog;
    // A missing entry point is only a warning to the linker.
    if (!linked || linkLog.find("Entry point not found") != std::string::npos) return {};

    glslang::SpvOptions options;
    std::vector<uint32_t> spirv;
    spv::SpvBuildLogger logger;
    glslang::GlslangToSpv(*program.getIntermediate(language), spirv, &logger, &options);
    keepSignsOfRemainders(spirv);
    // Samplers can't be handed to functions otherwise.
    glslang::SpirvToolsTransform(*program.getIntermediate(language), spirv, &logger, &options);
    return spirv;
}

} // namespace

QelCgTranslation QelTranslateCg(std::string_view text, QelCgStage stage, const std::string& entry) {
    QelCgTranslation result;
    std::string source(text), active;
    std::erase(source, '\r'); // some files end their lines in "\n\r", which would count as two
    for (size_t mark; (mark = source.find("\xEF\xBB\xBF")) != source.npos;) // of files in UTF-8
        source.erase(mark, 3);
    if (!preprocess(source, stage, &active, &result.listing)) return result;

    QelRewrittenCg rewritten = QelRewriteCg(active, entry);
    result.listing += rewritten.error;
    if (!rewritten.error.empty()) return result;
    QelGLSLNames names = {
        uniformPrefix(stage), std::move(rewritten.rectangles), std::move(rewritten.states), {}};
    std::vector<uint32_t> spirv =
        compileToSpirv(rewritten.text, stage, entry, &names, &result.listing);
    if (spirv.empty()) {
        if (result.listing.empty()) result.listing = "ERROR: no code came of '" + entry + "'\n";
        return result;
    }
    try {
        QelGLSLText written = QelWriteGLSL(std::move(spirv), stage, names);
        result.glsl = std::move(written.text);
        result.inputs = std::move(written.inputs);
    } catch (const spirv_cross::CompilerError& error) {
        result.listing += std::string("ERROR: ") + error.what() + "\n";
    }
    return result;
}

std::string QelCgUniformName(QelCgStage stage, std::string_view parameter) {
    return uniformPrefix(stage) + QelRewriteCgPath(parameter);
}

std::string QelCgInputName(std::string_view input) { return QelRewriteCgPath(input); }

std::string QelCgMemberSamplerName(QelCgStage stage, std::string_view parameter) {
    return uniformPrefix(stage) + QelRewriteCgSamplerPath(parameter);
}
