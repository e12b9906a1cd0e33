// Comparisons and sample values for the tests of the math library.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "math/QelSSEVector.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

// The test is written as <= so that a NaN on either side fails instead of passing. A tolerance of
// 0 asks for equal values.
inline ::testing::AssertionResult Near(const float* a, const float* b, int count, float tolerance) {
    for (int i = 0; i < count; ++i) {
        if (std::fabs(a[i] - b[i]) <= tolerance) continue;
        return ::testing::AssertionFailure() << "value " << i << ": " << a[i] << " and " << b[i];
    }
    return ::testing::AssertionSuccess();
}
inline ::testing::AssertionResult Near(const QelSSEMatrix& a, const QelSSEMatrix& b,
                                       float tolerance = 1e-5f) {
    return Near(a.Data(), b.Data(), 16, tolerance);
}
inline ::testing::AssertionResult Near(const QelVector3& a, const QelVector3& b,
                                       float tolerance = 1e-5f) {
    // Reads y and z through the address of x, so the three must lie next to each other.
    return Near(&a.x, &b.x, 3, tolerance);
}
inline ::testing::AssertionResult Near(const float4& a, const float4& b, float tolerance = 1e-5f) {
    return Near(&a.x, &b.x, 4, tolerance);
}

inline float4 Point(float x, float y, float z) { return float4(x, y, z, 1); }
inline float4 Direction(float x, float y, float z) { return float4(x, y, z, 0); }

// The same sequence in every run.
class Samples {
public:
    float Next(float low, float high) {
        // The quotient is formed in double: a draw of 2147483648 gives 0.5, which between -2 and 2
        // is 0.
        return low + (high - low) * static_cast<float>(fEngine() / 4294967296.0);
    }
    QelVector3 Vector(float low, float high) {
        // Declared one after another so that x, y and z take their draws in this order.
        const float x = Next(low, high), y = Next(low, high), z = Next(low, high);
        return {x, y, z};
    }

private:
    // Keeps its default seed, so each new object starts the sequence over.
    std::mt19937 fEngine;
};
