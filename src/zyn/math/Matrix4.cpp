#include "zyn/math/Matrix4.h"

namespace ZYN {
namespace {

struct Cofactors {
    double c[4][4];
    double determinant;
};

// The cofactors come from the twelve 2x2 determinants of the upper and the lower two rows. Doubles
// keep small objects in large scenes exact.
Cofactors computeCofactors(const Matrix4& m) {
    double a[4][4];
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            a[i][j] = m[i][j];

    const auto minor2 = [&a](int row, int i, int j) {
        return a[row][i] * a[row + 1][j] - a[row + 1][i] * a[row][j];
    };
    const double s01 = minor2(0, 0, 1), s02 = minor2(0, 0, 2), s03 = minor2(0, 0, 3);
    const double s12 = minor2(0, 1, 2), s13 = minor2(0, 1, 3), s23 = minor2(0, 2, 3);
    const double t01 = minor2(2, 0, 1), t02 = minor2(2, 0, 2), t03 = minor2(2, 0, 3);
    const double t12 = minor2(2, 1, 2), t13 = minor2(2, 1, 3), t23 = minor2(2, 2, 3);

    return {{{a[1][1] * t23 - a[1][2] * t13 + a[1][3] * t12,
              -a[1][0] * t23 + a[1][2] * t03 - a[1][3] * t02,
              a[1][0] * t13 - a[1][1] * t03 + a[1][3] * t01,
              -a[1][0] * t12 + a[1][1] * t02 - a[1][2] * t01},
             {-a[0][1] * t23 + a[0][2] * t13 - a[0][3] * t12,
              a[0][0] * t23 - a[0][2] * t03 + a[0][3] * t02,
              -a[0][0] * t13 + a[0][1] * t03 - a[0][3] * t01,
              a[0][0] * t12 - a[0][1] * t02 + a[0][2] * t01},
             {a[3][1] * s23 - a[3][2] * s13 + a[3][3] * s12,
              -a[3][0] * s23 + a[3][2] * s03 - a[3][3] * s02,
              a[3][0] * s13 - a[3][1] * s03 + a[3][3] * s01,
              -a[3][0] * s12 + a[3][1] * s02 - a[3][2] * s01},
             {-a[2][1] * s23 + a[2][2] * s13 - a[2][3] * s12,
              a[2][0] * s23 - a[2][2] * s03 + a[2][3] * s02,
              -a[2][0] * s13 + a[2][1] * s03 - a[2][3] * s01,
              a[2][0] * s12 - a[2][1] * s02 + a[2][2] * s01}},
            s01 * t23 - s02 * t13 + s03 * t12 + s12 * t03 - s13 * t02 + s23 * t01};
}

// The cofactors times a factor, each row of the matrix in a row.
Matrix4 scaled(const Cofactors& cofactors, double factor) {
    Matrix4 out;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            out[i][j] = static_cast<float>(cofactors.c[i][j] * factor);
    return out;
}

} // namespace

bool invert(const Matrix4& m, Matrix4* out) {
    const Cofactors cofactors = computeCofactors(m);
    const Matrix4 inverse = transpose(scaled(cofactors, 1 / cofactors.determinant));
    if (!isFinite(inverse)) return false;
    *out = inverse;
    return true;
}

Matrix4 normalMatrix(const Matrix4& m) {
    const Cofactors cofactors = computeCofactors(m);
    Matrix4 normals = scaled(cofactors, 1 / cofactors.determinant);
    if (!isFinite(normals)) normals = scaled(cofactors, 1);
    for (int i = 0; i < 3; ++i)
        normals[i].w = 0;
    return normals;
}

} // namespace ZYN
