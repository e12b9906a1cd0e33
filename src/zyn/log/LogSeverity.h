#pragma once

#include <cstdint>

namespace ZYN {

// Single bits, so that a printer can select several.
enum LOG_ENTRY_SEVERITY : uint32_t {
    SEVERITY_INFO = 0x400,
    SEVERITY_WARNING = 0x8000,
    SEVERITY_ERROR = 0x100000,
};

constexpr LOG_ENTRY_SEVERITY operator|(LOG_ENTRY_SEVERITY a, LOG_ENTRY_SEVERITY b) {
    return static_cast<LOG_ENTRY_SEVERITY>(static_cast<uint32_t>(a) | static_cast<uint32_t>(b));
}

} // namespace ZYN
