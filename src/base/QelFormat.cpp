#include "base/QelFormat.h"

#include <algorithm>
#include <cinttypes>
#include <cstdarg>
#include <cstdio>

#include "platform/QelCLocale.h"

namespace {

int Format(char* buffer, int capacity, const char* format, va_list values) {
    const QelCLocaleScope decimalPoint;
    const int length = std::vsnprintf(buffer, capacity, format, values);
    return std::clamp(length, 0, capacity - 1);
}

} // namespace

void QelSprintf64(char* buffer, const char* format, ...) {
    va_list values;
    va_start(values, format);
    Format(buffer, 64, format, values);
    va_end(values);
}

void QelSprintf256(char* buffer, const char* format, ...) {
    va_list values;
    va_start(values, format);
    Format(buffer, 256, format, values);
    va_end(values);
}

int QelSprintf2048(char* buffer, const char* format, ...) {
    va_list values;
    va_start(values, format);
    const int length = Format(buffer, 2048, format, values);
    va_end(values);
    return length;
}

void QelSprintf4096(char* buffer, const char* format, ...) {
    va_list values;
    va_start(values, format);
    Format(buffer, 4096, format, values);
    va_end(values);
}

const char* QelFormatWithThousands(uint64_t count) {
    static char text[64];
    const uint64_t millions = count / 1000000;
    const int thousands = static_cast<int>(count / 1000 % 1000);
    const int units = static_cast<int>(count % 1000);
    if (millions)
        std::snprintf(text, sizeof text, "%" PRIu64 ",%03d,%03d", millions, thousands, units);
    else if (thousands)
        std::snprintf(text, sizeof text, "%d,%03d", thousands, units);
    else
        std::snprintf(text, sizeof text, "%d", units);
    return text;
}
