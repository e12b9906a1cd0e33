/*
 * Filters log entries by severity and writes the rest to a stream; callers get only the interface
 * from the factory, since the class is local.
 */
#include "zyn/log/StreamLogPrinter.h"

#include <memory>
#include <ostream>

namespace ZYN {

namespace {

class StreamLogPrinter final : public ILogPrinter {
public:
    StreamLogPrinter(std::ostream* stream, bool ownsStream, bool flushEachEntry,
                     LOG_ENTRY_SEVERITY severityMask)
        : mpStream(stream),
          mpOwnedStream(ownsStream ? stream : nullptr),
          mbFlushEachEntry(flushEachEntry),
          mnSeverityMask(severityMask) {}

    void print(LOG_ENTRY_SEVERITY severity, const char* text) override {
        // A mask of warnings and errors is 0x108000; an info entry, 0x400, shares no bit with it
        // and is dropped.
        if (!(mnSeverityMask & severity) || !mpStream) return;
        *mpStream << text << std::endl;
        if (mbFlushEachEntry) flush();
    }

    void flush() override {
        if (mpStream) mpStream->flush();
    }

private:
    std::ostream* const mpStream;
    // Null for a borrowed stream, so that destruction deletes nothing; otherwise the same pointer
    // as mpStream.
    const std::unique_ptr<std::ostream> mpOwnedStream;
    const bool mbFlushEachEntry;
    const uint32_t mnSeverityMask;
};

} // namespace

ILogPrinter* CreateStreamLogPrinter(std::ostream* stream, bool ownsStream, bool flushEachEntry,
                                    LOG_ENTRY_SEVERITY severityMask) {
    return new StreamLogPrinter(stream, ownsStream, flushEachEntry, severityMask);
}

} // namespace ZYN
