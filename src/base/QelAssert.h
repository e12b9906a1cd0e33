#pragma once

#include <cmath>
#include <initializer_list>

// Logs a failed assertion and returns false. `message` may be NULL.
bool QelAssertFailed(const char* position, const char* expression, const char* message = nullptr);
bool QelAssertFailed(const char* position, const char* expression, const char* message,
                     std::initializer_list<double> numbers);

template <typename... Numbers>
bool QelAssertFailed(const char* position, const char* expression, const char* message,
                     Numbers... numbers) {
    return QelAssertFailed(position, expression, message, {static_cast<double>(numbers)...});
}

// QEL_ASSERT(expression) or QEL_ASSERT(expression, "one plain sentence"): logs a failure and goes
// on. Returns whether the expression held:
//     if (!QEL_ASSERT(count > 0, "The list is empty")) return;
// Numbers that the host sent follow the sentence, and are logged with it:
//     QEL_ASSERT(slot < kSlots, "There is no such slot", slot);
#define QEL_ASSERT(expression, ...) \
    ((expression) ||                \
     QelAssertFailed(QEL_SOURCE_POSITION, "[ " #expression " ]" __VA_OPT__(, ) __VA_ARGS__))

#define QEL_SOURCE_POSITION __FILE_NAME__ ":" QEL_TEXT_OF(__LINE__) ": "
#define QEL_TEXT_OF(macro) QEL_TEXT_OF_VALUE(macro)
#define QEL_TEXT_OF_VALUE(value) #value

// NaN or infinite.
#define QEL_BAD_FLOAT(x) (!std::isfinite(static_cast<double>(x)))
