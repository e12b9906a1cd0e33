#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

// The numbers from 0 to 255 in an order that looks random: what makes one noise differ from
// another. Entry i + 256 equals entry i, so that sums of an entry and a coordinate can be looked
// up.
struct NoisePermutation {
    uint8_t mEntries[512];

    constexpr explicit NoisePermutation(const uint8_t (&order)[256]) : mEntries() {
        for (int i = 0; i < 512; ++i)
            mEntries[i] = order[i & 255];
    }
    int operator[](int i) const { return mEntries[i]; }

    static const NoisePermutation& published(); // the one of the noise's author
};

// Perlin's improved gradient noise (2002): smooth, about -1 to 1, and 0 wherever all coordinates
// are whole numbers. It repeats every 256 units.
double improvedNoise(const NoisePermutation& permutation, double x, double y, double z);

// Octaves of noise laid over each other. Each is `lacunarity` times as fine as the one before, and
// counts 1 / `divisorGrowth` as much.
double fractalNoise(const NoisePermutation& permutation, const float4& point, double divisorGrowth,
                    double lacunarity, int octaves);

} // namespace ZYN
