// Samples that cover the unit interval and the unit square evenly at any length.
#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

// Four numbers side by side: the same operations then take about as long as for one. Everything
// below works with either kind of `Word`.
using uint4 = uint32_t __attribute__((vector_size(16)));

// Hashes two numbers into one. Each of its bits depends on all of theirs.
template <class Word>
Word hashNumbers(Word a, Word b) {
    Word x = a ^ (b * 0x9E3779B9u + 0x7F4A7C15u + (a << 6) + (a >> 2));
    x = (x ^ x >> 16) * 0x21F0AAADu;
    x = (x ^ x >> 15) * 0x735A2D97u;
    return x ^ x >> 15;
}

// The first two dimensions of Sobol's sequence with Owen scrambling: each seed gives a different
// sequence, and its first 4^n points are in 4^n different squares, rows and columns.
template <class Word>
class SobolSequence {
public:
    explicit SobolSequence(Word seed) : mnSeed(seed) {}

    // From 0 to below 1.
    auto sample1D(Word index) const { return toUnit(scramble(shuffled(index), mnSeed)); }

    auto sample2D(Word index) const {
        const Word i = shuffled(index);
        return pairOf(toUnit(scramble(i, mnSeed)), toUnit(scramble(secondDimension(i), ~mnSeed)));
    }

private:
    struct FourPairs {
        float4 x, y;
    };
    static float2 pairOf(float x, float y) { return {x, y}; }
    static FourPairs pairOf(const float4& x, const float4& y) { return {x, y}; }

    static uint32_t swapBytes(uint32_t x) { return __builtin_bswap32(x); }
    static uint4 swapBytes(uint4 x) {
        x = x >> 16 | x << 16;
        return (x >> 8 & 0x00FF00FF) | (x & 0x00FF00FF) << 8;
    }

    static Word reversed(Word x) {
        x = swapBytes(x);
        x = (x >> 4 & 0x0F0F0F0F) | (x & 0x0F0F0F0F) << 4;
        x = (x >> 2 & 0x33333333) | (x & 0x33333333) << 2;
        return (x >> 1 & 0x55555555) | (x & 0x55555555) << 1;
    }

    // Flips each bit depending on the seed and the bits below it (Laine and Karras 2011, with
    // Vegdahl's constants).
    static Word flipFromBelow(Word x, Word seed) {
        x ^= x * 0x3D20ADEA;
        x += seed;
        x *= seed >> 16 | 1;
        x ^= x * 0x05526C56;
        return x ^ x * 0x53A22864;
    }

    // With reversed bits, since the sequence's first dimension is a reversed index.
    static Word scramble(Word x, Word seed) { return reversed(flipFromBelow(x, seed)); }

    // A different order for each seed decorrelates sequences that are used together.
    Word shuffled(Word index) const {
        return scramble(reversed(index), hashNumbers(mnSeed, Word{} + 1));
    }

    // The index as a polynomial over single bits, evaluated at x + 1.
    static Word secondDimension(Word x) {
        x ^= (x & 0xAAAAAAAA) >> 1;
        x ^= (x & 0xCCCCCCCC) >> 2;
        x ^= (x & 0xF0F0F0F0) >> 4;
        x ^= (x & 0xFF00FF00) >> 8;
        return x ^ x >> 16;
    }

    static constexpr float kUnit = 1.0f / (1 << 24);
    static float toUnit(uint32_t x) { return static_cast<float>(x >> 8) * kUnit; }
    static float4 toUnit(uint4 x) {
        return float4(_mm_cvtepi32_ps(reinterpret_cast<__m128i>(x >> 8))) * kUnit;
    }

    Word mnSeed;
};

} // namespace ZYN
