#include "platform/cg/QelGLSLWriter.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <spirv_cross/spirv_glsl.hpp>

namespace {

// GLSL 1.20 knows no unsigned numbers, no operators for single bits and no "switch".
bool needsNewerGLSL(const std::vector<uint32_t>& spirv) {
    constexpr size_t kHeader = 5;
    for (size_t at = kHeader; at < spirv.size(); at += std::max(spirv[at] >> 16, 1u)) {
        const uint32_t operation = spirv[at] & 0xffff, words = spirv[at] >> 16;
        constexpr uint32_t kOnlyDefault = 3; // is written as a loop
        if (operation == spv::OpSwitch && words > kOnlyDefault) return true;
        if (operation >= spv::OpShiftRightLogical && operation <= spv::OpBitCount) return true;
        if (operation == spv::OpExtInst && spirv[at + 4] >= GLSLstd450FindILsb &&
            spirv[at + 4] <= GLSLstd450FindUMsb)
            return true;
    }
    return false;
}

class Writer : public spirv_cross::CompilerGLSL {
public:
    Writer(std::vector<uint32_t> spirv, QelCgStage stage, const QelGLSLNames& names)
        : CompilerGLSL(std::move(spirv)),
          fStage(stage),
          fNames(names),
          fNeedsNewerGLSL(needsNewerGLSL(ir.spirv)) {}

    QelGLSLText Write() {
        Options settings = get_common_options();
        settings.version = fNeedsNewerGLSL ? 130 : 120;
        settings.es = false;
        settings.enable_420pack_extension = false;
        set_common_options(settings);
        if (fNeedsNewerGLSL)
            for (const char* extension : {"gpu_shader5", "shading_language_packing"})
                add_header_line(std::string("#extension GL_ARB_") + extension + " : enable");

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
            const Type& type = get_type(fParameters);
            for (uint32_t i = 0; i < type.member_types.size(); ++i)
                fParameterNames.push_back(get_member_name(fParameters, i));
            KeepRowsAsColumns(type);
        }
        for (const auto& [parameter, state] : fNames.states)
            add_header_line("#define " + fNames.prefix + parameter + " " + state);
        return {compile(), std::move(fInputs)};
    }

private:
    using Type = spirv_cross::SPIRType;

    // ---- Inputs and outputs

    // The program works on variables of its own, which are copied from or to OpenGL's. An array or
    // a matrix takes one of those for each of its vectors.
    void Bind(const spirv_cross::Resource& variable, bool isInput) {
        const Type& type = get_type(variable.type_id);
        const std::string name = (isInput ? "in_" : "out_") + std::to_string(variable.id);
        set_name(variable.id, name);
        set_remapped_variable_state(variable.id, true); // declared here
        add_header_line(variable_decl(type, name) + ";");
        auto& steps = isInput ? EntryFunction().fixup_hooks_in : EntryFunction().fixup_hooks_out;
        const uint32_t count = (type.array.empty() ? 1 : type.array[0]) * type.columns;
        for (uint32_t i = 0; i < count; ++i) {
            const QelGLSLVariable openGL = FindOpenGL(variable, i, isInput);
            if (isInput) fInputs.emplace(variable.name, openGL.name);
            std::string own = name;
            if (!type.array.empty()) own += Index(i / type.columns);
            if (type.columns > 1) own += Index(i % type.columns);
            const std::string line =
                isInput ? own + " = " + Resized(openGL.name, openGL.size, type) + ";"
                        : openGL.name + " = " + Resized(own, type, openGL.size) + ";";
            steps.push_back([this, line] { statement(line); });
        }
    }

    // OpenGL's variable for one vector of an input or output.
    QelGLSLVariable FindOpenGL(const spirv_cross::Resource& variable, uint32_t vector,
                               bool isInput) {
        // An array in a struct comes as a variable for each element: "corner.uv[1]".
        std::string path = variable.name;
        if (path.ends_with(']')) {
            const size_t index = path.rfind('[');
            vector +=
                uint32_t(std::atoi(path.c_str() + index + 1)) * get_type(variable.type_id).columns;
            path.resize(index);
        }
        const std::string semantic =
            get_decoration_string(variable.id, spv::DecorationUserSemantic);
        const bool isBetweenHalves = isInput == (fStage == QelCgStage::kFragment);
        if (semantic.empty() && isBetweenHalves && path != "@entryPointOutput")
            return {DeclarePassed(path, vector)};
        const QelGLSLVariable found = QelFindSemantic(semantic, vector, fStage, isInput);
        if (!found.name.empty()) return found;
        throw spirv_cross::CompilerError(semantic.empty() ? "'" + path + "' has no semantic"
                                                          : "the semantic '" + semantic + "' of '" +
                                                                path + "' can't be used here");
    }

    // Without semantics the halves find each other's values by name. A struct's own name doesn't
    // count: it is the parameter's in one half, and the result in the other.
    std::string DeclarePassed(const std::string& path, uint32_t vector) {
        std::string name = "passed_";
        for (const char c : path.substr(path.find('.') + 1))
            if (c != ']') name += std::isalnum(static_cast<unsigned char>(c)) ? c : '_';
        name.append("_").append(std::to_string(vector));
        add_header_line("varying vec4 " + name + ";");
        return name;
    }

    spirv_cross::SPIRFunction& EntryFunction() {
        return get<spirv_cross::SPIRFunction>(ir.default_entry_point);
    }

    static std::string Index(uint32_t index) {
        return std::string("[").append(std::to_string(index)).append("]");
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
        std::string resized = Resized(value, from, to.vecsize);
        if (to.basetype == Type::Float) return resized;
        // Between the corners a whole number may come out as 6.9999995.
        if (fStage == QelCgStage::kFragment && value != "gl_FragCoord")
            resized = "floor(" + resized + " + 0.5)";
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
                   ? fParameterNames.at(index)
                   : CompilerGLSL::to_member_reference(base, type, index, isResolved);
    }

    // One uniform for all parameters would keep the unused ones alive.
    void emit_buffer_block(const spirv_cross::SPIRVariable& block) override {
        const Type& type = get<Type>(block.basetype);
        for (uint32_t i = 0; i < type.member_types.size(); ++i) {
            const std::string& name = fParameterNames.at(i);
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

    std::string type_to_glsl(const Type& type, uint32_t id = 0) override {
        Type known = type;
        if (known.basetype == Type::UInt && !fNeedsNewerGLSL) known.basetype = Type::Int;
        return CompilerGLSL::type_to_glsl(known, id);
    }

    std::string image_type_glsl(const Type& type, uint32_t id) override {
        return fRectangles.contains(id) ? "sampler2DRect" : CompilerGLSL::image_type_glsl(type, id);
    }

    std::string to_function_name(const TextureFunctionNameArguments& call) override {
        std::string name = CompilerGLSL::to_function_name(call);
        const auto* image = maybe_get_backing_variable(call.base.img);
        constexpr size_t kWord = 7; // "texture", with or without "2D" behind it
        if (image && fRectangles.contains(image->self))
            name.replace(kWord, name.compare(kWord, 2, "2D") == 0 ? 2 : 0, "2DRect");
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

    // The writer makes "a *= b + c" of "a = a * b + c" unless the product stands in brackets.
    void emit_glsl_op(uint32_t type, uint32_t result, uint32_t operation, const uint32_t* operands,
                      uint32_t count) override {
        if (operation != GLSLstd450Fma)
            return CompilerGLSL::emit_glsl_op(type, result, operation, operands, count);
        const std::string product = "(" + to_enclosed_expression(operands[0]) + " * " +
                                    to_enclosed_expression(operands[1]) + ")";
        emit_op(type, result, product + " + " + to_enclosed_expression(operands[2]),
                std::all_of(operands, operands + count,
                            [this](uint32_t operand) { return should_forward(operand); }));
        for (uint32_t i = 0; i < count; ++i)
            inherit_expression_dependencies(result, operands[i]);
    }

    const QelCgStage fStage;
    const QelGLSLNames& fNames;
    const bool fNeedsNewerGLSL;
    std::set<uint32_t> fRectangles;
    std::map<std::string, std::string> fInputs;
    uint32_t fParameters = 0; // the type of the block that holds them
    // Behind the prefix each may keep its name, also one that GLSL uses, such as "textureSize".
    std::vector<std::string> fParameterNames;
};

} // namespace

QelGLSLText QelWriteGLSL(std::vector<uint32_t> spirv, QelCgStage stage, const QelGLSLNames& names) {
    return Writer(std::move(spirv), stage, names).Write();
}
