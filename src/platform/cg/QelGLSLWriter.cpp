#include "platform/cg/QelGLSLWriter.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <spirv_cross/spirv_glsl.hpp>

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

class Writer : public spirv_cross::CompilerGLSL {
public:
    Writer(std::vector<uint32_t> spirv, QelCgStage stage, const QelGLSLNames& names)
        : CompilerGLSL(std::move(spirv)), fStage(stage), fNames(names) {}

    QelGLSLText Write() {
        Options settings = get_common_options();
        settings.version = 120;
        settings.es = false;
        settings.enable_420pack_extension = false;
        set_common_options(settings);

        const spirv_cross::ShaderResources resources = get_shader_resources();
        for (const spirv_cross::Resource& input : resources.stage_inputs)
            Bind(input, true);
        for (const spirv_cross::Resource& output : resources.stage_outputs)
            Bind(output, false);
        for (const spirv_cross::Resource& sampler : resources.sampled_images) {
            if (fNames.rectangles.contains(sampler.name)) fRectangles.insert(sampler.id);
            set_name(sampler.id, fNames.prefix + sampler.name);
        }
        if (!fRectangles.empty()) require_extension("GL_ARB_texture_rectangle");
        for (const spirv_cross::Resource& block : resources.uniform_buffers) {
            fParameters = block.base_type_id;
            set_name(block.id, fNames.prefix);
            KeepRowsAsColumns(get_type(fParameters));
        }
        for (const auto& [parameter, state] : fNames.states)
            add_header_line("#define " + fNames.prefix + parameter + " " + state);
        return {compile(), std::move(fInputs)};
    }

private:
    using Type = spirv_cross::SPIRType;

    // ---- What has a semantic

    struct Variable {
        std::string name;
        uint32_t size;
    };

    // OpenGL's variable for a semantic, or for one of those behind it.
    Variable FindOpenGL(const std::string& semantic, uint32_t element, bool isInput) const {
        const size_t end = semantic.find_last_not_of("0123456789") + 1;
        const int number = std::atoi(semantic.c_str() + end) + int(element);
        std::string word = semantic.substr(0, end);
        std::ranges::transform(word, word.begin(), toupper);
        const auto* found = std::ranges::find_if(kSemantics, [&](const Semantic& known) {
            return known.name == word && number >= known.first && number <= known.last;
        });
        if (found == std::end(kSemantics)) return {};
        const bool isVertex = fStage == QelCgStage::kVertex;
        const Place& place = isVertex ? (isInput ? found->vertexInput : found->vertexOutput)
                                      : (isInput ? found->fragmentInput : found->fragmentOutput);
        if (!place) return {};
        std::string name = place.name;
        const size_t sign = name.find('#');
        if (sign != std::string::npos)
            name.replace(sign, 1, std::to_string(word == "ATTR" ? number - 8 : number));
        return {name, place.size};
    }

    // The program works on variables of its own, which are copied from or to OpenGL's.
    void Bind(const spirv_cross::Resource& variable, bool isInput) {
        const std::string semantic =
            get_decoration_string(variable.id, spv::DecorationUserSemantic);
        const Type& type = get_type(variable.type_id);
        const std::string name = (isInput ? "in_" : "out_") + std::to_string(variable.id);
        set_name(variable.id, name);
        set_remapped_variable_state(variable.id, true); // declared here
        add_header_line(variable_decl(type, name) + ";");
        auto& steps = isInput ? EntryFunction().fixup_hooks_in : EntryFunction().fixup_hooks_out;
        const uint32_t count = type.array.empty() ? 1 : type.array[0];
        // An array in a struct comes as a variable for each element: "corner.uv[1]".
        const size_t index = variable.name.ends_with(']') ? variable.name.rfind('[') + 1 : 0;
        const uint32_t first = index ? uint32_t(std::atoi(variable.name.c_str() + index)) : 0;
        for (uint32_t i = 0; i < count; ++i) {
            const Variable openGL = FindOpenGL(semantic, first + i, isInput);
            if (openGL.name.empty())
                throw spirv_cross::CompilerError("the semantic '" + semantic + "' of '" +
                                                 variable.name + "' can't be used here");
            if (isInput) fInputs.emplace(variable.name, openGL.name);
            const std::string own =
                type.array.empty() ? name : name + "[" + std::to_string(i) + "]";
            const std::string line =
                isInput ? own + " = " + Resized(openGL.name, openGL.size, type) + ";"
                        : openGL.name + " = " + Resized(own, type, openGL.size) + ";";
            steps.push_back([this, line] { statement(line); });
        }
    }

    spirv_cross::SPIRFunction& EntryFunction() {
        return get<spirv_cross::SPIRFunction>(ir.default_entry_point);
    }

    static std::string VectorName(uint32_t size) {
        return size == 1 ? "float" : "vec" + std::to_string(size);
    }

    // With fewer components, or more: as OpenGL fills them up.
    static std::string Resized(const std::string& value, uint32_t from, uint32_t to) {
        constexpr const char* kRest[] = {"0.0", "0.0", "0.0", "1.0"};
        if (from == to) return value;
        if (from > to) return value + "." + std::string("xyzw", to);
        std::string result = VectorName(to) + "(" + value;
        for (uint32_t i = from; i < to; ++i)
            result.append(", ").append(kRest[i]);
        return result + ")";
    }
    std::string Resized(const std::string& value, uint32_t from, const Type& to) {
        const std::string resized = Resized(value, from, to.vecsize);
        if (to.basetype == Type::Float) return resized;
        Type element = to;
        element.array.clear();
        return type_to_glsl(element) + "(" + resized + ")";
    }
    static std::string Resized(const std::string& value, const Type& from, uint32_t to) {
        const bool isFloat = from.basetype == Type::Float;
        return Resized(isFloat ? value : VectorName(from.vecsize) + "(" + value + ")", from.vecsize,
                       to);
    }

    // ---- Parameters

    // GLSL 1.20 has no other matrices, and those that aren't square can't be turned.
    void KeepRowsAsColumns(const Type& type) {
        for (uint32_t i = 0; i < type.member_types.size(); ++i) {
            unset_member_decoration(type.self, i, spv::DecorationRowMajor);
            KeepRowsAsColumns(get_type(type.member_types[i]));
        }
    }

    std::string to_member_reference(uint32_t base, const Type& type, uint32_t index,
                                    bool isResolved) override {
        return type.self == fParameters
                   ? get_member_name(type.self, index)
                   : CompilerGLSL::to_member_reference(base, type, index, isResolved);
    }

    // One uniform for all parameters would keep the unused ones alive.
    void emit_buffer_block(const spirv_cross::SPIRVariable& block) override {
        const Type& type = get<Type>(block.basetype);
        for (uint32_t i = 0; i < type.member_types.size(); ++i) {
            const std::string name = get_member_name(type.self, i);
            if (fNames.states.contains(name)) continue;
            const Type& member = get_type(type.member_types[i]);
            const auto initial = fNames.initialValues.find(name);
            std::string value;
            if (initial != fNames.initialValues.end()) {
                size_t next = 0;
                value = " = " + Constant(member, initial->second, &next);
            }
            statement("uniform ", variable_decl(member, fNames.prefix + name), value, ";");
        }
    }

    // Takes as many values as the type has.
    std::string Constant(const Type& type, const std::vector<double>& values, size_t* next) {
        std::vector<std::string> parts;
        if (!type.array.empty()) {
            Type element = get_type(type.parent_type);
            for (uint32_t i = 0; i < type.array.back(); ++i)
                parts.push_back(Constant(element, values, next));
        } else if (type.basetype == Type::Struct) {
            for (const uint32_t member : type.member_types)
                parts.push_back(Constant(get_type(member), values, next));
        } else {
            for (uint32_t i = 0; i < type.vecsize * type.columns; ++i) {
                const double value = *next < values.size() ? values[*next] : 0;
                ++*next;
                char number[32];
                std::snprintf(number, sizeof number, type.basetype == Type::Int ? "%.0f" : "%.9e",
                              value);
                parts.push_back(number);
            }
        }
        std::string result = type_to_glsl_constructor(type) + "(";
        for (const std::string& part : parts)
            result += (&part == parts.data() ? "" : ", ") + part;
        return result + ")";
    }

    // ---- Samplers

    // GLSL 1.20 has no unsigned numbers, and Cg hardly any.
    std::string type_to_glsl(const Type& type, uint32_t id = 0) override {
        Type known = type;
        if (known.basetype == Type::UInt) known.basetype = Type::Int;
        return CompilerGLSL::type_to_glsl(known, id);
    }

    std::string image_type_glsl(const Type& type, uint32_t id) override {
        return fRectangles.contains(id) ? "sampler2DRect" : CompilerGLSL::image_type_glsl(type, id);
    }

    std::string to_function_name(const TextureFunctionNameArguments& call) override {
        std::string name = CompilerGLSL::to_function_name(call);
        const auto* image = maybe_get_backing_variable(call.base.img);
        if (image && fRectangles.contains(image->self)) name.insert(name.find("2D") + 2, "Rect");
        return name;
    }

    // ---- Operators

    // GLSL's own remainders are undefined for negative numbers, or have the sign of the divisor.
    void emit_instruction(const spirv_cross::Instruction& instruction) override {
        if (instruction.op == spv::OpAny || instruction.op == spv::OpAll) {
            const uint32_t* operands = stream(instruction);
            if (expression_type(operands[2]).vecsize == 1) // GLSL's any() takes no single value
                return emit_unary_op(operands[0], operands[1], operands[2], "");
        }
        const bool isWhole = instruction.op == spv::OpSRem || instruction.op == spv::OpSMod;
        if (!isWhole && instruction.op != spv::OpFRem && instruction.op != spv::OpFMod)
            return CompilerGLSL::emit_instruction(instruction);
        const uint32_t* operands = stream(instruction);
        const uint32_t result = operands[1], dividend = operands[2], divisor = operands[3];
        const std::string a = to_enclosed_expression(dividend);
        const std::string b = to_enclosed_expression(divisor);
        const std::string ratio = a + " / " + b;
        const std::string whole =
            isWhole ? "(" + ratio + ")" : "sign(" + ratio + ") * floor(abs(" + ratio + "))";
        emit_op(operands[0], result, a + " - " + b + " * " + whole,
                should_forward(dividend) && should_forward(divisor));
        inherit_expression_dependencies(result, dividend);
        inherit_expression_dependencies(result, divisor);
    }

    const QelCgStage fStage;
    const QelGLSLNames& fNames;
    std::set<uint32_t> fRectangles;
    std::map<std::string, std::string> fInputs;
    uint32_t fParameters = 0; // the type of the block that holds them
};

} // namespace

QelGLSLText QelWriteGLSL(std::vector<uint32_t> spirv, QelCgStage stage, const QelGLSLNames& names) {
    return Writer(std::move(spirv), stage, names).Write();
}
