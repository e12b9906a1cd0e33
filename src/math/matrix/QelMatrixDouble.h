// A 4x4 matrix in double precision, as OpenGL and other libraries hand it over. Its sixteen
// elements lie in the same order as the engine's.
#pragma once

#include <algorithm>

#include "math/QelVectorDouble.h"
#include "math/matrix/QelSSEMatrix.h"

struct QelMatrixDouble {
    double m[16];

    QelMatrixDouble() = default;
    QelMatrixDouble(const QelSSEMatrix& matrix) { std::copy_n(matrix.Data(), 16, m); }
    explicit operator QelSSEMatrix() const {
        QelSSEMatrix matrix;
        std::transform(m, m + 16, matrix.Data(), [](double e) { return static_cast<float>(e); });
        return matrix;
    }

    // Element 4c + r is column c, row r.
    double& operator[](int element) { return m[element]; }
    const double& operator[](int element) const { return m[element]; }
};

inline QelMatrixDouble operator/(QelMatrixDouble matrix, double s) {
    for (double& element : matrix.m)
        element /= s;
    return matrix;
}

// The determinant of what is left without that row and column. For clients.
inline double Minor(const QelMatrixDouble& matrix, int row, int column) {
    QelDouble3 rest[3];
    for (int c = 0; c < 3; ++c) {
        for (int r = 0; r < 3; ++r)
            rest[c][r] = matrix[4 * (c + (c >= column)) + r + (r >= row)];
    }
    return Determinant(rest[0], rest[1], rest[2]);
}
