/*
 * Draws change stamps from one atomic counter that all threads share.
 */
#include "zyn/core/objects/ChangeStamp.h"

#include <atomic>

namespace ZYN {

static constinit std::atomic<uint32_t> gLastStamp = 0;

// fetch_add() returns the old value; adding 1 makes the first stamp 1.
uint32_t NextChangeStamp() { return gLastStamp.fetch_add(1, std::memory_order_relaxed) + 1; }

uint32_t LastChangeStamp() { return gLastStamp.load(std::memory_order_relaxed); }

} // namespace ZYN
