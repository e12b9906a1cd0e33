// The library's lines for the client's log: progress and failed assertions.
#pragma once

namespace ZYN {

typedef void (*TraceFunction)(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Does nothing until the client stores a function of its own here. Render threads call it too.
// Lines begin with "\tZYNLOG: " and carry their own line end. Use no conversions but %s, %d, %f.
extern TraceFunction TracePrint;

// `message` may be null.
void ReportFailedAssertion(const char* file, int line, const char* condition,
                           const char* message = nullptr);

} // namespace ZYN

// ZYN_QEL_ASSERT(condition) or ZYN_QEL_ASSERT(condition, "message"): reports a false condition and
// goes on. The line after it handles the bad case.
#define ZYN_QEL_ASSERT(condition, ...)                                                   \
    do {                                                                                 \
        if (!(condition)) [[unlikely]]                                                   \
            ZYN::ReportFailedAssertion(__FILE_NAME__, __LINE__,                          \
                                       "[ " #condition " ]" __VA_OPT__(, ) __VA_ARGS__); \
    } while (false)
