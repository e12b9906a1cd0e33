#include "base/QelUnicode.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <type_traits>

#include "base/QelMemory.h"

namespace {

bool IsHighSurrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
bool IsLowSurrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }

// The length that the first byte announces. Bytes that can't start a sequence count as 1.
int SequenceLength(uint8_t first) {
    if (first < 0xC0) return 1;
    if (first < 0xE0) return 2;
    if (first < 0xF0) return 3;
    if (first < 0xF8) return 4;
    return first < 0xFC ? 5 : 6;
}

// The code point of a whole sequence, or -1 if it is overlong, a surrogate, out of range or broken.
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

// The first character of a range.
struct Character {
    char32_t code;
    int length; // units
    QelConversionResult result = QelConversionResult::kOk;
};

constexpr Character kExhausted = {0, 0, QelConversionResult::kSourceExhausted};
constexpr Character kIllegal = {0, 0, QelConversionResult::kSourceIllegal};
constexpr char32_t kReplacement = 0xFFFD;

Character Decode(const char* next, const char* end, QelConversionMode) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(next);
    const int length = SequenceLength(*bytes);
    if (length > end - next) return kExhausted;
    const int32_t code = DecodeUTF8(bytes, length);
    return code < 0 ? kIllegal : Character{static_cast<char32_t>(code), length};
}

Character Decode(const char16_t* next, const char16_t* end, QelConversionMode mode) {
    const char32_t unit = *next;
    if (IsHighSurrogate(unit)) {
        if (next + 1 == end) return kExhausted;
        if (IsLowSurrogate(next[1]))
            return {0x10000 + ((unit - 0xD800) << 10) + (next[1] - 0xDC00), 2};
    }
    const bool isHalf = IsHighSurrogate(unit) || IsLowSurrogate(unit);
    return isHalf && mode == QelConversionMode::kStrict ? kIllegal : Character{unit, 1};
}

Character Decode(const char32_t* next, const char32_t*, QelConversionMode mode) {
    const char32_t code = *next;
    const bool isHalf = IsHighSurrogate(code) || IsLowSurrogate(code);
    const bool isBeyond = code > 0x10FFFF;
    if (mode == QelConversionMode::kStrict && (isHalf || isBeyond)) return kIllegal;
    return {isBeyond ? kReplacement : code, 1};
}

// Writes one character and returns its number of units, at most 4.
int Encode(char32_t code, char* bytes) {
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

int Encode(char32_t code, char16_t* units) {
    if (code > 0xFFFF) {
        units[0] = static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10));
        units[1] = static_cast<char16_t>(0xDC00 + (code & 0x3FF));
        return 2;
    }
    // Two surrogates from different characters could join to a new one.
    const bool isHalf = IsHighSurrogate(code) || IsLowSurrogate(code);
    units[0] = static_cast<char16_t>(isHalf ? kReplacement : code);
    return 1;
}

int Encode(char32_t code, char32_t* units) {
    units[0] = code;
    return 1;
}

template <typename Source, typename Target>
bool ConvertString(const Source* source, Target* destination, size_t capacity) {
    if (capacity == 0) return true;
    const size_t length = std::char_traits<Source>::length(source);
    // A length beyond 32 bits can only be a missing terminator.
    if constexpr (std::is_same_v<Source, char>) QelSafeCastToInt32(length);
    const QelConversionResult result =
        QelConvertUTF(&source, source + length, &destination, destination + capacity - 1,
                      QelConversionMode::kLenient);
    *destination = 0;
    return result != QelConversionResult::kSourceIllegal;
}

} // namespace

template <typename Source, typename Target>
QelConversionResult QelConvertUTF(const Source** source, const Source* sourceEnd, Target** target,
                                  Target* targetEnd, QelConversionMode mode) {
    while (*source < sourceEnd) {
        const Character character = Decode(*source, sourceEnd, mode);
        if (character.result != QelConversionResult::kOk) return character.result;
        Target units[4];
        const int length = Encode(character.code, units);
        if (targetEnd - *target < length) return QelConversionResult::kTargetExhausted;
        *target = std::copy_n(units, length, *target);
        *source += character.length;
    }
    return QelConversionResult::kOk;
}

#define QEL_CONVERSION(Source, Target)                                                           \
    template QelConversionResult QelConvertUTF(const Source**, const Source*, Target**, Target*, \
                                               QelConversionMode);
QEL_CONVERSION(char, char16_t)
QEL_CONVERSION(char, char32_t)
QEL_CONVERSION(char16_t, char)
QEL_CONVERSION(char16_t, char32_t)
QEL_CONVERSION(char32_t, char)
QEL_CONVERSION(char32_t, char16_t)
#undef QEL_CONVERSION

bool QelUTF8ToUTF16String(const char* source, char16_t* destination, size_t capacity) {
    return ConvertString(source, destination, capacity);
}

bool QelUTF16ToUTF8String(const char16_t* source, char* destination, size_t capacity) {
    return ConvertString(source, destination, capacity);
}

bool QelUTF16ToUTF32String(const char16_t* source, char32_t* destination, size_t capacity) {
    return ConvertString(source, destination, capacity);
}

bool QelUTF32ToUTF16String(const char32_t* source, char16_t* destination, size_t capacity) {
    return ConvertString(source, destination, capacity);
}

bool QelUTF32ToUTF8String(const char32_t* source, char* destination, size_t capacity) {
    return ConvertString(source, destination, capacity);
}

bool QelUTF8ToUTF32String(const char* source, char32_t* destination, size_t capacity) {
    return ConvertString(source, destination, capacity);
}

bool QelIsLegalUTF8(const char* sequence, size_t length) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(sequence);
    return length > 0 && length == static_cast<size_t>(SequenceLength(*bytes)) &&
           DecodeUTF8(bytes, static_cast<int>(length)) >= 0;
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
    std::char_traits<char16_t>::move(destination, source, length);
    destination[length] = 0;
}
