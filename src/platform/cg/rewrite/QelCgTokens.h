// A program's text as words, numbers and signs.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

struct QelCgToken {
    std::string space; // before it, line ends and "#line" included
    std::string text;  // one sign, a string, or a whole word or number

    bool operator==(std::string_view other) const { return text == other; }
    bool IsWord() const;
    bool IsNumber() const;
    bool IsOneOf(std::string_view signs) const;
};

using QelCgTokens = std::vector<QelCgToken>;

// `text` is preprocessed: it has no comments.
QelCgTokens QelReadCgTokens(std::string_view text);

// Appends them. The front end makes one operation of "a * b" and "mul(b, a)" with matrices, though
// the first multiplies element by element. What is left of them there is the place in the text.
void QelWriteCgTokens(const QelCgTokens& tokens, std::string* text);
inline bool QelIsByElement(int column) { return column % 2 == 0; } // columns count from 1

// A line of a listing, about the last of the tokens that a text starts with.
std::string QelTellCgError(std::span<const QelCgToken> tokens, const std::string& what);
