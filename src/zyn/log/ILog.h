#pragma once

#include <sstream>
#include <string>

#include "zyn/core/objects/Ref.h"
#include "zyn/log/ILogPrinter.h"

namespace ZYN {

// Passes each entry to all printers, in the order in which they were added. Entries may come from
// any thread. Without printers they are dropped.
class ILog {
public:
    virtual void addPrinter(const Ref<ILogPrinter>& printer) = 0; // null is ignored
    virtual void removeAllPrinters() = 0;
    virtual void flush() = 0;
    virtual void log(LOG_ENTRY_SEVERITY severity, const std::stringstream& text) = 0;
    virtual void log(LOG_ENTRY_SEVERITY severity, const std::string& text) = 0;
    virtual ~ILog() = default;
};

// The log of the whole process. It is never destroyed.
ILog* GlobalLog();

// For messages that a person should read at once, such as refused input.
inline void postLogEntry(const std::string& message, LOG_ENTRY_SEVERITY severity) {
    GlobalLog()->log(severity, message);
    GlobalLog()->flush();
}

} // namespace ZYN
