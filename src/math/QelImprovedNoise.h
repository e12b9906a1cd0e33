// Perlin's improved gradient noise (2002).
#pragma once

#include <cstdint>

// The numbers from 0 to 255 in an order that looks random: what makes one noise differ from
// another. Entry i + 256 equals entry i, so that sums of an entry and a coordinate can be looked
// up.
struct QelNoisePermutation {
    uint8_t mEntries[512];

    constexpr explicit QelNoisePermutation(const uint8_t (&order)[256]) : mEntries() {
        for (int i = 0; i < 512; ++i)
            mEntries[i] = order[i & 255];
    }
    int operator[](int i) const { return mEntries[i]; }

    static const QelNoisePermutation& published(); // the one of the noise's author
};

// Smooth, about -1 to 1, and 0 wherever all coordinates are whole numbers. It repeats every 256
// units.
double QelImprovedNoise(const QelNoisePermutation& permutation, double x, double y, double z);
