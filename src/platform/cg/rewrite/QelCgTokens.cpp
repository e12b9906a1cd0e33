#include "platform/cg/rewrite/QelCgTokens.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>

namespace {

bool isDigit(char c) { return std::isdigit(static_cast<unsigned char>(c)); }
bool isWordPart(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }
bool isSpace(char c) { return std::isspace(static_cast<unsigned char>(c)); }

size_t endOfSpace(std::string_view text, size_t at) {
    while (at < text.size() && (isSpace(text[at]) || text[at] == '#'))
        at = text[at] == '#' ? std::min(text.find('\n', at), text.size()) : at + 1;
    return at;
}

size_t endOfNumber(std::string_view text, size_t at) {
    const bool isHexadecimal =
        text[at] == '0' && at + 1 < text.size() && (text[at + 1] | 32) == 'x';
    for (; at < text.size(); ++at) {
        const bool isSign = text[at] == '+' || text[at] == '-';
        const bool isExponent = isSign && !isHexadecimal && (text[at - 1] | 32) == 'e';
        if (!isWordPart(text[at]) && text[at] != '.' && !isExponent) break;
    }
    return at;
}

size_t endOfToken(std::string_view text, size_t at) {
    if (text[at] == '"') return std::min(text.find('"', at + 1), text.size() - 1) + 1;
    const bool isFraction = text[at] == '.' && at + 1 < text.size() && isDigit(text[at + 1]);
    if (isFraction || isDigit(text[at])) return endOfNumber(text, at);
    if (!isWordPart(text[at])) return at + 1;
    while (at < text.size() && isWordPart(text[at]))
        ++at;
    return at;
}

} // namespace

bool QelCgToken::IsWord() const {
    return !text.empty() && isWordPart(text[0]) && !isDigit(text[0]);
}

bool QelCgToken::IsNumber() const {
    return !text.empty() && (isDigit(text[0]) || (text.size() > 1 && text[0] == '.'));
}

bool QelCgToken::IsOneOf(std::string_view signs) const {
    return text.size() == 1 && signs.find(text) != signs.npos;
}

QelCgTokens QelReadCgTokens(std::string_view text) {
    QelCgTokens tokens;
    for (size_t at = 0; at < text.size();) {
        const size_t start = endOfSpace(text, at);
        if (start == text.size()) break;
        const size_t end = endOfToken(text, start);
        tokens.push_back({std::string(text.substr(at, start - at)),
                          std::string(text.substr(start, end - start))});
        at = end;
    }
    return tokens;
}

void QelWriteCgTokens(const QelCgTokens& tokens, std::string* text) {
    size_t line = text->rfind('\n') + 1; // where the last one starts
    for (const QelCgToken& token : tokens) {
        text->append(token.space);
        if (token.space.find('\n') != token.space.npos) line = text->rfind('\n') + 1;
        const bool isByElement = token == "*";
        const size_t column = text->size() - line + 1;
        if ((isByElement || token == "mul") && QelIsByElement(int(column)) != isByElement)
            text->push_back(' ');
        text->append(token.text);
    }
}

std::string QelTellCgError(std::span<const QelCgToken> tokens, const std::string& what) {
    long line = 1;
    constexpr std::string_view kLine = "#line ";
    for (const QelCgToken& token : tokens)
        for (size_t i = 0; i < token.space.size(); ++i) {
            if (token.space.compare(i, kLine.size(), kLine) == 0) // numbers the next one
                line = std::atol(token.space.c_str() + i + kLine.size()) - 1;
            line += token.space[i] == '\n';
        }
    return "ERROR: 0:" + std::to_string(line) + ": " + what + "\n";
}
