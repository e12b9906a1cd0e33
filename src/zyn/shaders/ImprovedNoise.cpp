#include "zyn/shaders/ImprovedNoise.h"

namespace ZYN {

double fractalNoise(const QelNoisePermutation& permutation, const float4& point,
                    double divisorGrowth, double lacunarity, int octaves) {
    constexpr double kFrequency = 16 * 1.1;
    double x = point.x * kFrequency, y = point.y * kFrequency, z = point.z * kFrequency;
    double sum = 0, divisor = 1;
    for (int i = 0; i < octaves; ++i) {
        sum += QelImprovedNoise(permutation, x, y, z) / divisor;
        x *= lacunarity;
        y *= lacunarity;
        z *= lacunarity;
        divisor *= divisorGrowth;
    }
    return sum;
}

} // namespace ZYN
