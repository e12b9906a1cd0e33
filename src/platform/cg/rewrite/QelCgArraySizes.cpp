#include "platform/cg/rewrite/QelCgArraySizes.h"

#include <algorithm>
#include <cstdlib>
#include <string>

namespace {

// The number in "name[4]"; -1 where there is something else.
int sizeAt(const QelCgTokens& tokens, size_t name) {
    const bool isThere = name + 3 < tokens.size() && tokens[name].IsWord() &&
                         tokens[name + 1] == "[" && tokens[name + 2].IsNumber() &&
                         tokens[name + 3] == "]";
    return isThere ? std::atoi(tokens[name + 2].text.c_str()) : -1;
}

// The place of the first parameter without a length; the end if there is none.
size_t findOpenArray(const QelCgTokens& function) {
    for (size_t i = 0; i + 2 < function.size() && !(function[i] == "{"); ++i)
        if (function[i].IsWord() && function[i + 1] == "[" && function[i + 2] == "]") return i;
    return function.size();
}

// With the length in its head, and in place of "a.length".
QelCgTokens withSize(const QelCgTokens& function, size_t parameter, int size) {
    const std::string name = function[parameter].text, length = std::to_string(size);
    QelCgTokens sized;
    for (size_t i = 0; i < function.size(); ++i) {
        sized.push_back(function[i]);
        if (i == parameter + 1) sized.push_back({"", length});
        const bool isLength = i + 2 < function.size() && function[i] == name &&
                              function[i + 1] == "." && function[i + 2] == "length";
        if (!isLength) continue;
        sized.back().text = length;
        i += 2;
    }
    return sized;
}

} // namespace

QelCgArraySizes::QelCgArraySizes(const QelCgTokens& program) {
    for (size_t i = 1; i < program.size(); ++i) {
        const bool isDeclared = program[i - 1].IsWord() || program[i - 1] == ",";
        if (isDeclared && sizeAt(program, i) > 0) fSizes.insert(sizeAt(program, i));
    }
}

std::vector<QelCgTokens> QelCgArraySizes::CopiesOf(const QelCgTokens& function) const {
    const size_t parameter = findOpenArray(function);
    if (parameter == function.size()) return {function};
    int last = -1; // the greatest element that it names itself
    for (size_t i = 0; i < function.size(); ++i)
        if (function[i] == function[parameter].text) last = std::max(last, sizeAt(function, i));
    std::vector<QelCgTokens> copies;
    for (const int size : fSizes) {
        if (size <= last) continue;
        const auto more = CopiesOf(withSize(function, parameter, size));
        copies.insert(copies.end(), more.begin(), more.end());
    }
    for (size_t i = 1; i < copies.size(); ++i) // or the lines of errors behind it would be wrong
        for (QelCgToken& token : copies[i])
            if (!token.space.empty()) token.space = " ";
    return copies;
}
