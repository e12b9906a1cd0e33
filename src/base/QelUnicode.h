// Texts are UTF-8 inside the engine. Wide text is UTF-16 and only made for the host.
//
// The conversions are lenient, so that a damaged name still names something: half a surrogate pair
// passes through. They always terminate, and cut what does not fit. Capacities count the
// terminator and are given in units of the destination.
#pragma once

#include <cstddef>

// False when the source holds a byte sequence that is no UTF-8; the text before it is converted.
// A sequence that is cut short by the end of the text is dropped and counts as success.
bool QelUTF8ToUTF16String(const char* source, char16_t* destination, size_t capacity);
bool QelUTF16ToUTF8String(const char16_t* source, char* destination, size_t capacity);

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
