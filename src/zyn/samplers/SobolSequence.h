// Samples that cover the unit interval and the unit square evenly at any length.
#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

// Hashes two numbers into one. Each of its bits depends on all of theirs.
inline uint32_t hashNumbers(uint32_t a, uint32_t b) {
    uint32_t x = a ^ (b * 0x9E3779B9u + 0x7F4A7C15u + (a << 6) + (a >> 2));
    x = (x ^ x >> 16) * 0x21F0AAADu;
    x = (x ^ x >> 15) * 0x735A2D97u;
    return x ^ x >> 15;
}

// The first two dimensions of Sobol's sequence with Owen scrambling: each seed gives a different
// sequence, and its first 4^n points are in 4^n different squares, rows and columns.
class SobolSequence {
public:
    explicit SobolSequence(uint32_t seed) : mnSeed(seed) {}

    // From 0 to below 1.
    float sample1D(uint32_t index) const { return toUnit(scramble(shuffled(index), mnSeed)); }

    float2 sample2D(uint32_t index) const {
        const uint32_t i = shuffled(index);
        return {toUnit(scramble(i, mnSeed)), toUnit(scramble(secondDimension(i), ~mnSeed))};
    }

private:
    static uint32_t reversed(uint32_t x) {
        x = __builtin_bswap32(x);
        x = (x >> 4 & 0x0F0F0F0F) | (x & 0x0F0F0F0F) << 4;
        x = (x >> 2 & 0x33333333) | (x & 0x33333333) << 2;
        return (x >> 1 & 0x55555555) | (x & 0x55555555) << 1;
    }

    // Flips each bit depending on the seed and the bits below it (Laine and Karras 2011, with
    // Vegdahl's constants).
    static uint32_t flipFromBelow(uint32_t x, uint32_t seed) {
        x ^= x * 0x3D20ADEA;
        x += seed;
        x *= seed >> 16 | 1;
        x ^= x * 0x05526C56;
        return x ^ x * 0x53A22864;
    }

    // With reversed bits, since the sequence's first dimension is a reversed index.
    static uint32_t scramble(uint32_t x, uint32_t seed) { return reversed(flipFromBelow(x, seed)); }

    // A different order for each seed decorrelates sequences that are used together.
    uint32_t shuffled(uint32_t index) const {
        return scramble(reversed(index), hashNumbers(mnSeed, 1));
    }

    // The index as a polynomial over single bits, evaluated at x + 1.
    static uint32_t secondDimension(uint32_t x) {
        x ^= (x & 0xAAAAAAAA) >> 1;
        x ^= (x & 0xCCCCCCCC) >> 2;
        x ^= (x & 0xF0F0F0F0) >> 4;
        x ^= (x & 0xFF00FF00) >> 8;
        return x ^ x >> 16;
    }

    static float toUnit(uint32_t x) { return static_cast<float>(x >> 8) * (1.0f / (1 << 24)); }

    uint32_t mnSeed;
};

} // namespace ZYN
