#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// Perlin's improved gradient noise (2002): smooth, about -1 to 1, and 0 wherever all coordinates
// are whole numbers. It repeats every 256 units.
double improvedNoise(double x, double y, double z);

// Octaves of noise laid over each other. Each is `lacunarity` times as fine as the one before, and
// counts 1 / `divisorGrowth` as much.
double fractalNoise(const float4& point, double divisorGrowth, double lacunarity, int octaves);

} // namespace ZYN
