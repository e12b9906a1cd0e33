// printf into fixed-size buffers. Output is truncated to fit and has a decimal point in every
// locale.
#pragma once

#include <cstdint>

void QelSprintf64(char* buffer, const char* format, ...) __attribute__((format(printf, 2, 3)));
void QelSprintf256(char* buffer, const char* format, ...) __attribute__((format(printf, 2, 3)));
// Returns the number of characters written.
int QelSprintf2048(char* buffer, const char* format, ...) __attribute__((format(printf, 2, 3)));
void QelSprintf4096(char* buffer, const char* format, ...) __attribute__((format(printf, 2, 3)));

// "12,345,678". From a billion on, the first group keeps all leading digits. The next call reuses
// the buffer.
const char* QelFormatWithThousands(uint64_t count);
