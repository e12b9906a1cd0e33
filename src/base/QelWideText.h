// Operations on wide text, unit by unit, as it comes from the host and goes back to it. Without a
// capacity the destination must have room for the whole result and its terminator.
//
// For clients; nothing in the library calls it.
#pragma once

#include <cstddef>

#include "base/QelUnicode.h"

// QelWCharCopy into a buffer with room for everything. Copying null does nothing.
inline void QelWideCopyTo(char16_t* destination, const char16_t* source) {
    QelWCharCopy(destination, QelWideLength(source) + 1, source);
}

// Appends the source. With a capacity the joined text is cut to it.
void QelWideConcat(char16_t* destination, const char16_t* source);
void QelWideConcatBounded(char16_t* destination, size_t capacity, const char16_t* source);

// 0 when the texts are equal unit for unit, else 1, also for NULL. Bytes count as
// QelNarrowToWideBytes widens them.
int QelWideCompare(const char16_t* a, const char16_t* b);
int QelNarrowWideCompare(const char* a, const char16_t* b);

// Keeps the low byte of each unit.
void QelWideToNarrowLowBytes(char* destination, const char16_t* source);
// Bytes from 0x80 on become 0xFF80 and up.
void QelNarrowToWideBytes(char16_t* destination, const char* source);

// As QelFindExtension and QelGetFolderPart do for narrow text.
const char16_t* QelWideFindExtension(const char16_t* text);
int QelWideGetFolderPart(char16_t* destination, const char16_t* path);
