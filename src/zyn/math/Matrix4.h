#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// A 4x4 matrix as four rows. A point is the row vector (x, y, z, 1) times the matrix, so the last
// row is the translation; as sixteen floats this is the order that OpenGL takes.
// An operation X that shall act before M is composed as X * M.
struct Matrix4 {
    float4 row[4];

    float4& operator[](int i) { return row[i]; }
    const float4& operator[](int i) const { return row[i]; }

    static Matrix4 identity() { return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}; }

    // The rows one after another; the array needs no alignment.
    static Matrix4 fromArray(const float values[16]) {
        return {{_mm_loadu_ps(values), _mm_loadu_ps(values + 4), _mm_loadu_ps(values + 8),
                 _mm_loadu_ps(values + 12)}};
    }
    void toArray(float out[16]) const {
        for (int i = 0; i < 4; ++i)
            _mm_storeu_ps(out + 4 * i, row[i]);
    }
};

// v.x * row0 + v.y * row1 + v.z * row2 + v.w * row3
inline float4 transform(const float4& v, const Matrix4& m) {
    return (m[0] * v.x + m[1] * v.y) + (m[2] * v.z + m[3] * v.w);
}

// The same with w taken as 1. Nothing divides by w: a projective matrix leaves it in the result.
inline float4 transformPoint(const float4& p, const Matrix4& m) {
    return (m[0] * p.x + m[1] * p.y) + (m[2] * p.z + m[3]);
}

// The same with w taken as 0.
inline float4 transformDirection(const float4& d, const Matrix4& m) {
    return m[0] * d.x + m[1] * d.y + m[2] * d.z;
}

inline Matrix4 operator*(const Matrix4& first, const Matrix4& second) {
    return {{transform(first[0], second), transform(first[1], second), transform(first[2], second),
             transform(first[3], second)}};
}

inline Matrix4 transpose(const Matrix4& m) {
    __m128 r0 = m[0], r1 = m[1], r2 = m[2], r3 = m[3];
    _MM_TRANSPOSE4_PS(r0, r1, r2, r3);
    return {{r0, r1, r2, r3}};
}

inline bool isFinite(const Matrix4& m) {
    return isFinite4(m[0]) && isFinite4(m[1]) && isFinite4(m[2]) && isFinite4(m[3]);
}

// The inverse goes to *out, which may be m itself. False when there is none: *out is then
// unchanged.
bool invert(const Matrix4& m, Matrix4* out);

// The matrix that carries normals where m carries points: the transposed inverse, with w = 0 kept
// at 0. A matrix that flattens space has no inverse; its cofactors still turn the normals right,
// and only their length is lost.
Matrix4 normalMatrix(const Matrix4& m);

} // namespace ZYN
