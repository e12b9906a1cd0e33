#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "zyn/math/Vector.h"

namespace ZYN {

// The engine's matrix, read by columns: m[0] to m[2] are the images of the axes, m[3] is the
// translation. In `a * b`, b acts first.
struct Matrix4 : QelSSEMatrix {
    Matrix4() = default;
    constexpr Matrix4(const QelSSEMatrix& m) : QelSSEMatrix(m) {}
    constexpr Matrix4(const float4 (&c)[4]) : QelSSEMatrix(c) {}

    float4& operator[](int column) { return columns[column]; }
    const float4& operator[](int column) const { return columns[column]; }

    static constexpr Matrix4 identity() { return Identity(); }

    // The columns one after another, as in OpenGL. The array needs no alignment.
    static Matrix4 fromArray(const float values[16]) {
        return {{_mm_loadu_ps(values), _mm_loadu_ps(values + 4), _mm_loadu_ps(values + 8),
                 _mm_loadu_ps(values + 12)}};
    }
    void toArray(float out[16]) const {
        for (int i = 0; i < 4; ++i)
            _mm_storeu_ps(out + 4 * i, columns[i]);
    }
};

inline float4 transform(const float4& v, const Matrix4& m) { return m * v; }

// The same with w = 1. Doesn't divide by w, which a projective matrix leaves in the result.
inline float4 transformPoint(const float4& p, const Matrix4& m) {
    return (m[0] * p.x + m[1] * p.y) + (m[2] * p.z + m[3]);
}

// The same with w taken as 0.
inline float4 transformDirection(const float4& d, const Matrix4& m) {
    return m[0] * d.x + m[1] * d.y + m[2] * d.z;
}

inline Matrix4 transpose(const Matrix4& m) { return Transposed(m); }

// Writes the inverse to *out, which may be m itself. False, with *out unchanged, if there is none.
bool invert(const Matrix4& m, Matrix4* out);

// The matrix for normals if m transforms points: the transposed inverse, which keeps w = 0. A
// singular matrix has no inverse, but its cofactors still rotate the normals correctly; only their
// length is lost.
Matrix4 normalMatrix(const Matrix4& m);

} // namespace ZYN
