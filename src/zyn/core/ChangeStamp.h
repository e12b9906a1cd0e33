#pragma once

#include <cstdint>

namespace ZYN {

// Every change of an object gets a stamp of its own, later than all before it. 0 is the stamp of
// what never changed. Stamps wrap around: compare them with IsLaterStamp() alone.
uint32_t NextChangeStamp();

inline bool IsLaterStamp(uint32_t stamp, uint32_t than) {
    return static_cast<int32_t>(stamp - than) > 0;
}

} // namespace ZYN
