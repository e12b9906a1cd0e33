#pragma once

#include <optional>

#include "records/QelTypes.h"

// An affine map of the plane, column-major like all matrices of the engine: m[6] and m[7] are the
// translation.
struct QelMatrix3x3 {
    float m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

    float& operator[](int element) { return m[element]; }
    const float& operator[](int element) const { return m[element]; }
};

QelVector3 operator*(const QelMatrix3x3& m, const QelVector3& v);

float Determinant(const QelMatrix3x3& m);

// None if the determinant's magnitude is below the threshold.
std::optional<QelMatrix3x3> Inverse(const QelMatrix3x3& m, float threshold = 1e-6f);
