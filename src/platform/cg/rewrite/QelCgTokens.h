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

// A line of a listing, about the last of the tokens that a text starts with.
std::string QelTellCgError(std::span<const QelCgToken> tokens, const std::string& what);
