// Progress and failed assertions for the client's log.
#pragma once

namespace ZYN {

typedef void (*TraceFunction)(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Does nothing until the client sets a function. Render threads call it too. Lines begin with
// "\tZYNLOG: " and include their line end. Only use the conversions %s, %d and %f.
extern TraceFunction TracePrint;

// Returns false. `message` may be null.
[[gnu::cold]] bool ReportFailedAssertion(const char* file, int line, const char* condition,
                                         const char* message = nullptr);

} // namespace ZYN

// ZYN_QEL_ASSERT(condition) or ZYN_QEL_ASSERT(condition, "message"): reports a false condition and
// continues. Returns whether it held, so that the caller can handle the failure.
#define ZYN_QEL_ASSERT(condition, ...)                                  \
    ((condition) || ZYN::ReportFailedAssertion(__FILE_NAME__, __LINE__, \
                                               "[ " #condition " ]" __VA_OPT__(, ) __VA_ARGS__))
