#include "base/QelText.h"

#include <algorithm>
#include <cstring>

namespace {

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool IsPrintable(char c) { return c >= ' ' && c <= '~'; }

char ToLower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

bool EqualNoCase(char a, char b) { return ToLower(a) == ToLower(b); }

} // namespace

bool QelIsSpace(char character) {
    return character == ' ' || (character >= '\t' && character <= '\r');
}

int QelStrCompareNoCase(const char* a, const char* b, size_t n) {
    if (!a || !b) return 1;
    const size_t length = std::strlen(a);
    if (std::strlen(b) != length) return 1;
    const size_t compared = n < length ? n + 1 : length;
    return std::equal(a, a + compared, b, EqualNoCase) ? 0 : 1;
}

bool QelStringEqualNoCase(const std::string& a, const std::string& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), EqualNoCase);
}

bool QelStringContainsNoCase(const std::string& haystack, const std::string& needle) {
    return needle.empty() || std::search(haystack.begin(), haystack.end(), needle.begin(),
                                         needle.end(), EqualNoCase) != haystack.end();
}

void QelCopyText(char* destination, size_t capacity, const char* source) {
    if (capacity == 0) return;
    const size_t length = strnlen(source, capacity - 1);
    std::memmove(destination, source, length);
    destination[length] = 0;
}

void QelTrimLeft(char* text) {
    const char* start = text;
    while (QelIsSpace(*start))
        ++start;
    std::memmove(text, start, std::strlen(start) + 1);
}

void QelTrimRight(char* text) {
    size_t length = std::strlen(text);
    while (length > 0 && QelIsSpace(text[length - 1]))
        --length;
    text[length] = 0;
}

void QelUnderscoreSeparators(char* text) {
    for (; *text; ++text)
        if (std::strchr(" ./\\", *text)) *text = '_';
}

bool QelEscapeBackslashes(char* text, size_t capacity) {
    const size_t length = std::strlen(text);
    const size_t escaped = length + std::count(text, text + length, '\\');
    if (escaped + 2 >= std::min<size_t>(capacity, 4096)) return false;
    // Backwards, to expand the text in place.
    size_t to = escaped;
    text[to] = 0;
    for (size_t from = length; from-- > 0;) {
        text[--to] = text[from];
        if (text[from] == '\\') text[--to] = '\\';
    }
    return true;
}

void QelMakeIdentifier(char* text, size_t maxLength) {
    const auto isTail = [](char c) { return !IsPrintable(c) || c == ' ' || c == '"'; };
    const char* start = text;
    while (*start == ' ' || *start == '"')
        ++start;
    size_t length = std::strlen(start);
    while (length > 0 && isTail(start[length - 1]))
        --length;

    const size_t prefix = length > 0 && maxLength > 0 && IsDigit(*start) ? 1 : 0;
    length = std::min(length, maxLength - prefix);
    std::memmove(text + prefix, start, length);
    if (prefix) *text = 'N';
    length += prefix;
    text[length] = 0;
    std::replace_if(
        text, text + length, [](char c) { return !IsLetter(c) && !IsDigit(c); }, '_');
}

bool QelNextToken(char* token, size_t capacity, char* text, bool stopAtSpace, char delimiter,
                  bool lowerCase) {
    const auto ends = [&](char c) { return c == delimiter || (stopAtSpace && QelIsSpace(c)); };
    const char* next = text;
    size_t length = 0;
    for (; *next && !ends(*next); ++next)
        if (length + 1 < capacity) token[length++] = lowerCase ? ToLower(*next) : *next;
    if (capacity > 0) token[length] = 0;
    const bool found = next > text;
    while (*next && ends(*next))
        ++next;
    std::memmove(text, next, std::strlen(next) + 1);
    return found;
}
