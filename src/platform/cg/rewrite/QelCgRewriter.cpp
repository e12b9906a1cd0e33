#include "platform/cg/rewrite/QelCgRewriter.h"

#include "platform/cg/rewrite/QelCgArrayLengths.h"
#include "platform/cg/rewrite/QelCgDeclaration.h"
#include "platform/cg/rewrite/QelCgStates.h"
#include "platform/cg/rewrite/QelCgWords.h"

namespace {

// The front end crashes on some texts with a bracket too few or too many.
std::string findBracketError(std::span<const QelCgToken> tokens) {
    constexpr std::string_view kOpening = "([{", kClosing = ")]}";
    constexpr size_t kDeepest = 1000; // more would take the whole stack
    std::string open;
    for (size_t i = 0; i < tokens.size(); ++i) {
        const std::string& text = tokens[i].text;
        if (tokens[i].IsOneOf(kOpening)) open += text;
        if (open.size() > kDeepest)
            return QelTellCgError(tokens.first(i + 1), "'" + text + "' is nested too deeply");
        if (!tokens[i].IsOneOf(kClosing)) continue;
        if (open.empty() || open.back() != kOpening[kClosing.find(text)])
            return QelTellCgError(tokens.first(i + 1), "'" + text + "' closes nothing");
        open.pop_back();
    }
    if (open.empty()) return {};
    return QelTellCgError(tokens, std::string("'") + open.back() + "' is never closed");
}

// Goes through what stands outside of functions: structs, parameters, constants, functions.
class Rewriter {
public:
    Rewriter(QelCgArrayLengths arrays, std::string_view entry)
        : fCursor(std::move(arrays.program)),
          fArrayLengths(std::move(arrays.lengths)),
          fEntry(entry) {}

    QelRewrittenCg Rewrite() {
        while (!fCursor.AtEnd())
            RewriteDeclaration();
        fCursor.Emit("void qelStart() {" + fStart + "}");
        fResult.text = "void qelStart();";
        for (const auto& [name, state] : fExpressions.States()) {
            const bool isMatrix = state.find("Matrix") != state.npos;
            fResult.text += (isMatrix ? "float4x4 " : "float4 ") + name + "; ";
            fResult.states[name] = state;
        }
        QelWriteCgTokens(fCursor.Written(), &fResult.text);
        fResult.error = fCursor.Error();
        return std::move(fResult);
    }

private:
    void RewriteDeclaration() {
        if (fCursor.Is("technique") || fCursor.Is("interface")) return SkipBlock();
        if (fCursor.Is("typedef")) return fExpressions.CopyTo(";");
        if (fCursor.Accept(";")) return fCursor.Emit(";");
        QelCgDeclaration first = QelReadCgType(fCursor);
        if (first.type == "struct") {
            first.type = RewriteStruct();
            if (fCursor.Accept(";")) return;
        }
        first.name = QelReadCgName(fCursor);
        if (fCursor.Is("(")) {
            const QelCgStructSamplers outside = fSamplers;
            RewriteFunction(first);
            fSamplers = outside;
            return;
        }
        if (first.type == "void") fCursor.Fail("follows a variable without a type");
        RewriteVariables(first);
    }

    void SkipBlock() {
        fCursor.SkipTo("{");
        fCursor.Skip();
        fCursor.SkipTo("}");
        fCursor.Skip();
    }

    void EmitVariable(const std::string& type, const QelCgDeclaration& variable) {
        fCursor.Emit(type);
        fCursor.Emit(variable.name);
        fCursor.Emit(variable.dimensions);
    }

    // ---- Structs

    // Returns its name.
    std::string RewriteStruct() {
        const std::string name = fCursor.Is("{")
                                     ? "qelStruct" + std::to_string(fCursor.Written().size())
                                     : QelReadCgName(fCursor).text;
        fCursor.Emit("struct");
        fCursor.Emit(name);
        if (fCursor.Is(":")) fCursor.SkipTo("{");
        fCursor.Emit("{");
        fCursor.Skip();
        bool isEmpty = true;
        while (!fCursor.AtEnd() && !fCursor.Is("}"))
            isEmpty &= !RewriteMembers(name);
        if (isEmpty) fCursor.Emit("float qelNothing;");
        fCursor.Skip();
        fCursor.Emit("};");
        return name;
    }

    // "float3 a, b[2];" or a method. Returns whether the struct has a member of them.
    bool RewriteMembers(const std::string& structName) {
        QelCgDeclaration member = QelReadCgType(fCursor);
        bool isMember = false;
        do {
            member.name = QelReadCgName(fCursor);
            if (fCursor.Is("(")) {
                CopyMethod(member);
                return isMember;
            }
            QelReadCgRest(fCursor, fExpressions, &member);
            if (QelIsCgSampler(member.type)) {
                fSamplers.AddMember(structName, member.name.text, member.type);
                continue;
            }
            isMember = true;
            EmitVariable(QelRewriteCgStoredType(member.type), member);
            if (!member.semantic.empty()) fCursor.Emit(": " + member.semantic);
            fCursor.Emit(";");
        } while (fCursor.Accept(","));
        fCursor.Expect(";");
        return isMember;
    }

    void CopyMethod(const QelCgDeclaration& method) {
        fCursor.Emit(method.type);
        fCursor.Emit(method.name);
        fExpressions.CopyBefore("{");
        fExpressions.CopyThrough("}");
    }

    // ---- Variables

    void RewriteVariables(QelCgDeclaration& variable) {
        const bool isConstant =
            variable.Has("static") || (variable.Has("const") && !variable.Has("uniform"));
        do {
            if (variable.name.text.empty()) variable.name = QelReadCgName(fCursor);
            QelReadCgRest(fCursor, fExpressions, &variable);
            // The host gives constants that have no value here, and the texture of each sampler,
            // which would crash the front end as a constant. Other static variables are the
            // program's own.
            const bool isGiven =
                !fCursor.Is("=") && (variable.Has("const") || QelIsCgSampler(variable.type));
            if (isConstant && !isGiven)
                DeclareConstant(variable);
            else
                DeclareParameter(variable);
            variable.name.text.clear();
        } while (fCursor.Accept(","));
        fCursor.Expect(";");
    }

    void DeclareConstant(const QelCgDeclaration& constant) {
        // The front end would multiply constant matrices itself, and not by element.
        const bool isConst = constant.Has("const") && !QelIsCgMatrix(constant.type);
        // The front end thinks that a call in the value comes from the function above, and drops
        // functions that the entry doesn't reach. So each constant has one above it for the entry.
        const std::string caller = "qelValue" + std::to_string(fCursor.Written().size()) + "()";
        fCursor.Emit("void " + caller + " {}");
        fStart += caller + ";";
        fCursor.Emit(isConst ? "static const" : "static");
        EmitVariable(constant.type, constant);
        if (fCursor.Is("=")) fExpressions.CopyBefore(",;");
        fCursor.Emit(";");
    }

    void DeclareParameter(const QelCgDeclaration& parameter) {
        const std::string& name = parameter.name.text;
        const std::string type = QelRewriteCgStoredType(parameter.type);
        // Two files may declare the same parameter for one program.
        if (parameter.isEffect || !fParameters.insert(name).second) return fCursor.SkipTo(",;)");
        if (parameter.isRectangle) fResult.rectangles.insert(name);
        BindToState(parameter);
        const auto declare = [&](const char* what, const std::string& ofType,
                                 const std::string& called) {
            fCursor.Emit(what);
            fCursor.Emit(ofType);
            fCursor.Emit(called);
            fCursor.Emit(parameter.dimensions);
        };
        declare("uniform", type, name);
        fCursor.Emit(";");
        for (const auto& [samplerType, called] : fSamplers.AddVariable(type, name)) {
            declare("uniform", samplerType, called);
            fCursor.Emit(";");
        }
        if (!fCursor.Is("=")) return;
        if (QelIsCgSampler(type)) return fCursor.SkipTo(",;)");
        declare("static const", type, std::string(kQelInitialValue) + name);
        fExpressions.CopyBefore(",;)");
        fCursor.Emit(";");
    }

    // "uniform float4x4 toView : state.matrix.modelview".
    void BindToState(const QelCgDeclaration& parameter) {
        if (!parameter.semantic.starts_with("state.")) return;
        const std::string state = QelFindCgState(parameter.semantic.substr(6));
        if (state.empty())
            fCursor.Fail("follows '" + parameter.semantic + "', which doesn't exist");
        fResult.states[parameter.name.text] = state;
    }

    // ---- Functions

    void RewriteFunction(const QelCgDeclaration& function) {
        const bool isEntry = function.name == fEntry;
        fExpressions.AddFunction(function.name.text);
        const QelCgTokens parameters = RewriteFunctionParameters(isEntry);
        const std::string semantic = ReadFunctionSemantic();
        if (isEntry && fCursor.Is(";")) return fCursor.Skip();
        const QelCgTokens whole = fCursor.Capture([&] {
            fCursor.Emit(function.type);
            fCursor.Emit(function.name);
            fCursor.Emit("(");
            fCursor.Emit(parameters);
            fCursor.Emit(")");
            if (!semantic.empty()) fCursor.Emit(": " + semantic);
            const bool hasBody = fCursor.Accept("{");
            if (hasBody) fCursor.Emit(QelReadCgTokens(isEntry ? "{ qelStart();" : "{"));
            fExpressions.CopyTo(hasBody ? "}" : ";");
        });
        for (const QelCgTokens& copy : QelCopyCgFunction(whole, fArrayLengths))
            fCursor.Emit(copy);
    }

    std::string ReadFunctionSemantic() {
        const std::string semantic = fCursor.Accept(":") ? fCursor.Peek().text : "";
        if (!semantic.empty()) fCursor.Skip();
        if (!fCursor.Is("{") && !fCursor.Is(";"))
            fCursor.Fail("follows the head of a function"); // the front end would crash
        return semantic;
    }

    // From bracket to bracket. Uniforms of the entry leave them: they are parameters of the
    // program.
    QelCgTokens RewriteFunctionParameters(bool ofEntry) {
        fCursor.Skip();
        QelCgTokens parameters;
        while (!fCursor.AtEnd() && !fCursor.Is(")")) {
            QelCgDeclaration parameter = QelReadCgType(fCursor);
            if (parameter.type == "void") break;
            if (fCursor.Peek().IsWord())
                parameter.name = QelReadCgName(fCursor);
            else if (ofEntry) // the front end crashes without a name
                parameter.name.text = " qelUnused" + std::to_string(parameters.size());
            QelReadCgRest(fCursor, fExpressions, &parameter);
            if (ofEntry && parameter.Has("uniform")) {
                DeclareParameter(parameter);
            } else {
                if (!ofEntry) parameter.semantic.clear();
                if (parameter.Has("uniform") && fCursor.Is("=")) fCursor.SkipTo(",)");
                const QelCgTokens tokens = fCursor.Capture([&] { WriteParameter(parameter); });
                if (!parameters.empty()) parameters.push_back({"", ","});
                parameters.insert(parameters.end(), tokens.begin(), tokens.end());
            }
            if (!fCursor.Is(")")) fCursor.Expect(",");
        }
        fCursor.Skip();
        return parameters;
    }

    void WriteParameter(const QelCgDeclaration& parameter) {
        for (const char* direction : {"in", "out", "inout", "const"})
            if (parameter.Has(direction)) fCursor.Emit(direction);
        EmitVariable(parameter.type, parameter);
        if (!parameter.semantic.empty()) fCursor.Emit(": " + parameter.semantic);
        if (fCursor.Is("=")) fExpressions.CopyBefore(",)");
        for (const auto& [type, name] :
             fSamplers.AddVariable(parameter.type, parameter.name.text)) {
            fCursor.Emit(", " + type);
            fCursor.Emit(name);
            fCursor.Emit(parameter.dimensions);
        }
    }

    QelCgCursor fCursor;
    const std::set<int> fArrayLengths;
    const std::string_view fEntry;
    QelCgStructSamplers fSamplers;
    QelCgExpressions fExpressions{fCursor, fSamplers};
    QelRewrittenCg fResult;
    std::set<std::string> fParameters;
    std::string fStart; // what the entry does first
};

} // namespace

QelRewrittenCg QelRewriteCg(std::string_view text, std::string_view entry) {
    QelCgTokens tokens = QelReadCgTokens(text);
    QelRewrittenCg result;
    result.error = findBracketError(tokens);
    if (!result.error.empty()) return result;
    return Rewriter(QelReadCgArrayLengths(std::move(tokens)), entry).Rewrite();
}
