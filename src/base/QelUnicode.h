// Text is UTF-8 inside the engine. Wide text is UTF-16 and only made for the host. What the library
// doesn't call is for clients.
#pragma once

#include <cstddef>

enum class QelConversionMode { kStrict, kLenient };
enum class QelConversionResult { kOk, kSourceExhausted, kTargetExhausted, kSourceIllegal };

// Converts a range between any two of UTF-8 (char), UTF-16 (char16_t) and UTF-32 (char32_t). Both
// positions advance past what was converted, and stop before a character that is cut short, doesn't
// fit or is illegal.
//
// Lenient mode passes lone surrogates through and replaces other illegal code points by U+FFFD, as
// well as surrogates on the way from UTF-32 to UTF-16. UTF-8 must be legal in both modes.
template <typename Source, typename Target>
QelConversionResult QelConvertUTF(const Source** source, const Source* sourceEnd, Target** target,
                                  Target* targetEnd, QelConversionMode mode);

// Lenient conversions of terminated texts. The result is always terminated, and truncated to fit.
// Capacities count the terminator and are in units of the destination.
//
// False if the source contains illegal UTF-8; the text before it is converted. A sequence that the
// end of the text cuts short is dropped and counts as success.
bool QelUTF8ToUTF16String(const char* source, char16_t* destination, size_t capacity);
bool QelUTF16ToUTF8String(const char16_t* source, char* destination, size_t capacity);
bool QelUTF16ToUTF32String(const char16_t* source, char32_t* destination, size_t capacity);
bool QelUTF32ToUTF16String(const char32_t* source, char16_t* destination, size_t capacity);
bool QelUTF32ToUTF8String(const char32_t* source, char* destination, size_t capacity);
bool QelUTF8ToUTF32String(const char* source, char32_t* destination, size_t capacity);

// Whether the bytes are exactly one legal UTF-8 sequence.
bool QelIsLegalUTF8(const char* sequence, size_t length);

// Whether the text starts with a complete, legal UTF-8 sequence. False for an empty text.
bool QelStartsWithLegalUTF8(const char* text);

// For text of unknown encoding. A text that doesn't start as UTF-8 is widened byte by byte, and
// bytes from 0x80 on become 0xFF80 and up. Null pointers are ignored.
void QelNarrowToWide(char16_t* destination, size_t capacity, const char* text);
void QelWideToNarrow(char* destination, size_t capacity, const char16_t* text);

// Units before the terminator; 0 for NULL.
size_t QelWideLength(const char16_t* text);

// Copies a wide text as it is, cut to the capacity.
void QelWCharCopy(char16_t* destination, size_t capacity, const char16_t* source);
