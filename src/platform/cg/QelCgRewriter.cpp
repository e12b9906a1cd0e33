#include "platform/cg/QelCgRewriter.h"

#include <algorithm>
#include <cctype>
#include <functional>
#include <iterator>
#include <span>
#include <utility>
#include <vector>

#include "platform/cg/QelCgStates.h"
#include "platform/cg/QelCgTokens.h"
#include "platform/cg/QelCgWords.h"

namespace {

std::string errorAt(std::span<const QelCgToken> before, const std::string& what) {
    long line = 1;
    for (const QelCgToken& token : before)
        line += std::ranges::count(token.space, '\n');
    return "ERROR: 0:" + std::to_string(line) + ": " + what + "\n";
}

// The front end crashes on some texts with a bracket too few or too many.
std::string findBracketError(std::span<const QelCgToken> tokens) {
    constexpr std::string_view kOpening = "([{", kClosing = ")]}";
    std::string open;
    for (size_t i = 0; i < tokens.size(); ++i) {
        const std::string& text = tokens[i].text;
        if (text.size() != 1) continue;
        if (kOpening.find(text) != kOpening.npos) open += text;
        const size_t kind = kClosing.find(text);
        if (kind == kClosing.npos) continue;
        if (open.empty() || open.back() != kOpening[kind])
            return errorAt(tokens.first(i + 1), "'" + text + "' closes nothing");
        open.pop_back();
    }
    if (open.empty()) return {};
    return errorAt(tokens, std::string("'") + open.back() + "' is never closed");
}

// "[4]" or "[2 * COUNT][3]".
bool areArraySizes(const QelCgTokens& tokens) {
    bool isOperand = false; // the last token ends one
    for (const QelCgToken& token : tokens) {
        const bool starts = token.IsWord() || token.IsNumber() || token == "(";
        if (starts && isOperand) return false;
        if (std::string_view("*/%+-)").find(token.text) != std::string_view::npos && !isOperand &&
            !(token == "-"))
            return false;
        if (!starts && std::string_view("[]*/%+-)").find(token.text) == std::string_view::npos)
            return false;
        isOperand = token.IsWord() || token.IsNumber() || token == ")";
    }
    return true;
}

class Rewriter {
public:
    Rewriter(QelCgTokens tokens, std::string_view entry)
        : fTokens(std::move(tokens)), fEntry(entry) {}

    QelRewrittenCg Rewrite() {
        while (!AtEnd())
            RewriteDeclaration();
        for (const auto& [name, state] : fResult.states)
            if (name.starts_with(kState))
                fResult.text +=
                    (state.find("Matrix") != state.npos ? "float4x4 " : "float4 ") + name + "; ";
        fResult.text += QelWriteCgTokens(fOut);
        return std::move(fResult);
    }

private:
    static constexpr std::string_view kState = "qelState_";

    struct Variable {
        std::string type;
        QelCgTokens origin; // of a copy
    };
    struct Declared {
        std::set<std::string> qualifiers;
        std::string type;
        QelCgToken name;
        QelCgTokens dimensions;
        std::string semantic;
        bool isRectangle = false, isEffect = false;
        bool Has(const char* qualifier) const { return qualifiers.contains(qualifier); }
    };

    // ---- Tokens

    bool AtEnd() const { return fAt >= fTokens.size(); }
    const QelCgToken& Peek(size_t ahead = 0) const {
        static const QelCgToken kNone;
        return fAt + ahead < fTokens.size() ? fTokens[fAt + ahead] : kNone;
    }
    bool Is(std::string_view text) const { return Peek() == text; }

    // The line ends before a skipped token stay, so that errors are told with the right line.
    QelCgToken Take() {
        QelCgToken token = Peek();
        token.space.insert(0, std::exchange(fSpace, {}));
        ++fAt;
        return token;
    }
    void Skip() {
        fSpace += Peek().space;
        ++fAt;
    }
    // To one of the signs, brackets skipped as a whole.
    void SkipTo(std::string_view signs) {
        for (int depth = 0; !AtEnd(); Skip()) {
            const std::string& text = Peek().text;
            if (depth == 0 && text.size() == 1 && signs.find(text) != signs.npos) return;
            depth += Is("(") + Is("{") + Is("[") - Is(")") - Is("}") - Is("]");
        }
    }
    bool Accept(std::string_view text) {
        if (!Is(text)) return false;
        Skip();
        return true;
    }
    void Emit(std::string text) {
        fOut.push_back({std::exchange(fSpace, {}) + " ", std::move(text)});
    }
    void Emit(const QelCgTokens& tokens) { fOut.insert(fOut.end(), tokens.begin(), tokens.end()); }

    QelCgTokens Capture(const std::function<void()>& write) {
        QelCgTokens before = std::exchange(fOut, {});
        write();
        return std::exchange(fOut, std::move(before));
    }

    void Fail(const std::string& why) {
        if (fResult.error.empty())
            fResult.error = errorAt(std::span(fTokens).first(std::min(fAt + 1, fTokens.size())),
                                    "'" + Peek().text + "' " + why);
    }
    void Expect(std::string_view sign) {
        if (!Accept(sign)) Fail("in place of '" + std::string(sign) + "'");
    }

    // ---- Declarations

    void RewriteDeclaration() {
        if (Is("technique") || Is("interface")) {
            SkipTo("{");
            Skip();
            SkipTo("}");
            return Skip();
        }
        if (Is("typedef")) return CopyTo(";");
        if (Accept(";")) return Emit(";");
        Declared first = ReadType();
        if (first.type == "struct") {
            first.type = RewriteStruct();
            if (Accept(";")) return;
        }
        first.name = ReadName();
        if (Is("(")) return RewriteFunction(first);
        if (first.type == "void") Fail("follows a variable without a type");
        RewriteVariables(first);
    }

    Declared ReadType() {
        Declared declared;
        for (; QelIsCgQualifier(Peek().text); Skip())
            declared.qualifiers.insert(Peek().text);
        declared.isRectangle = Is("samplerRECT");
        declared.isEffect = QelIsCgEffectType(Peek().text);
        declared.type = QelRewriteCgWord(Peek().text);
        Skip();
        return declared;
    }

    QelCgToken ReadName() {
        QelCgToken name = Take();
        name.text = QelRewriteCgWord(name.text);
        return name;
    }

    // Behind the name: "[2] : SEMANTIC <annotations>".
    void ReadRest(Declared* declared) {
        declared->dimensions = Capture([&] {
            while (Is("["))
                CopyThrough("]");
        });
        if (!areArraySizes(declared->dimensions)) Fail("is no size of an array"); // it would crash
        if (Accept(":")) {
            for (; !AtEnd() && !Is("=") && !Is(",") && !Is(";") && !Is(")") && !Is("<"); Skip()) {
                declared->semantic += Peek().text;
                if (Accept("(")) SkipTo(")");
            }
        }
        if (Accept("<")) {
            SkipTo(">");
            Skip();
        }
    }

    void RewriteVariables(Declared& variable) {
        const bool isConstant =
            variable.Has("static") || (variable.Has("const") && !variable.Has("uniform"));
        do {
            if (variable.name.text.empty()) variable.name = ReadName();
            variable.semantic.clear();
            ReadRest(&variable);
            if (isConstant)
                DeclareConstant(variable);
            else
                DeclareParameter(variable);
            variable.name.text.clear();
        } while (Accept(","));
        Expect(";");
    }

    void DeclareConstant(const Declared& constant) {
        Emit(constant.Has("const") ? "static const" : "static");
        Emit(constant.type);
        fOut.push_back(constant.name);
        Emit(constant.dimensions);
        if (Is("=")) CopyBefore(",;");
        Emit(";");
    }

    void DeclareParameter(const Declared& parameter) {
        const std::string& name = parameter.name.text;
        const std::string type = QelRewriteCgStoredType(parameter.type);
        // Two files may declare the same parameter for one program.
        if (parameter.isEffect || !fParameters.insert(name).second) return SkipTo(",;)");
        if (parameter.isRectangle) fResult.rectangles.insert(name);
        if (parameter.semantic.starts_with("state.")) {
            const std::string state = QelFindCgState(parameter.semantic.substr(6));
            if (state.empty()) Fail("follows '" + parameter.semantic + "', which doesn't exist");
            fResult.states[name] = state;
        }
        const auto declare = [&](std::string what, const std::string& ofType,
                                 const std::string& called) {
            Emit(std::move(what));
            Emit(ofType);
            Emit(called);
            Emit(parameter.dimensions);
        };
        declare("uniform", type, name);
        Emit(";");
        DeclareSamplers(type, name, [&](const std::string& sampler, const std::string& called) {
            declare("uniform", sampler, called);
            Emit(";");
        });
        if (!Is("=")) return;
        if (QelIsCgSampler(type)) return SkipTo(",;)");
        declare("static const", type, std::string(kQelInitialValue) + name);
        CopyBefore(",;)");
        Emit(";");
    }

    // Those of a struct stand beside it.
    void DeclareSamplers(
        const std::string& type, const std::string& name,
        const std::function<void(const std::string&, const std::string&)>& declare) {
        const auto found = fSamplers.find(type);
        if (found == fSamplers.end()) return;
        fVariables[name] = {type, {}};
        for (const auto& [member, sampler] : found->second)
            declare(sampler, name + "_" + member);
    }

    // Returns its name.
    std::string RewriteStruct() {
        const std::string name =
            Is("{") ? "qelStruct" + std::to_string(fOut.size()) : ReadName().text;
        Emit("struct");
        Emit(name);
        if (Is(":")) SkipTo("{");
        Emit("{");
        Skip();
        bool isEmpty = true;
        while (!AtEnd() && !Is("}")) {
            Declared member = ReadType();
            bool isMethod = false;
            do {
                member.name = ReadName();
                isMethod = Is("(");
                if (isMethod) {
                    CopyMethod(member);
                    break;
                }
                member.semantic.clear();
                ReadRest(&member);
                if (QelIsCgSampler(member.type)) {
                    fSamplers[name][member.name.text] = member.type;
                    continue;
                }
                isEmpty = false;
                Emit(QelRewriteCgStoredType(member.type));
                fOut.push_back(member.name);
                Emit(member.dimensions);
                if (!member.semantic.empty()) Emit(": " + member.semantic);
                Emit(";");
            } while (Accept(","));
            if (!isMethod) Expect(";");
        }
        if (isEmpty) Emit("float qelNothing;");
        Skip();
        Emit("};");
        return name;
    }

    void CopyMethod(const Declared& method) {
        Emit(method.type);
        fOut.push_back(method.name);
        CopyBefore("{");
        CopyThrough("}");
    }

    void RewriteFunction(const Declared& function) {
        const auto globals = fVariables;
        const bool isEntry = function.name == fEntry;
        fFunctions.insert(function.name.text);
        Skip();
        QelCgTokens parameters;
        while (!AtEnd() && !Is(")")) {
            Declared parameter = ReadType();
            if (parameter.type == "void") break;
            if (!Is(",") && !Is(")")) parameter.name = ReadName();
            ReadRest(&parameter);
            if (isEntry && parameter.Has("uniform")) {
                DeclareParameter(parameter);
            } else {
                if (!isEntry) parameter.semantic.clear();
                if (parameter.Has("uniform") && Is("=")) SkipTo(",)");
                const QelCgTokens tokens = Capture([&] { WriteParameter(parameter); });
                if (!parameters.empty()) parameters.push_back({"", ","});
                parameters.insert(parameters.end(), tokens.begin(), tokens.end());
            }
            if (!Is(")")) Expect(",");
        }
        Skip();
        const QelCgTokens semantic = Capture([&] { CopyBefore("{;"); });
        if (isEntry && Is(";")) return Skip();
        Emit(function.type);
        fOut.push_back(function.name);
        Emit("(");
        Emit(parameters);
        Emit(")");
        Emit(semantic);
        if (Is("{"))
            CopyThrough("}");
        else
            CopyThrough(";");
        fVariables = globals;
    }

    void WriteParameter(const Declared& parameter) {
        for (const char* direction : {"in", "out", "inout", "const"})
            if (parameter.Has(direction)) Emit(direction);
        Emit(parameter.type);
        fOut.push_back(parameter.name);
        Emit(parameter.dimensions);
        if (!parameter.semantic.empty()) Emit(": " + parameter.semantic);
        if (Is("=")) CopyBefore(",)");
        DeclareSamplers(parameter.type, parameter.name.text,
                        [&](const std::string& sampler, const std::string& called) {
                            Emit(", " + sampler);
                            Emit(called);
                            Emit(parameter.dimensions);
                        });
    }

    // ---- Statements and expressions

    void CopyBefore(std::string_view signs) {
        for (int depth = 0; !AtEnd();) {
            const std::string& text = Peek().text;
            if (depth == 0 && text.size() == 1 && signs.find(text) != signs.npos) return;
            depth += Is("(") + Is("{") + Is("[") - Is(")") - Is("}") - Is("]");
            CopyToken();
        }
    }
    void CopyTo(std::string_view sign) {
        CopyBefore(sign);
        CopyToken();
    }
    // From an opening bracket to its end.
    void CopyThrough(std::string_view sign) {
        if (!Is(sign)) CopyToken();
        CopyTo(sign);
    }

    void CopyToken() {
        if (Peek().IsNumber()) return CopyNumber();
        if (Is("glstate")) return WriteState();
        if (Is("discard") && !(Peek(1) == ";")) return CopyDiscard();
        if (fSamplers.contains(Peek().text) && Peek(1).IsWord()) return CopyVariable();
        if (Is(".") && Peek(1).IsWord()) return CopyMember();
        if (Is("(")) fArguments.push_back(fOut.size() + 1);
        if ((Is(",") || Is(")")) && !fArguments.empty()) PassSamplers();
        if (Is(")") && !fArguments.empty()) fArguments.pop_back();
        if (Is(",") && !fArguments.empty()) fArguments.back() = fOut.size() + 1;
        QelCgToken token = Take();
        token.text = Is("(") ? QelRewriteCgCall(token.text, fFunctions.contains(token.text))
                             : QelRewriteCgWord(token.text);
        fOut.push_back(std::move(token));
    }

    // Without the suffixes of short types.
    void CopyNumber() {
        QelCgToken number = Take();
        if (number.text.back() == 'h') number.text.pop_back();
        fOut.push_back(std::move(number));
        Accept("x");
    }

    // "discard a > b;" has its condition behind it.
    void CopyDiscard() {
        Skip();
        Emit("{ if (");
        CopyBefore(";}");
        Emit(") discard; }");
        Expect(";");
    }

    // "glstate.matrix.mvp" becomes a parameter.
    void WriteState() {
        std::string path, name(kState), state;
        size_t length = 1;
        for (size_t i = 2; !Peek(i).text.empty() && QelBeginsCgState(path + Peek(i).text); ++i) {
            path += Peek(i).text;
            const std::string found = QelFindCgState(path);
            if (found.empty()) continue;
            state = found;
            length = i + 1;
        }
        if (state.empty()) return fOut.push_back(Take()); // the front end tells of it
        std::ranges::copy_if(state, std::back_inserter(name), isalnum);
        fResult.states[name] = state;
        for (size_t i = 0; i < length; ++i)
            Skip();
        Emit(name);
    }

    // "Light light = lights[i];" in a function: its samplers are still those of the other one.
    void CopyVariable() {
        const std::string type = Peek().text;
        const std::string name = QelRewriteCgWord(Peek(1).text);
        fOut.push_back(Take());
        fOut.push_back(ReadName());
        const size_t start = fOut.size() + 1;
        CopyBefore(";");
        if (start >= fOut.size()) return;
        const QelCgTokens origin(fOut.begin() + std::ptrdiff_t(start), fOut.end());
        const Variable* copied = FindVariable(origin);
        if (copied) fVariables[name] = {type, copied->origin.empty() ? origin : copied->origin};
    }

    void CopyMember() {
        const std::string member = QelRewriteCgWord(Peek(1).text);
        const size_t length = QelGetCgElementLength(member), start = StartOfOperand();
        const QelCgTokens operand(fOut.begin() + std::ptrdiff_t(start), fOut.end());
        if (length != 0) {
            // The front end makes nonsense of several elements of a matrix, without an error.
            Skip();
            Skip();
            fOut.resize(start);
            Emit("float" + std::to_string(member.size() / length) + "(");
            for (size_t i = 0; i < member.size(); i += length) {
                if (i) Emit(",");
                Emit(operand);
                Emit(std::string(".").append(member, i, length));
            }
            return Emit(")");
        }
        const Variable* variable = FindVariable(operand);
        if (variable && fSamplers[variable->type].contains(member)) {
            Skip();
            Skip();
            fOut.resize(start);
            return Emit(SamplerOf(operand, *variable, member));
        }
        fOut.push_back(Take());
        QelCgToken name = Take();
        name.text = member;
        fOut.push_back(std::move(name));
    }

    // Where "lights[i].turn" or "mul(a, b)" starts that was written last.
    size_t StartOfOperand() const {
        size_t at = fOut.size();
        while (at > 0) {
            if (fOut[at - 1] == ")" || fOut[at - 1] == "]") {
                int depth = 0;
                do {
                    --at;
                    depth += (fOut[at] == ")") + (fOut[at] == "]") - (fOut[at] == "(") -
                             (fOut[at] == "[");
                } while (at > 0 && depth > 0);
                if (at == 0 || !fOut[at - 1].IsWord() || fOut[at - 1] == "return") return at;
                continue;
            }
            --at;
            if (at == 0 || !(fOut[at - 1] == ".")) return at;
            --at;
        }
        return at;
    }

    // The struct with samplers that "lights[i]" is.
    const Variable* FindVariable(const QelCgTokens& operand) const {
        if (operand.empty()) return nullptr;
        const auto found = fVariables.find(operand.front().text);
        if (found == fVariables.end()) return nullptr;
        const bool isWhole = operand.size() == 1 || (operand[1] == "[" && operand.back() == "]");
        return isWhole ? &found->second : nullptr;
    }

    static QelCgTokens SamplerOf(QelCgTokens operand, const Variable& variable,
                                 const std::string& member) {
        if (!variable.origin.empty()) operand = variable.origin;
        operand.front().text += "_" + member;
        return operand;
    }

    // A function that takes a struct takes its samplers, too.
    void PassSamplers() {
        const size_t start = fArguments.back();
        if (start >= fOut.size()) return;
        const QelCgTokens argument(fOut.begin() + std::ptrdiff_t(start), fOut.end());
        const Variable* variable = FindVariable(argument);
        if (!variable) return;
        for (const auto& [member, sampler] : fSamplers[variable->type]) {
            Emit(",");
            Emit(SamplerOf(argument, *variable, member));
        }
    }

    const QelCgTokens fTokens;
    const std::string_view fEntry;
    size_t fAt = 0;
    std::string fSpace; // of skipped tokens
    QelCgTokens fOut;
    QelRewrittenCg fResult;
    std::map<std::string, std::map<std::string, std::string>> fSamplers; // by struct and member
    std::map<std::string, Variable> fVariables;                          // with samplers in them
    std::set<std::string> fParameters;
    std::set<std::string> fFunctions; // of the text itself
    std::vector<size_t> fArguments;   // where the last argument of each open bracket starts
};

} // namespace

QelRewrittenCg QelRewriteCg(std::string_view text, std::string_view entry) {
    QelCgTokens tokens = QelReadCgTokens(text);
    QelRewrittenCg result;
    result.error = findBracketError(tokens);
    return result.error.empty() ? Rewriter(std::move(tokens), entry).Rewrite() : result;
}
