#include "platform/cg/rewrite/QelCgArraySizes.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "platform/cg/rewrite/QelCgWords.h"

namespace {

// As many as all combinations of a few lengths have. More would take seconds to compile.
constexpr size_t kMostCopies = 64;

// Of "{ 1, f(2, 3) }", from its bracket on.
int countElements(const QelCgTokens& tokens, size_t at) {
    int count = 0, depth = 0;
    for (; at < tokens.size(); ++at) {
        const bool opens = tokens[at] == "{" || tokens[at] == "(";
        depth += opens - (tokens[at] == "}" || tokens[at] == ")");
        if (depth == 0) break;
        count += depth == 1 && (tokens[at] == "," || count == 0);
    }
    return count;
}

// The place of the first parameter without a length; the end if there is none.
size_t findOpenArray(const QelCgTokens& function) {
    for (size_t i = 0; i + 2 < function.size() && !(function[i] == "{"); ++i)
        if (function[i].IsWord() && function[i + 1] == "[" && function[i + 2] == "]") return i;
    return function.size();
}

// With the length in its head.
QelCgTokens withSize(QelCgTokens function, size_t parameter, int size) {
    function.insert(function.begin() + ptrdiff_t(parameter) + 2, {"", std::to_string(size)});
    return function;
}

// Of the statement, or of what stands in the brackets around it.
size_t findBegin(const QelCgTokens& tokens, size_t at) {
    for (int depth = 0; at > 0; --at) {
        const QelCgToken& before = tokens[at - 1];
        const bool opens = before == "{" || before == "(" || before == "[";
        if (depth == 0 && (opens || before == ";")) break;
        depth += (before == "}" || before == ")" || before == "]") - opens;
    }
    return at;
}

// As in "float a" or "float b[2], a", but not in "return a" or "f(b, a)".
bool isDeclared(const QelCgTokens& tokens, size_t name) {
    if (name > 0 && tokens[name - 1] == ",") name = findBegin(tokens, name) + 1;
    return name > 0 && tokens[name].IsWord() && tokens[name - 1].IsWord() &&
           !(tokens[name - 1] == "return") && !(tokens[name - 1] == "else");
}

} // namespace

QelCgArraySizes::QelCgArraySizes(const QelCgTokens& program) {
    for (size_t i = 1; i + 2 < program.size(); ++i)
        if (program[i - 1] == "int" && program[i + 1] == "=") {
            const int value = ValueUpTo(",;)", program, i + 2);
            if (value >= 0) fConstants[program[i].text] = value;
        }
    int depth = 0;
    for (size_t i = 1; i < program.size(); ++i) {
        depth +=
            (program[i] == "{") + (program[i] == "(") - (program[i] == "}") - (program[i] == ")");
        const bool mayBeDeclared = program[i - 1] == "," || isDeclared(program, i);
        if (!mayBeDeclared || SizeAt(program, i) <= 0) continue;
        fSizes.insert(SizeAt(program, i));
        if (depth == 0) fGlobals[QelRewriteCgWord(program[i].text)] = SizeAt(program, i);
    }
}

// Of a number or a constant; -1 for anything else.
int QelCgArraySizes::ValueOf(const QelCgToken& token) const {
    if (token.IsNumber()) return std::atoi(token.text.c_str());
    const auto constant = fConstants.find(token.text);
    return constant == fConstants.end() ? -1 : constant->second;
}

// Of "4" or "(COUNT + 1)"; -1 for anything else.
int QelCgArraySizes::ValueUpTo(std::string_view ends, const QelCgTokens& tokens, size_t at) const {
    QelCgTokens parts;
    int depth = 0;
    for (; at < tokens.size() && parts.size() <= 3; ++at) {
        const QelCgToken& token = tokens[at];
        if (depth == 0 && ends.find(token.text) != ends.npos) break;
        depth += (token == "(") - (token == ")");
        if (!(token == "(" || token == ")")) parts.push_back(token);
    }
    const int first = parts.empty() ? -1 : ValueOf(parts[0]);
    if (parts.size() == 1 || first < 0) return first;
    const int second = parts.size() == 3 ? ValueOf(parts[2]) : -1;
    if (second < 0) return -1;
    if (parts[1] == "+") return first + second;
    if (parts[1] == "-") return first - second;
    return parts[1] == "*" ? first * second : -1;
}

// In "name[4]", "name[(COUNT + 1)]" or "name[] = { 1, 2 }"; -1 where there is something else.
int QelCgArraySizes::SizeAt(const QelCgTokens& tokens, size_t name) const {
    if (name + 3 >= tokens.size() || !tokens[name].IsWord() || !(tokens[name + 1] == "["))
        return -1;
    if (!(tokens[name + 2] == "]")) return ValueUpTo("]", tokens, name + 2);
    return tokens[name + 3] == "=" ? countElements(tokens, name + 4) : -1;
}

// Of the array that the name means there; -1 if it isn't known to be one.
int QelCgArraySizes::LengthOf(const QelCgTokens& function, size_t name) const {
    for (size_t i = name; i-- > 0;)
        if (function[i] == function[name].text && isDeclared(function, i))
            return SizeAt(function, i);
    return LengthOfGlobal(function[name].text);
}

int QelCgArraySizes::LengthOfGlobal(const std::string& name) const {
    const auto global = fGlobals.find(name);
    return global == fGlobals.end() ? -1 : global->second;
}

void QelCgArraySizes::WriteLengths(QelCgTokens* function) const {
    for (size_t i = 1; i + 2 < function->size(); ++i) {
        const auto token = function->begin() + ptrdiff_t(i);
        if (!token->IsWord() || token[-1] == "." || !(token[1] == ".") || !(token[2] == "length"))
            continue;
        const int length = LengthOf(*function, i);
        if (length <= 0) continue;
        token->text = std::to_string(length);
        function->erase(token + 1, token + 3);
    }
}

std::vector<QelCgTokens> QelCgArraySizes::CopiesOf(const QelCgTokens& function) const {
    std::vector<QelCgTokens> copies;
    AddCopies(function, &copies);
    for (QelCgTokens& copy : copies)
        WriteLengths(&copy);
    for (size_t i = 1; i < copies.size(); ++i) // or the lines of errors behind it would be wrong
        for (QelCgToken& token : copies[i])
            if (!token.space.empty()) token.space = " ";
    return copies;
}

void QelCgArraySizes::AddCopies(const QelCgTokens& function,
                                std::vector<QelCgTokens>* copies) const {
    const size_t parameter = findOpenArray(function);
    if (parameter == function.size()) return copies->push_back(function);
    int last = -1; // the greatest element that it names itself
    for (size_t i = 0; i < function.size(); ++i)
        if (function[i] == function[parameter].text) last = std::max(last, SizeAt(function, i));
    for (const int size : fSizes)
        if (size > last && copies->size() < kMostCopies)
            AddCopies(withSize(function, parameter, size), copies);
}
