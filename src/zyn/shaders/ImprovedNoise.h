#pragma once

#include "math/QelImprovedNoise.h"
#include "zyn/math/Vector.h"

namespace ZYN {

// Adds octaves of noise. Each is `lacunarity` times as fine as the one before, and weighted by 1 /
// `divisorGrowth` relative to it.
double fractalNoise(const QelNoisePermutation& permutation, const float4& point,
                    double divisorGrowth, double lacunarity, int octaves);

} // namespace ZYN
