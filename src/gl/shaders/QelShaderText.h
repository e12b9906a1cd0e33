// Shader texts that the host serves by name.
#pragma once

#include <optional>
#include <string>

#include "records/QelHostFunctions.h"

// Nothing, and a line in the log, when the host has no such text or an endless one. Files of drawn
// styles may fill all 65536 bytes; other texts end with a zero before that.
std::optional<std::string> QelLoadShaderText(QelShaderProviderCallback provider, const char* name,
                                             bool mayFillBuffer = false);
