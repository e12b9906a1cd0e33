#pragma once

#include <iosfwd>

#include "zyn/log/ILogPrinter.h"

namespace ZYN {

// A printer that writes the entries with a severity in the mask, one per line. Without a stream it
// does nothing. It deletes the stream at its end if it owns it; otherwise the stream must outlive
// it. The count is 0: pass it to a log, or keep it in a Ref.
ILogPrinter* CreateStreamLogPrinter(std::ostream* stream, bool ownsStream, bool flushEachEntry,
                                    LOG_ENTRY_SEVERITY severityMask);

} // namespace ZYN
