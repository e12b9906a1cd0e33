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

// The matrix for normals if m transforms points: the transposed inverse, which keeps w = 0. A
// singular matrix has no inverse, but its cofactors still rotate the normals correctly; only their
// length is lost.
Matrix4 normalMatrix(const Matrix4& m);

} // namespace ZYN
