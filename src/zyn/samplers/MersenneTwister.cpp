#include "zyn/samplers/MersenneTwister.h"

namespace ZYN {
namespace {

// A word's contribution when its block is regenerated; `next` is the word after it.
uint32_t twist(uint32_t word, uint32_t next) {
    const uint32_t y = (word & 0x80000000) | (next & 0x7FFFFFFF);
    return (y >> 1) ^ (-(y & 1) & 0x9908B0DF);
}

uint32_t temper(uint32_t y) {
    y ^= y >> 11;
    y ^= y << 7 & 0x9D2C5680;
    y ^= y << 15 & 0xEFC60000;
    return y ^ y >> 18;
}

} // namespace

void MersenneTwister::seed(uint32_t seed) {
    initState(seed);
    regenerate();
}

void MersenneTwister::initState(uint32_t seed) {
    mState[0] = seed;
    for (uint32_t i = 1; i < kWords; ++i)
        mState[i] = 1812433253u * (mState[i - 1] ^ mState[i - 1] >> 30) + i;
}

// Each loop reads words far from those it writes, so that the compiler can vectorise it.
void MersenneTwister::regenerate() {
    constexpr uint32_t kPartner = 397;
    constexpr uint32_t kWrap = kWords - kPartner;
    for (uint32_t i = 0; i < kWrap; ++i)
        mState[i] = mState[i + kPartner] ^ twist(mState[i], mState[i + 1]);
    for (uint32_t i = kWrap; i < kWords - 1; ++i)
        mState[i] = mState[i - kWrap] ^ twist(mState[i], mState[i + 1]);
    mState[kWords - 1] = mState[kPartner - 1] ^ twist(mState[kWords - 1], mState[0]);

    for (uint32_t i = 0; i < kWords; ++i)
        mOutput[i] = temper(mState[i]);
    mnIndex = 0;
}

} // namespace ZYN
