// Operations on narrow, terminated text. Upper and lower case mean ASCII letters, whatever the
// locale; all other bytes only equal themselves.
#pragma once

#include <cstddef>
#include <string>

bool QelIsSpace(char character);

// 0 when both texts are equal without regard to case, else 1, also for NULL. No more than the
// first n + 1 characters count, but the lengths must always agree.
int QelStrCompareNoCase(const char* a, const char* b, size_t n);

bool QelStringEqualNoCase(const std::string& a, const std::string& b);
bool QelStringContainsNoCase(const std::string& haystack, const std::string& needle);

// Copies a text, cut to the capacity, which counts the terminator.
void QelCopyText(char* destination, size_t capacity, const char* source);

void QelTrimLeft(char* text);
void QelTrimRight(char* text);

// Makes a text fit for one part of a file name: blanks, periods and separators become underscores.
void QelUnderscoreSeparators(char* text);

// Doubles every backslash. False, with the text unchanged, when the result would come within two
// bytes of the capacity or of 4096.
bool QelEscapeBackslashes(char* text, size_t capacity);

// Turns a text into an identifier of at most `maxLength` characters; the buffer must hold one more.
// An identifier that would start with a digit gets an N in front.
void QelMakeIdentifier(char* text, size_t maxLength);

// Takes the first token off the text, up to the delimiter or, when asked, white space. What follows
// the delimiters after it moves to the front. False for an empty token, which is what a text that
// starts with a delimiter gives first. A token beyond the capacity is cut.
bool QelNextToken(char* token, size_t capacity, char* text, bool stopAtSpace, char delimiter,
                  bool lowerCase);
