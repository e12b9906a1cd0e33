// Random numbers for uses where quality hardly matters: jitter and shuffled tables.
#pragma once

#include <cstdint>

namespace ZYN {

// From 0 to 32767. Each thread has its own sequence, initially seeded with 1.
int Random15();
void SeedRandom15(uint32_t seed);

// In steps of 1/32768, below 1.
inline float RandomUnit() { return static_cast<float>(Random15()) * (1.0f / 32768); }

} // namespace ZYN
