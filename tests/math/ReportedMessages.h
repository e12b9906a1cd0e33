// Collects what the engine logs while an object of this class lives.
#pragma once

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <string>
#include <vector>

#include "base/QelLog.h"

class ReportedMessages {
public:
    explicit ReportedMessages(QelLogFunction* log = &QelLogPrint) : fLog(log), fBefore(*log) {
        Lines().clear();
        *fLog = Collect;
    }
    ~ReportedMessages() { *fLog = fBefore; }
    ReportedMessages(const ReportedMessages&) = delete;

    // How many messages contain the text. An empty text counts them all.
    int Count(const std::string& text = "") const {
        return std::count_if(Lines().begin(), Lines().end(), [&](const std::string& line) {
            return line.find(text) != std::string::npos;
        });
    }

private:
    static std::vector<std::string>& Lines() {
        static std::vector<std::string> lines;
        return lines;
    }
    static void Collect(const char* format, ...) __attribute__((format(printf, 1, 2))) {
        char text[1024];
        va_list values;
        va_start(values, format);
        std::vsnprintf(text, sizeof text, format, values);
        va_end(values);
        Lines().push_back(text);
    }

    QelLogFunction* const fLog;
    const QelLogFunction fBefore;
};
