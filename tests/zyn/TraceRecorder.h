/*
 * Redirects the library's global trace function into a string while an object lives, so that tests
 * can search what was reported. The constructor empties the text and the destructor puts the
 * earlier function back, so nested recorders must end in reverse order.
 */
#pragma once

#include <cstdarg>
#include <cstdio>
#include <string>

#include "zyn/core/Trace.h"

// Collects what the library traces during its lifetime.
class TraceRecorder {
public:
    TraceRecorder() : mpPrevious(ZYN::TracePrint) {
        text().clear();
        ZYN::TracePrint = record;
    }
    ~TraceRecorder() { ZYN::TracePrint = mpPrevious; }

    // Static because the trace function is a plain pointer that carries no object, so recorders
    // share one text.
    static std::string& text() {
        static std::string text;
        return text;
    }

private:
    __attribute__((format(printf, 1, 2))) static void record(const char* format, ...) {
        // Longer messages are cut to 511 characters and the terminator.
        char line[512];
        va_list arguments;
        va_start(arguments, format);
        std::vsnprintf(line, sizeof line, format, arguments);
        va_end(arguments);
        text() += line;
    }

    const ZYN::TraceFunction mpPrevious;
};
