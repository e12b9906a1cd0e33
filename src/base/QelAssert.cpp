#include "base/QelAssert.h"

#include "base/QelLog.h"

bool QelAssertFailed(const char* position, const char* expression, const char* message) {
    if (message)
        QelLogPrint(">>>>>ERROR!!! FAILED QEL_ASSERT: %s, %s\n - %s -\n", position, expression,
                    message);
    else
        QelLogPrint(">>>>>ERROR!!! FAILED QEL_ASSERT: %s, %s\n", position, expression);
    return false;
}
