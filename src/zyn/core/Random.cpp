#include "zyn/core/Random.h"

namespace ZYN {

static constinit thread_local uint64_t gRandomState = 1;

void SeedRandom15(uint32_t seed) { gRandomState = seed; }

// A linear congruential generator. Its low bits have short periods, so only the top ones are used.
int Random15() {
    gRandomState = gRandomState * 6364136223846793005u + 1442695040888963407u;
    return static_cast<int>(gRandomState >> 49);
}

} // namespace ZYN
