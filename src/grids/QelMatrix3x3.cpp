/*
 * Implements the products, determinant and inverse of 3x3 matrices stored by columns, so that
 * element (row, column) is m[3 * column + row]. Inverse() relies on Determinant() to turn down
 * matrices that are too close to singular.
 */
#include "grids/QelMatrix3x3.h"

#include <algorithm>
#include <cmath>

void QelMatrix3x3::SetColumn(int column, const QelVector3& v) {
    // Reads x, y and z as three consecutive floats; column 2 goes to m[6] to m[8].
    std::copy_n(&v.x, 3, m + 3 * column);
}

float Determinant(const QelMatrix3x3& m) {
    return m[0] * m[4] * m[8] + m[3] * m[7] * m[2] + m[1] * m[6] * m[5] - m[0] * m[7] * m[5] -
           m[1] * m[3] * m[8] - m[6] * m[4] * m[2];
}

std::optional<QelMatrix3x3> Inverse(const QelMatrix3x3& m, float threshold) {
    const float determinant = Determinant(m);
    // Written as a negation so that a NaN determinant is turned down too.
    if (!(std::fabs(determinant) >= threshold)) return std::nullopt;
    // The transposed cofactors, again by columns; dividing them by the determinant gives the
    // inverse.
    QelMatrix3x3 inverse = {
        {m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
         m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
         m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7], m[0] * m[4] - m[1] * m[3]}};
    for (float& element : inverse.m)
        element /= determinant;
    return inverse;
}

QelVector3 operator*(const QelMatrix3x3& m, const QelVector3& v) {
    return {m[0] * v.x + m[3] * v.y + m[6] * v.z, m[1] * v.x + m[4] * v.y + m[7] * v.z,
            m[2] * v.x + m[5] * v.y + m[8] * v.z};
}

void Transform(const QelMatrix3x3& m, std::span<const QelVector3> vectors,
               std::span<QelVector3> results) {
    // Each product is complete before it is stored, which is what lets the results overwrite the
    // vectors.
    std::transform(vectors.begin(), vectors.end(), results.begin(),
                   [&m](const QelVector3& v) { return m * v; });
}
