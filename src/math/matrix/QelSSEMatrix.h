// The engine's 4x4 matrix: four aligned columns in OpenGL's order. Points are column vectors, and
// in `a * b`, b acts first.
//
// QelMatrix in the host's records holds the same sixteen floats without alignment. QelMatrix.h
// converts between the two and has the builders.
#pragma once

#include <cmath>
#include <optional>

#include "math/float4.h"

struct QelMatrix;

struct QelSSEMatrix {
    float4 columns[4]; // the images of the three axes, and the translation

    QelSSEMatrix() = default; // leaves the values undefined, as float4 does
    constexpr QelSSEMatrix(const float4 (&c)[4]) : columns{c[0], c[1], c[2], c[3]} {}
    inline QelSSEMatrix(const QelMatrix& m);
    inline operator QelMatrix() const;

    // Element 4c + r is column c, row r.
    float& operator[](int element) { return columns[element >> 2][element & 3]; }
    const float& operator[](int element) const { return columns[element >> 2][element & 3]; }

    float* Data() { return &columns[0].x; }
    const float* Data() const { return &columns[0].x; }

    static constexpr QelSSEMatrix Scaling(float x, float y, float z) {
        return {{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}}};
    }
    static constexpr QelSSEMatrix Translation(float x, float y, float z) {
        return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, y, z, 1}}};
    }
    static constexpr QelSSEMatrix Identity() { return Scaling(1, 1, 1); }
};

// The full product, without a division by w.
inline float4 operator*(const QelSSEMatrix& m, const float4& v) {
    return (m.columns[0] * v.x + m.columns[1] * v.y) + (m.columns[2] * v.z + m.columns[3] * v.w);
}

// The same with w taken as 1. Doesn't divide by w, which a projective matrix leaves in the result.
inline float4 TransformPoint(const QelSSEMatrix& m, const float4& p) {
    return (m.columns[0] * p.x + m.columns[1] * p.y) + (m.columns[2] * p.z + m.columns[3]);
}

// The same with w taken as 0.
inline float4 TransformDirection(const QelSSEMatrix& m, const float4& v) {
    return m.columns[0] * v.x + m.columns[1] * v.y + m.columns[2] * v.z;
}

inline QelSSEMatrix operator*(const QelSSEMatrix& a, const QelSSEMatrix& b) {
    return {{a * b.columns[0], a * b.columns[1], a * b.columns[2], a * b.columns[3]}};
}

// Each of the sixteen elements times s, the last one too.
inline QelSSEMatrix operator*(float s, const QelSSEMatrix& m) {
    return {{s * m.columns[0], s * m.columns[1], s * m.columns[2], s * m.columns[3]}};
}

inline QelSSEMatrix Transposed(const QelSSEMatrix& m) {
    __m128 c0 = m.columns[0], c1 = m.columns[1], c2 = m.columns[2], c3 = m.columns[3];
    _MM_TRANSPOSE4_PS(c0, c1, c2, c3);
    return {{c0, c1, c2, c3}};
}

inline bool IsFinite(const QelSSEMatrix& m) {
    // x * 0 is NaN only for infinity and NaN.
    const float4 zero(0.0f);
    const float4 sum =
        (m.columns[0] * zero + m.columns[1] * zero) + (m.columns[2] * zero + m.columns[3] * zero);
    return _mm_movemask_ps(_mm_cmpunord_ps(sum, sum)) == 0;
}

// Slower, for determinants beyond the range of single precision. None if the matrix is singular or
// the inverse doesn't fit into floats.
std::optional<QelSSEMatrix> InverseInDouble(const QelSSEMatrix& m);

// None if the matrix is singular or the inverse isn't finite.
//
// Cramer's rule on whole registers. The reciprocal of the determinant is the processor's estimate
// with one Newton step, which is faster than a division.
inline std::optional<QelSSEMatrix> Inverse(const QelSSEMatrix& m) {
    // Swaps the pairs of lanes, or the lanes inside each pair.
    const auto swapPairs = [](__m128 v) { return _mm_shuffle_ps(v, v, 0x4E); };
    const auto swapInPairs = [](__m128 v) { return _mm_shuffle_ps(v, v, 0xB1); };

    const __m128 c0 = m.columns[0], c1 = m.columns[1], c2 = m.columns[2], c3 = m.columns[3];

    // The rows of the matrix, the second and the fourth with their pairs swapped.
    const __m128 low01 = _mm_movelh_ps(c0, c1);
    const __m128 low23 = _mm_movelh_ps(c2, c3);
    const __m128 high01 = _mm_movehl_ps(c1, c0);
    const __m128 high23 = _mm_movehl_ps(c3, c2);
    const __m128 row0 = _mm_shuffle_ps(low01, low23, 0x88);
    const __m128 row1 = _mm_shuffle_ps(low23, low01, 0xDD);
    const __m128 row2 = _mm_shuffle_ps(high01, high23, 0x88);
    const __m128 row3 = _mm_shuffle_ps(high23, high01, 0xDD);

    __m128 product = swapInPairs(_mm_mul_ps(row2, row3));
    __m128 minor0 = _mm_mul_ps(row1, product);
    __m128 minor1 = _mm_mul_ps(row0, product);
    product = swapPairs(product);
    minor0 = _mm_sub_ps(_mm_mul_ps(row1, product), minor0);
    minor1 = swapPairs(_mm_sub_ps(_mm_mul_ps(row0, product), minor1));

    product = swapInPairs(_mm_mul_ps(row1, row2));
    minor0 = _mm_add_ps(_mm_mul_ps(row3, product), minor0);
    __m128 minor3 = _mm_mul_ps(row0, product);
    product = swapPairs(product);
    minor0 = _mm_sub_ps(minor0, _mm_mul_ps(row3, product));
    minor3 = swapPairs(_mm_sub_ps(_mm_mul_ps(row0, product), minor3));

    product = swapInPairs(_mm_mul_ps(swapPairs(row1), row3));
    const __m128 row2Swapped = swapPairs(row2);
    minor0 = _mm_add_ps(_mm_mul_ps(row2Swapped, product), minor0);
    __m128 minor2 = _mm_mul_ps(row0, product);
    product = swapPairs(product);
    minor0 = _mm_sub_ps(minor0, _mm_mul_ps(row2Swapped, product));
    minor2 = swapPairs(_mm_sub_ps(_mm_mul_ps(row0, product), minor2));

    product = swapInPairs(_mm_mul_ps(row0, row1));
    minor2 = _mm_add_ps(_mm_mul_ps(row3, product), minor2);
    minor3 = _mm_sub_ps(_mm_mul_ps(row2Swapped, product), minor3);
    product = swapPairs(product);
    minor2 = _mm_sub_ps(_mm_mul_ps(row3, product), minor2);
    minor3 = _mm_sub_ps(minor3, _mm_mul_ps(row2Swapped, product));

    product = swapInPairs(_mm_mul_ps(row0, row3));
    minor1 = _mm_sub_ps(minor1, _mm_mul_ps(row2Swapped, product));
    minor2 = _mm_add_ps(_mm_mul_ps(row1, product), minor2);
    product = swapPairs(product);
    minor1 = _mm_add_ps(_mm_mul_ps(row2Swapped, product), minor1);
    minor2 = _mm_sub_ps(minor2, _mm_mul_ps(row1, product));

    product = swapInPairs(_mm_mul_ps(row0, row2Swapped));
    minor1 = _mm_add_ps(_mm_mul_ps(row3, product), minor1);
    minor3 = _mm_sub_ps(minor3, _mm_mul_ps(row1, product));
    product = swapPairs(product);
    minor1 = _mm_sub_ps(minor1, _mm_mul_ps(row3, product));
    minor3 = _mm_add_ps(_mm_mul_ps(row1, product), minor3);

    __m128 determinant = _mm_mul_ps(row0, minor0);
    __m128 size = _mm_andnot_ps(_mm_set1_ps(-0.0f), determinant);
    determinant = _mm_add_ps(swapPairs(determinant), determinant);
    determinant = _mm_add_ss(swapInPairs(determinant), determinant);
    size = _mm_add_ps(swapPairs(size), size);
    size = _mm_add_ss(swapInPairs(size), size);
    const __m128 estimate = _mm_rcp_ss(determinant);
    const __m128 step = _mm_sub_ss(_mm_set_ss(2), _mm_mul_ss(determinant, estimate));
    __m128 reciprocal = _mm_mul_ss(estimate, step);
    reciprocal = _mm_shuffle_ps(reciprocal, reciprocal, 0x00);
    const QelSSEMatrix inverse = {{_mm_mul_ps(reciprocal, minor0), _mm_mul_ps(reciprocal, minor1),
                                   _mm_mul_ps(reciprocal, minor2), _mm_mul_ps(reciprocal, minor3)}};

    // At the limits of single precision the estimate is 0 or infinite, and the step isn't 1. Where
    // the products of the determinant cancel out, only rounding errors are left of it.
    constexpr float kRoundingErrors = 1e-6f;
    const bool isExact =
        std::fabs(_mm_cvtss_f32(step) - 1) < 0.01f &&
        std::fabs(_mm_cvtss_f32(determinant)) > kRoundingErrors * _mm_cvtss_f32(size);
    if (!isExact || !IsFinite(inverse)) [[unlikely]]
        return InverseInDouble(m);
    return inverse;
}
