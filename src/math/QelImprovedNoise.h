// Perlin's improved gradient noise (2002).
#pragma once

#include <cstdint>

// The numbers from 0 to 255 in random order, which tell one noise from another. Entry i + 256
// repeats entry i, so that the sum of an entry and a coordinate is a valid index.
struct QelNoisePermutation {
    uint8_t mEntries[512];

    constexpr explicit QelNoisePermutation(const uint8_t (&order)[256]) : mEntries() {
        for (int i = 0; i < 512; ++i)
            mEntries[i] = order[i & 255];
    }
    int operator[](int i) const { return mEntries[i]; }

    static const QelNoisePermutation& published(); // the one of the noise's author
};

// Smooth, from about -1 to 1, and 0 at whole coordinates. Repeats every 256 units.
double QelImprovedNoise(const QelNoisePermutation& permutation, double x, double y, double z);
