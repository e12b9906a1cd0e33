/*
 * Writes failed assertions to the log and always answers false, which becomes the value of
 * QEL_ASSERT. The overload with numbers appends them to the sentence, as in "No such slot (12,
 * 2.5)", and hands over to the plain one.
 */
#include "base/QelAssert.h"

#include <string>

#include "base/QelFormat.h"
#include "base/QelLog.h"

bool QelAssertFailed(const char* position, const char* expression, const char* message) {
    if (message)
        QelLogPrint(">>>>>ERROR!!! FAILED QEL_ASSERT: %s, %s\n - %s -\n", position, expression,
                    message);
    else
        QelLogPrint(">>>>>ERROR!!! FAILED QEL_ASSERT: %s, %s\n", position, expression);
    return false;
}

bool QelAssertFailed(const char* position, const char* expression, const char* message,
                     std::initializer_list<double> numbers) {
    constexpr double kLongest = 1e15; // whole numbers above it aren't exact
    std::string text = message;
    const char* separator = " (";
    for (const double number : numbers) {
        // NaN fails the first test and infinity the second, so both are printed with %g.
        const bool isWhole = std::trunc(number) == number && std::fabs(number) < kLongest;
        char digits[64];
        QelSprintf64(digits, isWhole ? "%.0f" : "%g", number);
        text += separator + std::string(digits);
        separator = ", ";
    }
    text += ")";
    return QelAssertFailed(position, expression, text.c_str());
}
