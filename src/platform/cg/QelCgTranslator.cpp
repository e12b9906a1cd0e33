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
#include <set>
#include <spirv_cross/spirv_cross_error_handling.hpp>

#include "platform/QelCLocale.h"
#include "platform/cg/QelCgLibrary.h"
#include "platform/cg/rewrite/QelCgRewriter.h"
#include "platform/cg/rewrite/QelCgTokens.h"
#include "platform/cg/rewrite/QelCgWords.h"

namespace {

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

// Goes through a parsed program.
class TreeReader : public glslang::TIntermTraverser {
public:
    // Takes the initial values of parameters from their constants.
    void visitSymbol(glslang::TIntermSymbol* symbol) override {
        const std::string_view name = symbol->getName().c_str();
        if (!name.starts_with(kQelInitialValue)) return;
        const std::string parameter(name.substr(kQelInitialValue.size()));
        const glslang::TConstUnionArray& constants = symbol->getConstArray();
        if (constants.empty())
            fListing += "ERROR: the initial value of '" + parameter + "' isn't constant\n";
        for (int i = 0; i < constants.size(); ++i)
            fInitialValues[parameter].push_back(ValueOf(constants[i]));
    }

    // Gives products of matrices their meaning back.
    bool visitBinary(glslang::TVisit, glslang::TIntermBinary* product) override {
        const bool isAssignment = product->getOp() == glslang::EOpMatrixTimesMatrixAssign;
        const bool isProduct = isAssignment || product->getOp() == glslang::EOpMatrixTimesMatrix;
        if (!isProduct || !QelIsByElement(product->getLoc().column)) return true;
        const glslang::TType &left = product->getLeft()->getType(),
                             &right = product->getRight()->getType();
        if (left.getMatrixCols() != right.getMatrixCols() ||
            left.getMatrixRows() != right.getMatrixRows())
            fListing += "ERROR: 0:" + std::to_string(product->getLoc().line) +
                        ": '*' : the matrices have different sizes\n";
        product->setOp(isAssignment ? glslang::EOpMulAssign : glslang::EOpMul);
        return true;
    }

    std::map<std::string, std::vector<double>> fInitialValues;
    std::string fListing; // of errors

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

constexpr size_t kSpirvHeader = 5; // words

// The front end gives "%" of whole numbers the sign of the divisor, and the optimizer computes it
// so for constants. In Cg it has that of the dividend.
void keepSignsOfRemainders(std::vector<uint32_t>& spirv) {
    for (size_t at = kSpirvHeader; at < spirv.size(); at += std::max(spirv[at] >> 16, 1u))
        if ((spirv[at] & 0xffff) == spv::OpSMod) spirv[at] = (spirv[at] & ~0xffffu) | spv::OpSRem;
}

// As in "sincos(angle, 0, c)". The front end lets it pass, and the optimizer would crash.
bool writesToValue(const std::vector<uint32_t>& spirv) {
    std::set<uint32_t> variables;
    for (size_t at = kSpirvHeader; at < spirv.size(); at += std::max(spirv[at] >> 16, 1u)) {
        const uint32_t operation = spirv[at] & 0xffff;
        if (operation == spv::OpVariable || operation == spv::OpFunctionParameter ||
            operation == spv::OpAccessChain || operation == spv::OpInBoundsAccessChain)
            variables.insert(spirv[at + 2]);
        if (operation == spv::OpStore && !variables.contains(spirv[at + 1])) return true;
    }
    return false;
}

// Empty after a failure.
std::vector<uint32_t> writeSpirv(const glslang::TIntermediate& program, std::string* listing) {
    std::vector<uint32_t> spirv;
    glslang::SpvOptions options;
    spv::SpvBuildLogger logger;
    glslang::GlslangToSpv(program, spirv, &logger, &options);
    // The optimizer could crash on what is left.
    const std::string messages = logger.getAllMessages();
    if (messages.find("Missing functionality") != messages.npos) {
        *listing += "ERROR: " + messages;
        return {};
    }
    keepSignsOfRemainders(spirv);
    if (writesToValue(spirv)) {
        *listing += "ERROR: a function writes to what is no variable\n";
        return {};
    }
    // Samplers can't be handed to functions otherwise.
    glslang::SpirvToolsTransform(program, spirv, &logger, &options);
    return spirv;
}

// The same.
std::vector<uint32_t> compileToSpirv(const std::string& text, QelCgStage stage,
                                     const std::string& entry, QelGLSLNames* names,
                                     std::string* listing) {
    const EShLanguage language = languageOf(stage);
    constexpr int kHlslVersion = 100;

    glslang::TShader shader(language);
    const char* source = text.c_str();
    shader.setStrings(&source, 1);
    shader.setPreamble(kQelCgLibrary);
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

    TreeReader reader;
    shader.getIntermediate()->getTreeRoot()->traverse(&reader);
    *listing += reader.fListing;
    if (!reader.fListing.empty()) return {};
    names->initialValues = std::move(reader.fInitialValues);

    glslang::TProgram program;
    program.addShader(&shader);
    const bool linked = program.link(kMessages) && program.mapIO();
    const std::string linkLog = program.getInfoLog();
    *listing += linkLog;
    // A missing entry point is only a warning to the linker.
    if (!linked || linkLog.find("Entry point not found") != std::string::npos) return {};
    return writeSpirv(*program.getIntermediate(language), listing);
}

} // namespace

QelCgTranslation QelTranslateCg(std::string_view text, QelCgStage stage, const std::string& entry) {
    const QelCLocaleScope decimalPoint;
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
