#pragma once

#include <cmath>

// Logs a failed assertion. `message` may be NULL.
void QelAssertFailed(const char* position, const char* expression, const char* message = nullptr);

// QEL_ASSERT(expression) or QEL_ASSERT(expression, "message"): when the expression is false, the
// failure goes to the log and the program goes on. The line after it handles the bad case.
#define QEL_ASSERT(expression, ...)                                            \
    do {                                                                       \
        if (!(expression)) [[unlikely]]                                        \
            QelAssertFailed(QEL_SOURCE_POSITION,                               \
                            "[ " #expression " ]" __VA_OPT__(, ) __VA_ARGS__); \
    } while (false)

#define QEL_SOURCE_POSITION __FILE_NAME__ ":" QEL_TEXT_OF(__LINE__) ": "
#define QEL_TEXT_OF(macro) QEL_TEXT_OF_VALUE(macro)
#define QEL_TEXT_OF_VALUE(value) #value

// Not a number, or infinite.
#define QEL_BAD_FLOAT(x) (!std::isfinite(static_cast<double>(x)))
