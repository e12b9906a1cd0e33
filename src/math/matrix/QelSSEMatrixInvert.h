// The 16-byte aligned twin of QelMatrix: the same 16 floats, held as four columns. Points are
// column vectors, and A * B means that B acts first.
#pragma once

#include <cmath>
#include <optional>

#include "math/float4.h"

struct QelMatrix;

struct QelSSEMatrix {
    float4 columns[4]; // the images of the three axes, and the translation

    QelSSEMatrix() = default; // leaves the values undefined, as float4 does
    constexpr QelSSEMatrix(const float4 (&c)[4]) : columns{c[0], c[1], c[2], c[3]} {}

    // The host's records hold their matrices as QelMatrix. Both mean the same and convert freely
    // (QelMatrix.h), so every operation is written once, for this type.
    QelSSEMatrix(const QelMatrix& m);
    operator QelMatrix() const;

    float& operator[](int element) { return columns[element >> 2][element & 3]; }
    const float& operator[](int element) const { return columns[element >> 2][element & 3]; }

    // The 16 values in OpenGL's order.
    float* Data() { return reinterpret_cast<float*>(columns); }
    const float* Data() const { return reinterpret_cast<const float*>(columns); }

    static constexpr QelSSEMatrix Scaling(float x, float y, float z) {
        return {{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}}};
    }
    static constexpr QelSSEMatrix Identity() { return Scaling(1, 1, 1); }
    static constexpr QelSSEMatrix Translation(float x, float y, float z) {
        return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, y, z, 1}}};
    }
};

inline float4 operator*(const QelSSEMatrix& m, const float4& v) {
    const __m128 lanes = v;
    const __m128 xy =
        _mm_add_ps(_mm_mul_ps(m.columns[0], _mm_shuffle_ps(lanes, lanes, _MM_SHUFFLE(0, 0, 0, 0))),
                   _mm_mul_ps(m.columns[1], _mm_shuffle_ps(lanes, lanes, _MM_SHUFFLE(1, 1, 1, 1))));
    const __m128 zw =
        _mm_add_ps(_mm_mul_ps(m.columns[2], _mm_shuffle_ps(lanes, lanes, _MM_SHUFFLE(2, 2, 2, 2))),
                   _mm_mul_ps(m.columns[3], _mm_shuffle_ps(lanes, lanes, _MM_SHUFFLE(3, 3, 3, 3))));
    return _mm_add_ps(xy, zw);
}

inline QelSSEMatrix operator*(const QelSSEMatrix& a, const QelSSEMatrix& b) {
    return {{a * b.columns[0], a * b.columns[1], a * b.columns[2], a * b.columns[3]}};
}

// Writes the inverse of the 16 values at `src` (any alignment; it may be `dst` itself). `dst` is
// written in every case. False when the reciprocal of the determinant isn't above `epsilon`: for a
// singular matrix, whose inverse isn't finite, but also for a determinant beyond 1 / epsilon, whose
// inverse is right.
//
// Cramer's rule on whole registers. The reciprocal comes from the processor's estimate and a Newton
// step, not from a division: for a zero determinant that gives NaN, which no epsilon lets pass.
inline bool QelSSEMatrixInvert(const float* src, QelSSEMatrix* dst, float epsilon) {
    // Swaps the pairs of lanes, or the lanes inside each pair.
    const auto swapPairs = [](__m128 v) { return _mm_shuffle_ps(v, v, 0x4E); };
    const auto swapInPairs = [](__m128 v) { return _mm_shuffle_ps(v, v, 0xB1); };

    const __m128 c0 = _mm_loadu_ps(src);
    const __m128 c1 = _mm_loadu_ps(src + 4);
    const __m128 c2 = _mm_loadu_ps(src + 8);
    const __m128 c3 = _mm_loadu_ps(src + 12);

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
    determinant = _mm_add_ps(swapPairs(determinant), determinant);
    determinant = _mm_add_ss(swapInPairs(determinant), determinant);
    const __m128 estimate = _mm_rcp_ss(determinant);
    __m128 reciprocal = _mm_sub_ss(_mm_add_ss(estimate, estimate),
                                   _mm_mul_ss(determinant, _mm_mul_ss(estimate, estimate)));
    reciprocal = _mm_shuffle_ps(reciprocal, reciprocal, 0x00);

    dst->columns[0] = _mm_mul_ps(reciprocal, minor0);
    dst->columns[1] = _mm_mul_ps(reciprocal, minor1);
    dst->columns[2] = _mm_mul_ps(reciprocal, minor2);
    dst->columns[3] = _mm_mul_ps(reciprocal, minor3);
    return std::fabs(_mm_cvtss_f32(reciprocal)) > epsilon;
}

inline bool QelSSEMatrixInvert(const QelSSEMatrix& src, QelSSEMatrix* dst, float epsilon) {
    return QelSSEMatrixInvert(src.Data(), dst, epsilon);
}

// None when the matrix has no inverse, or none that single precision can hold.
inline std::optional<QelSSEMatrix> Inverse(const QelSSEMatrix& m) {
    std::optional<QelSSEMatrix> inverse(std::in_place);
    if (!QelSSEMatrixInvert(m.Data(), &*inverse, 0)) inverse.reset();
    return inverse;
}
