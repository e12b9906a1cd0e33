#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <vector>

#include "zyn/log/ILog.h"

namespace ZYN {

class Log final : public ILog {
public:
    void addPrinter(const Ref<ILogPrinter>& printer) override;
    void removeAllPrinters() override;
    void flush() override;
    void log(LOG_ENTRY_SEVERITY severity, const std::stringstream& text) override;
    void log(LOG_ENTRY_SEVERITY severity, const std::string& text) override;

private:
    void forEachPrinter(const std::function<void(ILogPrinter&)>& action);

    // Held while a printer works, so that entries don't mix and only one thread at a time counts
    // handles. Recursive, since a printer may post an entry or clear the list.
    std::recursive_mutex mMutex;
    std::vector<Ref<ILogPrinter>> mPrinters;

    // Read without the lock: render threads post entries too, usually without a listener, and
    // mustn't queue for that.
    std::atomic<bool> mbHasPrinters = false;
};

} // namespace ZYN
