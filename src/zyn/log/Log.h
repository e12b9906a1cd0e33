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

    // Held while a printer works, so that entries stay whole and handles are counted by one thread
    // at a time. Recursive, since a printer may itself post an entry or clear the list.
    std::recursive_mutex mMutex;
    std::vector<Ref<ILogPrinter>> mPrinters;

    // Read without the lock: render threads post entries too, mostly when nobody listens, and must
    // not queue for that.
    std::atomic<bool> mbHasPrinters = false;
};

} // namespace ZYN
