#pragma once

#include "zyn/core/RefCountedObject.h"
#include "zyn/log/LogSeverity.h"

namespace ZYN {

// Gets every entry of the log that it was added to, one at a time.
class ILogPrinter : public RefCountedObject {
public:
    virtual void print(LOG_ENTRY_SEVERITY severity, const char* text) = 0;
    virtual void flush() = 0;
};

} // namespace ZYN
