#pragma once

#include "zyn/core/objects/RefCountedObject.h"
#include "zyn/log/LogSeverity.h"

namespace ZYN {

// Receives every entry of its log, one at a time.
class ILogPrinter : public RefCountedObject {
public:
    virtual void print(LOG_ENTRY_SEVERITY severity, const char* text) = 0;
    virtual void flush() = 0;
};

} // namespace ZYN
