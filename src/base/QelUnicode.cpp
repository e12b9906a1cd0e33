#include "base/QelUnicode.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>

namespace {

bool IsHighSurrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
bool IsLowSurrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }

// How long the first byte says that its sequence is. Bytes that start nothing count as 1.
int SequenceLength(uint8_t first) {
    if (first < 0xC0) return 1;
    if (first < 0xE0) return 2;
    if (first < 0xF0) return 3;
    if (first < 0xF8) return 4;
    return first < 0xFC ? 5 : 6;
}

// The code point of a whole sequence, or -1 when it is overlong, half a surrogate pair, beyond the
// last code point, or broken.
int32_t DecodeUTF8(const uint8_t* bytes, int length) {
    if (length == 1) return bytes[0] < 0x80 ? bytes[0] : -1;
    if (length > 4) return -1;
    constexpr int32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    int32_t code = bytes[0] & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((bytes[i] & 0xC0) != 0x80) return -1;
        code = code << 6 | (bytes[i] & 0x3F);
    }
    const bool legal = code >= kSmallest[length] && code <= 0x10FFFF && !IsHighSurrogate(code) &&
                       !IsLowSurrogate(code);
    return legal ? code : -1;
}

int EncodeUTF8(char32_t code, char* bytes) {
    if (code < 0x80) {
        bytes[0] = static_cast<char>(code);
        return 1;
    }
    const int length = code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
    for (int i = length - 1; i > 0; --i, code >>= 6)
        bytes[i] = static_cast<char>(0x80 | (code & 0x3F));
    bytes[0] = static_cast<char>((0xF00 >> length) | code);
    return length;
}

} // namespace

bool QelUTF8ToUTF16String(const char* source, char16_t* destination, size_t capacity) {
    if (capacity == 0) return true;
    const auto* next = reinterpret_cast<const uint8_t*>(source);
    const uint8_t* sourceEnd = next + std::strlen(source);
    char16_t* const end = destination + capacity - 1;
    bool legal = true;
    while (next < sourceEnd) {
        const int length = SequenceLength(*next);
        if (length > sourceEnd - next) break;
        const int32_t code = DecodeUTF8(next, length);
        legal = code >= 0;
        if (!legal || end - destination < (code > 0xFFFF ? 2 : 1)) break;
        if (code > 0xFFFF) {
            *destination++ = static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10));
            *destination++ = static_cast<char16_t>(0xDC00 + (code & 0x3FF));
        } else {
            *destination++ = static_cast<char16_t>(code);
        }
        next += length;
    }
    *destination = 0;
    return legal;
}

bool QelUTF16ToUTF8String(const char16_t* source, char* destination, size_t capacity) {
    if (capacity == 0) return true;
    char* const end = destination + capacity - 1;
    while (*source) {
        char32_t code = *source++;
        if (IsHighSurrogate(code)) {
            if (*source == 0) break;
            if (IsLowSurrogate(*source))
                code = 0x10000 + ((code - 0xD800) << 10) + (*source++ - 0xDC00);
        }
        char bytes[4];
        const int length = EncodeUTF8(code, bytes);
        if (end - destination < length) break;
        destination = std::copy_n(bytes, length, destination);
    }
    *destination = 0;
    return true;
}

bool QelStartsWithLegalUTF8(const char* text) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(text);
    if (*bytes == 0) return false;
    // A terminator inside the sequence is no trailing byte, so this never reads past it.
    return DecodeUTF8(bytes, SequenceLength(*bytes)) >= 0;
}

void QelNarrowToWide(char16_t* destination, size_t capacity, const char* text) {
    if (!destination || !text || capacity == 0) return;
    if (QelStartsWithLegalUTF8(text)) {
        QelUTF8ToUTF16String(text, destination, capacity);
        return;
    }
    const size_t length = std::min(std::strlen(text), capacity - 1);
    for (size_t i = 0; i < length; ++i)
        destination[i] = static_cast<char16_t>(static_cast<signed char>(text[i]));
    destination[length] = 0;
}

void QelWideToNarrow(char* destination, size_t capacity, const char16_t* text) {
    if (destination && text) QelUTF16ToUTF8String(text, destination, capacity);
}

size_t QelWideLength(const char16_t* text) {
    return text ? std::char_traits<char16_t>::length(text) : 0;
}

void QelWCharCopy(char16_t* destination, size_t capacity, const char16_t* source) {
    if (!destination || !source || capacity == 0) return;
    const size_t length = std::min(QelWideLength(source), capacity - 1);
    std::copy_n(source, length, destination);
    destination[length] = 0;
}
