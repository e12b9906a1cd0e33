#pragma once

#include <cstdint>

namespace ZYN {

// The reference MT19937 sequence, generated in blocks of 624 words.
class MersenneTwister {
public:
    explicit MersenneTwister(uint32_t seedValue = 0) { seed(seedValue); }

    void seed(uint32_t seed);
    void initState(uint32_t seed); // takes effect with the next block

    uint32_t nextWord() {
        if (mnIndex == kWords) regenerate();
        return mOutput[mnIndex++];
    }

    // From 0 to 1, both included.
    float nextFloat() { return static_cast<float>(nextWord() >> 8) / 16777215.0f; }

private:
    static constexpr uint32_t kWords = 624;

    void regenerate(); // fills mOutput and starts over at its beginning

    alignas(16) uint32_t mState[kWords];
    alignas(16) uint32_t mOutput[kWords];
    uint32_t mnIndex;
};

} // namespace ZYN
