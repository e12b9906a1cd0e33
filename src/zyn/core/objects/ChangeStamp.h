#pragma once

#include <cstdint>

namespace ZYN {

// Every change of an object gets a new, later stamp. 0 means never changed. Stamps wrap around, so
// compare them with IsLaterStamp().
uint32_t NextChangeStamp();

// The latest stamp of all. While it stays, nothing has changed anywhere.
uint32_t LastChangeStamp();

inline bool IsLaterStamp(uint32_t stamp, uint32_t than) {
    return static_cast<int32_t>(stamp - than) > 0;
}

} // namespace ZYN
