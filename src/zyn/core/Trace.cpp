#include "zyn/core/Trace.h"

#include <string>

namespace ZYN {

static void TraceNothing(const char*, ...) {}

constinit TraceFunction TracePrint = TraceNothing;

bool ReportFailedAssertion(const char* file, int line, const char* condition, const char* message) {
    const std::string position = std::string(file) + ":" + std::to_string(line) + ": ";
    if (message)
        TracePrint("\tZYNLOG: ERROR!!! FAILED ZYN_QEL_ASSERT: %s, %s\n - %s -\n", position.c_str(),
                   condition, message);
    else
        TracePrint("\tZYNLOG: ERROR!!! FAILED ZYN_QEL_ASSERT: %s, %s\n", position.c_str(),
                   condition);
    return false;
}

} // namespace ZYN
