#include "base/QelWideText.h"

#include <algorithm>
#include <string_view>

namespace {

char16_t Widened(char byte) { return static_cast<char16_t>(static_cast<signed char>(byte)); }

} // namespace

void QelWideConcat(char16_t* destination, const char16_t* source) {
    QelWideCopyTo(destination + QelWideLength(destination), source);
}

void QelWideConcatBounded(char16_t* destination, size_t capacity, const char16_t* source) {
    if (capacity == 0) return;
    const size_t start = std::min(QelWideLength(destination), capacity - 1);
    QelWCharCopy(destination + start, capacity - start, source);
}

int QelWideCompare(const char16_t* a, const char16_t* b) {
    return a && b && std::u16string_view(a) == b ? 0 : 1;
}

int QelNarrowWideCompare(const char* a, const char16_t* b) {
    if (!a || !b) return 1;
    const std::string_view narrow = a;
    const std::u16string_view wide = b;
    return std::equal(narrow.begin(), narrow.end(), wide.begin(), wide.end(),
                      [](char byte, char16_t unit) { return Widened(byte) == unit; })
               ? 0
               : 1;
}

void QelWideToNarrowLowBytes(char* destination, const char16_t* source) {
    const std::u16string_view text = source;
    *std::transform(text.begin(), text.end(), destination,
                    [](char16_t unit) { return static_cast<char>(unit); }) = 0;
}

void QelNarrowToWideBytes(char16_t* destination, const char* source) {
    const std::string_view text = source;
    *std::transform(text.begin(), text.end(), destination, Widened) = 0;
}

const char16_t* QelWideFindExtension(const char16_t* text) {
    if (!text || !*text) return nullptr;
    const size_t period = std::u16string_view(text).rfind(u'.');
    return period == std::u16string_view::npos ? text : text + period;
}

int QelWideGetFolderPart(char16_t* destination, const char16_t* path) {
    const size_t separator = std::u16string_view(path).find_last_of(u"/\\");
    if (separator == std::u16string_view::npos) return -1;
    if (separator > 0) QelWCharCopy(destination, separator + 1, path);
    return 0;
}
