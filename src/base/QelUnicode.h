// Texts are UTF-8 inside the engine. Wide text is UTF-16 and only made for the host.
#pragma once

#include <cstddef>

enum class QelConversionMode { kStrict, kLenient };
enum class QelConversionResult { kOk, kSourceExhausted, kTargetExhausted, kSourceIllegal };

// Converts a range between UTF-8 (char), UTF-16 (char16_t) and UTF-32 (char32_t), from any of them
// to any other. Both positions move behind what was converted, and stop in front of a character
// that is cut short, doesn't fit or isn't legal.
//
// Lenient, a damaged text still gives one: half a surrogate pair passes through, and a number that
// is no code point becomes U+FFFD, as does a half that UTF-32 brings to UTF-16. UTF-8 must be legal
// in both modes.
template <typename Source, typename Target>
QelConversionResult QelConvertUTF(const Source** source, const Source* sourceEnd, Target** target,
                                  Target* targetEnd, QelConversionMode mode);

// The lenient conversions of terminated texts. They always terminate, and cut what does not fit.
// Capacities count the terminator and are given in units of the destination.
//
// False when the source holds a byte sequence that is no UTF-8; the text before it is converted.
// A sequence that is cut short by the end of the text is dropped and counts as success.
bool QelUTF8ToUTF16String(const char* source, char16_t* destination, size_t capacity);
bool QelUTF16ToUTF8String(const char16_t* source, char* destination, size_t capacity);
bool QelUTF16ToUTF32String(const char16_t* source, char32_t* destination, size_t capacity);
bool QelUTF32ToUTF16String(const char32_t* source, char16_t* destination, size_t capacity);
bool QelUTF32ToUTF8String(const char32_t* source, char* destination, size_t capacity);
bool QelUTF8ToUTF32String(const char* source, char32_t* destination, size_t capacity);

// Whether these bytes are exactly one legal UTF-8 sequence.
bool QelIsLegalUTF8(const char* sequence, size_t length);

// Whether the text begins with a whole and legal UTF-8 sequence. An empty text does not.
bool QelStartsWithLegalUTF8(const char* text);

// For text of unknown encoding. A text that does not begin as UTF-8 is widened byte by byte, and
// bytes from 0x80 on become 0xFF80 and up. Nothing happens when a pointer is NULL.
void QelNarrowToWide(char16_t* destination, size_t capacity, const char* text);
void QelWideToNarrow(char* destination, size_t capacity, const char16_t* text);

// Units before the terminator; 0 for NULL.
size_t QelWideLength(const char16_t* text);

// Copies a wide text as it is, cut to the capacity.
void QelWCharCopy(char16_t* destination, size_t capacity, const char16_t* source);
