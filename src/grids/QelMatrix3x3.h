#pragma once

#include <optional>
#include <span>

#include "records/QelTypes.h"

// An affine map of the plane, column-major like all matrices of the engine: m[6] and m[7] are the
// translation.
struct QelMatrix3x3 {
    float m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

    float& operator[](int element) { return m[element]; }
    const float& operator[](int element) const { return m[element]; }

    static constexpr QelMatrix3x3 Filled(float s) { return {{s, s, s, s, s, s, s, s, s}}; }
    static constexpr QelMatrix3x3 Scaling(float s) { return {{s, 0, 0, 0, s, 0, 0, 0, s}}; }
    void SetColumn(int column, const QelVector3& v);
};

QelVector3 operator*(const QelMatrix3x3& m, const QelVector3& v);
// Many vectors at once. `results` is as long as `vectors`, and may be the same memory.
void Transform(const QelMatrix3x3& m, std::span<const QelVector3> vectors,
               std::span<QelVector3> results);

float Determinant(const QelMatrix3x3& m);

// None if the determinant's magnitude is below the threshold.
std::optional<QelMatrix3x3> Inverse(const QelMatrix3x3& m, float threshold = 1e-6f);
