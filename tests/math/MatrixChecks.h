// Comparisons and sample matrices for the tests of the math library.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "math/matrix/QelMatrix.h"

inline ::testing::AssertionResult Near(const float* a, const float* b, int count, float tolerance) {
    for (int i = 0; i < count; ++i) {
        if (std::fabs(a[i] - b[i]) <= tolerance) continue;
        return ::testing::AssertionFailure() << "value " << i << ": " << a[i] << " and " << b[i];
    }
    return ::testing::AssertionSuccess();
}
inline ::testing::AssertionResult Near(const QelMatrix& a, const QelMatrix& b,
                                       float tolerance = 1e-5f) {
    return Near(a.m, b.m, 16, tolerance);
}
inline ::testing::AssertionResult Near(const QelVector3& a, const QelVector3& b,
                                       float tolerance = 1e-5f) {
    return Near(&a.x, &b.x, 3, tolerance);
}

inline QelMatrix operator*(const QelMatrix& a, const QelMatrix& b) {
    QelMatrix out;
    QelMatrixMultiplyList(&out, a, b);
    return out;
}
inline QelMatrix Turned(const QelVector3& angles) {
    QelMatrix out;
    QelMatrixRotationXYZ(angles, &out);
    return out;
}
inline QelMatrix Scaled(const QelVector3& scale) {
    QelMatrix out;
    QelMatrixMakeScale(scale, &out);
    return out;
}
inline QelMatrix Moved(const QelVector3& t) {
    QelMatrix out;
    QelMatrixMakeTranslation(t, &out);
    return out;
}

// The same sequence in every run.
class Samples {
public:
    float Next(float low, float high) {
        return low + (high - low) * static_cast<float>(fEngine() / 4294967296.0);
    }
    QelVector3 Vector(float low, float high) {
        const float x = Next(low, high), y = Next(low, high), z = Next(low, high);
        return {x, y, z};
    }

private:
    std::mt19937 fEngine;
};
