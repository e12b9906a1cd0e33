#pragma once

#include "records/QelTypes.h"

// An affine map of the plane. Column-major, as all matrices of the engine: m[6] and m[7] are the
// translation.
struct QelMatrix3x3 {
    float m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

    float& operator[](int element) { return m[element]; }
    const float& operator[](int element) const { return m[element]; }
};

constexpr float kQelMatrix3x3Threshold = 1e-6f;

float QelMatrix3x3Determinant(const QelMatrix3x3& m);

// False, and `out` unchanged, when the determinant's magnitude is below the threshold.
bool QelMatrix3x3Invert(const QelMatrix3x3& m, QelMatrix3x3* out,
                        float threshold = kQelMatrix3x3Threshold);

QelVector3 operator*(const QelMatrix3x3& m, const QelVector3& v);
