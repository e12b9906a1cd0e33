#pragma once

#include <iosfwd>

#include "zyn/log/ILogPrinter.h"

namespace ZYN {

// A printer that writes the entries whose severity is in the mask, a line each. Without a stream it
// does nothing. When it owns the stream it deletes it at its end; otherwise the stream has to
// outlive it. The count is 0: hand it to a log, or keep it in a Ref.
ILogPrinter* CreateStreamLogPrinter(std::ostream* stream, bool ownsStream, bool flushEachEntry,
                                    LOG_ENTRY_SEVERITY severityMask);

} // namespace ZYN
