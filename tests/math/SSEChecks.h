// Comparisons for the tests of everything that works on float4.
#pragma once

#include "MatrixChecks.h"
#include "math/matrix/QelSSEMatrix.h"

inline ::testing::AssertionResult Near(const float4& a, const float4& b, float tolerance = 1e-5f) {
    // Compares w as well, so a point doesn't pass for the direction with the same x, y and z.
    return Near(&a.x, &b.x, 4, tolerance);
}
inline ::testing::AssertionResult Near(const QelSSEMatrix& a, const QelSSEMatrix& b,
                                       float tolerance = 1e-5f) {
    // Covers all 16 values, so a wrong last row fails too, even where it wouldn't move the tested
    // points.
    return Near(a.Data(), b.Data(), 16, tolerance);
}

inline float4 Point(float x, float y, float z) { return float4(x, y, z, 1); }
inline float4 Direction(float x, float y, float z) { return float4(x, y, z, 0); }
