// Collects what the engine logs while it lives.
#pragma once

#include <cstdarg>
#include <cstdio>
#include <string>

#include "base/QelLog.h"

// Points the global QelLogPrint at its own function, which gathers text until the destructor puts
// the old one back. The text is static because a plain function pointer carries no object, so
// captures share it and a new one clears it.
class LogCapture {
public:
    LogCapture() : fOldPrint(QelLogPrint) {
        fText.clear();
        QelLogPrint = Print;
    }
    ~LogCapture() { QelLogPrint = fOldPrint; }

    bool Contains(const char* text) const { return fText.find(text) != std::string::npos; }
    bool IsEmpty() const { return fText.empty(); }

private:
    __attribute__((format(printf, 1, 2))) static void Print(const char* format, ...) {
        // vsnprintf cuts longer messages to 4095 characters.
        char line[4096];
        va_list arguments;
        va_start(arguments, format);
        vsnprintf(line, sizeof(line), format, arguments);
        va_end(arguments);
        fText += line;
    }

    static inline std::string fText;
    QelLogFunction fOldPrint;
};
