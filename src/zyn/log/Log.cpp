#include "zyn/log/Log.h"

#include <cstddef>
#include <new>

namespace ZYN {

ILog* GlobalLog() {
    // Never destroyed, since others may post entries while the process ends, but static memory, so
    // that unloading the library leaves nothing behind.
    alignas(Log) static std::byte place[sizeof(Log)];
    static Log* const log = new (place) Log;
    return log;
}

void Log::addPrinter(const Ref<ILogPrinter>& printer) {
    if (!printer) return;
    const std::lock_guard lock(mMutex);
    mPrinters.push_back(printer);
    mbHasPrinters = true;
}

void Log::removeAllPrinters() {
    const std::lock_guard lock(mMutex);
    mPrinters.clear();
    mbHasPrinters = false;
}

void Log::forEachPrinter(const std::function<void(ILogPrinter&)>& action) {
    if (!mbHasPrinters) return;
    const std::lock_guard lock(mMutex);
    for (size_t i = 0; i < mPrinters.size(); ++i) {
        const Ref<ILogPrinter> printer = mPrinters[i]; // stays alive if it clears the list
        action(*printer);
    }
}

void Log::flush() {
    forEachPrinter([](ILogPrinter& printer) { printer.flush(); });
}

void Log::log(LOG_ENTRY_SEVERITY severity, const std::stringstream& text) {
    log(severity, text.str());
}

void Log::log(LOG_ENTRY_SEVERITY severity, const std::string& text) {
    forEachPrinter([&](ILogPrinter& printer) { printer.print(severity, text.c_str()); });
}

} // namespace ZYN
