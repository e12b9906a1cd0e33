// Operations on narrow, terminated text. Only ASCII letters have a case, whatever the locale. What
// the library doesn't call is for clients.
#pragma once

#include <cstddef>
#include <string>

bool QelIsSpace(char character);

// 0 if the texts are equal ignoring case, else 1, also for null. Compares at most n + 1 characters,
// but the lengths must always match.
int QelStrCompareNoCase(const char* a, const char* b, size_t n);

bool QelStringEqualNoCase(const std::string& a, const std::string& b);
bool QelStringContainsNoCase(const std::string& haystack, const std::string& needle);

// Copies a text, truncated to the capacity, which includes the terminator.
void QelCopyText(char* destination, size_t capacity, const char* source);

void QelTrimLeft(char* text);
void QelTrimRight(char* text);

// Makes a text usable in a file name: blanks, periods and separators become underscores.
void QelUnderscoreSeparators(char* text);

// Doubles every backslash. False, with the text unchanged, if the result would come within two
// bytes of the capacity or of 4096.
bool QelEscapeBackslashes(char* text, size_t capacity);

// Turns a text into an identifier of at most `maxLength` characters, plus the terminator. An N goes
// in front of a leading digit.
void QelMakeIdentifier(char* text, size_t maxLength);

// Removes the first token from the text, up to the delimiter or, on request, white space, and skips
// the delimiters after it. False for an empty token, which is what a text with a leading delimiter
// gives first. A token beyond the capacity is truncated.
bool QelNextToken(char* token, size_t capacity, char* text, bool stopAtSpace, char delimiter,
                  bool lowerCase);
