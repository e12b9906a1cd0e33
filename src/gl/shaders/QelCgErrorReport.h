#pragma once

#include <source_location>
#include <string>

// Logs why an entry of a Cg text doesn't compile. With logging switched on, the text and the report
// also go to a numbered file in the Documents folder.
void QelReportCgError(const std::string& text, const char* entry, const std::string& listing,
                      std::source_location where = std::source_location::current());
