#pragma once

#include <cstddef>

#include "records/QelTypes.h"

// An affine map of the plane. Column-major, as all matrices of the engine: m[6] and m[7] are the
// translation.
struct QelMatrix3x3 {
    float m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

    float& operator[](int element) { return m[element]; }
    const float& operator[](int element) const { return m[element]; }
};

inline void QelMatrix3x3Copy(const QelMatrix3x3& source, QelMatrix3x3* out) { *out = source; }
inline void QelMatrix3x3Copy(QelMatrix3x3* out, const QelMatrix3x3& source) { *out = source; }
inline void QelMatrix3x3Identity(QelMatrix3x3* out) { *out = {}; }
inline void QelMatrix3x3Scalar(QelMatrix3x3* out, float s) { *out = {{s, 0, 0, 0, s, 0, 0, 0, s}}; }
inline void QelMatrix3x3Fill(QelMatrix3x3* out, float s) { *out = {{s, s, s, s, s, s, s, s, s}}; }
inline void QelMatrix3x3SetColumn(QelMatrix3x3* m, int column, const QelVector3& v) {
    for (int row = 0; row < 3; ++row)
        (*m)[3 * column + row] = v[row];
}

constexpr float kQelMatrix3x3Threshold = 1e-6f;

float QelMatrix3x3Determinant(const QelMatrix3x3& m);

// False, and `out` unchanged, when the determinant's magnitude is below the threshold.
bool QelMatrix3x3Invert(const QelMatrix3x3& m, QelMatrix3x3* out,
                        float threshold = kQelMatrix3x3Threshold);
inline bool QelMatrix3x3Invert(QelMatrix3x3* out, const QelMatrix3x3& m,
                               float threshold = kQelMatrix3x3Threshold) {
    return QelMatrix3x3Invert(m, out, threshold);
}

QelVector3 operator*(const QelMatrix3x3& m, const QelVector3& v);

// The same for `count` vectors. `out` may be `vectors`.
void QelMatrix3x3TransformVectors(const QelMatrix3x3& m, const QelVector3* vectors, QelVector3* out,
                                  size_t count);
