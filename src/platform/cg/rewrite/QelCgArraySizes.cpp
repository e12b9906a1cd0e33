#include "platform/cg/rewrite/QelCgArraySizes.h"

#include <algorithm>
#include <cstdlib>
#include <string>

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

// As in "float a", but not in "return a".
bool isDeclared(const QelCgTokens& tokens, size_t name) {
    return name > 0 && tokens[name - 1].IsWord() && !(tokens[name - 1] == "return") &&
           !(tokens[name - 1] == "else");
}

} // namespace

QelCgArraySizes::QelCgArraySizes(const QelCgTokens& program) {
    for (size_t i = 1; i + 2 < program.size(); ++i)
        if (program[i - 1] == "int" && program[i + 1] == "=" && program[i + 2].IsNumber())
            fConstants[program[i].text] = std::atoi(program[i + 2].text.c_str());
    int depth = 0;
    for (size_t i = 1; i < program.size(); ++i) {
        depth +=
            (program[i] == "{") + (program[i] == "(") - (program[i] == "}") - (program[i] == ")");
        const bool mayBeDeclared = isDeclared(program, i) || program[i - 1] == ",";
        if (!mayBeDeclared || SizeAt(program, i) <= 0) continue;
        fSizes.insert(SizeAt(program, i));
        if (depth == 0) fGlobals[program[i].text] = SizeAt(program, i);
    }
}

// Of a number or a constant; -1 for anything else.
int QelCgArraySizes::ValueOf(const QelCgToken& token) const {
    if (token.IsNumber()) return std::atoi(token.text.c_str());
    const auto constant = fConstants.find(token.text);
    return constant == fConstants.end() ? -1 : constant->second;
}

// In "name[4]", "name[(COUNT + 1)]" or "name[] = { 1, 2 }"; -1 where there is something else.
int QelCgArraySizes::SizeAt(const QelCgTokens& tokens, size_t name) const {
    if (name + 3 >= tokens.size() || !tokens[name].IsWord() || !(tokens[name + 1] == "["))
        return -1;
    QelCgTokens size;
    size_t at = name + 2;
    for (; at < tokens.size() && !(tokens[at] == "]"); ++at)
        if (!(tokens[at] == "(" || tokens[at] == ")")) size.push_back(tokens[at]);
    const bool hasElements = at + 2 < tokens.size() && tokens[at + 1] == "=";
    if (size.empty()) return hasElements ? countElements(tokens, at + 2) : -1;
    const int first = ValueOf(size[0]);
    if (size.size() == 1 || first < 0) return first;
    const int second = size.size() == 3 ? ValueOf(size[2]) : -1;
    if (second < 0) return -1;
    if (size[1] == "+") return first + second;
    if (size[1] == "-") return first - second;
    return size[1] == "*" ? first * second : -1;
}

// Of the array that the name means there; -1 if it isn't known to be one.
int QelCgArraySizes::LengthOf(const QelCgTokens& function, size_t name) const {
    for (size_t i = name; i-- > 0;)
        if (function[i] == function[name].text && isDeclared(function, i))
            return SizeAt(function, i);
    const auto global = fGlobals.find(function[name].text);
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
