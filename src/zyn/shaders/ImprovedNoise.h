#pragma once

#include "math/QelImprovedNoise.h"
#include "zyn/math/Vector.h"

namespace ZYN {

// Octaves of noise laid over each other. Each is `lacunarity` times as fine as the one before, and
// counts 1 / `divisorGrowth` as much.
double fractalNoise(const QelNoisePermutation& permutation, const float4& point,
                    double divisorGrowth, double lacunarity, int octaves);

} // namespace ZYN
