#include "platform/cg/rewrite/QelCgExpressions.h"

#include <algorithm>
#include <cctype>
#include <iterator>

#include "platform/cg/rewrite/QelCgStates.h"
#include "platform/cg/rewrite/QelCgWords.h"

namespace {

bool isKeyword(const QelCgToken& word) {
    return word == "return" || word == "else" || word == "do";
}

// Where the last operand of `tokens` starts, such as "lights[i].turn" or "mul(a, b)".
size_t startOfOperand(const QelCgTokens& tokens) {
    size_t at = tokens.size();
    while (at > 0) {
        if (tokens[at - 1].IsOneOf(")]")) {
            int depth = 0;
            do {
                --at;
                depth += tokens[at].IsOneOf(")]") - tokens[at].IsOneOf("([");
            } while (at > 0 && depth > 0);
            const bool isIndex = at > 0 && tokens[at] == "[" && tokens[at - 1].IsOneOf(")]");
            if (isIndex) continue;
            if (at == 0 || !tokens[at - 1].IsWord() || isKeyword(tokens[at - 1])) return at;
            continue;
        }
        --at;
        if (at == 0 || !(tokens[at - 1] == ".")) return at;
        --at;
    }
    return at;
}

// A word behind it belongs to something else. Behind "(float3)" it doesn't.
bool endsOperand(const QelCgTokens& tokens) {
    if (tokens.empty()) return false;
    const QelCgToken& last = tokens.back();
    if (last == ")") return tokens[startOfOperand(tokens)].IsWord();
    return last.IsWord() || last.IsNumber() || last == "]";
}

// "=", or the sign before it as in "+=". Empty where no assignment follows.
std::string acceptAssignment(QelCgCursor& cursor) {
    const bool isDouble = cursor.Peek(1) == "=" && cursor.Peek(1).space.empty();
    const QelCgToken& sign = cursor.Peek();
    if (!sign.IsOneOf("=+-*/%") || isDouble == (sign == "=")) return {};
    cursor.Skip(isDouble ? 2 : 1);
    return sign.text;
}

} // namespace

void QelCgExpressions::CopyBefore(std::string_view signs) {
    fCursor.ReadTo(signs, [this] { CopyToken(); });
}

void QelCgExpressions::CopyTo(std::string_view sign) {
    CopyBefore(sign);
    CopyToken();
}

void QelCgExpressions::CopyThrough(std::string_view sign) {
    if (!fCursor.Is(sign)) CopyToken();
    CopyTo(sign);
}

void QelCgExpressions::CopyToken() {
    CheckOperand();
    CheckSeparator();
    const QelCgToken &token = fCursor.Peek(), &next = fCursor.Peek(1);
    if (token.IsNumber()) return CopyNumber();
    if (IsStepBehind()) return CopyStep();
    if (token == "static" && StartsWithVariable()) return fCursor.Skip();
    if (token == "unsigned" && next == "int") return fCursor.Skip();
    if (token == "const" && QelIsCgMatrix(next.text)) return fCursor.Skip();
    if (token == "glstate") return CopyState();
    if (token == "discard" && !(next == ";")) return CopyDiscard();
    if (fSamplers.AreIn(token.text) && next.IsWord()) return CopyVariable();
    if (token == "." && next.IsWord()) return CopyMember();
    if (token == "(") fArguments.push_back(fCursor.Written().size() + 1);
    if ((token == "," || token == ")") && !fArguments.empty()) PassSamplers();
    if (token == ")" && !fArguments.empty()) fArguments.pop_back();
    if (token == "," && !fArguments.empty()) fArguments.back() = fCursor.Written().size() + 1;
    fCursor.Emit(fCursor.TakeAs(next == "("
                                    ? QelRewriteCgCall(token.text, fFunctions.contains(token.text))
                                    : QelRewriteCgWord(token.text)));
}

// The front end tells of most mistakes with operands, but crashes on these.
void QelCgExpressions::CheckOperand() {
    const QelCgToken &token = fCursor.Peek(), &next = fCursor.Peek(1);
    const bool isChoice = token == ":" && fOpenChoices > 0;
    fOpenChoices += (token == "?") - isChoice;
    if (token.IsWord() && fIsValue && !(next == "(") && fCursor.IsUndeclared())
        fCursor.Fail("is unknown");
    fIsValue = isChoice || token == "=";
}

// In "float3 a = b a[0] = 1;" the front end declares "a" again, as an array, and crashes.
void QelCgExpressions::CheckSeparator() {
    const QelCgToken& token = fCursor.Peek();
    if (token == ";" || token == "{" || token == "}") return fDeclared.clear();
    if (!token.IsWord() || !endsOperand(fCursor.Written())) return;
    if (fDeclared.empty())
        fDeclared = token.text;
    else if (token == fDeclared && fCursor.Peek(1) == "[")
        fCursor.Fail("has no ';' before it");
}

// "static float a = place.x;" in a function. The front end would read "place" before it exists, and
// the optimizer would crash, as it would on calls of functions that have a text.
bool QelCgExpressions::StartsWithVariable() const {
    bool isValue = false;
    for (size_t i = 1; !fCursor.Peek(i).text.empty() && !(fCursor.Peek(i) == ";"); ++i) {
        const QelCgToken& token = fCursor.Peek(i);
        isValue |= token == "=";
        const bool hasText = fFunctions.contains(token.text) || QelIsInCgLibrary(token.text);
        const bool isConstant =
            token == "true" || token == "false" || (fCursor.Peek(i + 1) == "(" && !hasText);
        if (isValue && token.IsWord() && !isConstant) return true;
    }
    return false;
}

// The "++" of "a++". That of "if (a) ++b;" stands before something.
bool QelCgExpressions::IsStepBehind() const {
    const QelCgToken &sign = fCursor.Peek(), &second = fCursor.Peek(1), &next = fCursor.Peek(2);
    const bool isStep = sign.IsOneOf("+-") && second == sign.text && second.space.empty();
    if (!isStep || fCursor.Written().empty()) return false;
    const QelCgToken& last = fCursor.Written().back();
    if (last == ")") return !next.IsWord() && !(next == "(");
    return endsOperand(fCursor.Written()) && !isKeyword(last);
}

// The front end would crash where "a" can't be changed, and tells of it in "++a".
void QelCgExpressions::CopyStep() {
    const std::string sign = fCursor.Peek().text;
    const QelCgTokens operand = fCursor.TakeBack(startOfOperand(fCursor.Written()));
    fCursor.Skip(2);
    fCursor.Emit(QelReadCgTokens("(" + sign + sign));
    fCursor.Emit(operand);
    fCursor.Emit(QelReadCgTokens(sign == "+" ? " - 1)" : " + 1)"));
}

// Without the suffixes of short types.
void QelCgExpressions::CopyNumber() {
    QelCgToken number = fCursor.Take();
    if (number.text.back() == 'h') number.text.pop_back();
    fCursor.Emit(std::move(number));
    fCursor.Accept("x");
}

// "discard a > b;" has its condition behind it.
void QelCgExpressions::CopyDiscard() {
    fCursor.Skip();
    fCursor.Emit("{ if (");
    CopyBefore(";}");
    fCursor.Emit(") discard; }");
    fCursor.Expect(";");
}

// "glstate.matrix.mvp" becomes a parameter.
void QelCgExpressions::CopyState() {
    std::string path, state;
    size_t length = 1;
    for (size_t i = 2; !fCursor.Peek(i).text.empty(); ++i) {
        if (!QelBeginsCgState(path + fCursor.Peek(i).text)) break;
        path += fCursor.Peek(i).text;
        const std::string found = QelFindCgState(path);
        if (found.empty()) continue;
        state = found;
        length = i + 1;
    }
    if (state.empty()) return fCursor.Emit(fCursor.Take()); // the front end tells of it
    std::string name = "qelState_";
    std::ranges::copy_if(state, std::back_inserter(name), isalnum);
    fStates[name] = state;
    fCursor.Skip(length);
    fCursor.Emit(name);
}

// "Light light = lights[i];" in a function.
void QelCgExpressions::CopyVariable() {
    const std::string type = fCursor.Peek().text;
    const std::string name = QelRewriteCgWord(fCursor.Peek(1).text);
    fCursor.Emit(fCursor.Take());
    fCursor.Emit(fCursor.TakeAs(name));
    const size_t value = fCursor.Written().size() + 1;
    CopyBefore(";");
    fSamplers.AddCopy(type, name, fCursor.WrittenFrom(value));
}

void QelCgExpressions::CopyMember() {
    const std::string member = QelRewriteCgWord(fCursor.Peek(1).text);
    const size_t start = startOfOperand(fCursor.Written());
    if (QelGetCgElementLength(member) != 0) return CopyElements(member, start);
    const QelCgTokens sampler = fSamplers.Find(fCursor.WrittenFrom(start), member);
    if (sampler.empty()) {
        fCursor.Emit(fCursor.Take());
        return fCursor.Emit(fCursor.TakeAs(member));
    }
    fCursor.Skip(2);
    fCursor.TakeBack(start);
    fCursor.Emit(sampler);
}

// The front end makes nonsense of several elements of a matrix, without an error. They are read as
// a vector of single ones, and a function writes them.
void QelCgExpressions::CopyElements(const std::string& elements, size_t start) {
    const size_t length = QelGetCgElementLength(elements);
    fCursor.Skip(2);
    const QelCgTokens matrix = fCursor.TakeBack(start);
    const auto emitList = [&] {
        for (size_t i = 0; i < elements.size(); i += length) {
            if (i) fCursor.Emit(",");
            fCursor.Emit(matrix);
            fCursor.Emit(std::string(".").append(elements, i, length));
        }
    };
    const auto emitVector = [&] {
        fCursor.Emit("float" + std::to_string(elements.size() / length) + "(");
        emitList();
        fCursor.Emit(")");
    };
    const std::string assignment = acceptAssignment(fCursor);
    if (assignment.empty()) return emitVector();
    fCursor.Emit("qel_write(");
    emitList();
    fCursor.Emit(",");
    if (assignment != "=") {
        emitVector();
        fCursor.Emit(assignment);
    }
    fCursor.Emit("(");
    CopyBefore(",;)");
    fCursor.Emit("))");
}

// A function that takes a struct takes its samplers, too.
void QelCgExpressions::PassSamplers() {
    for (const QelCgTokens& sampler : fSamplers.FindAll(fCursor.WrittenFrom(fArguments.back()))) {
        fCursor.Emit(",");
        fCursor.Emit(sampler);
    }
}
