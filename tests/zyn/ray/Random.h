#pragma once

#include <random>

#include "zyn/math/Vector.h"

// The same numbers in every run.
struct Random {
    std::mt19937 engine{7};
    float operator()(float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(engine);
    }
    // In a cube around the origin.
    ZYN::float4 Point(float reach) {
        return {(*this)(-reach, reach), (*this)(-reach, reach), (*this)(-reach, reach), 1};
    }
};
