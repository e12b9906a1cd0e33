#include "math/matrix/QelDoubleMatrix.h"

#include <cmath>

double QelDeterminant3x3(const double rows[9]) {
    const double* a = rows;
    return a[0] * a[4] * a[8] + a[3] * a[7] * a[2] + a[1] * a[6] * a[5] - a[0] * a[7] * a[5] -
           a[1] * a[3] * a[8] - a[6] * a[4] * a[2];
}

double QelMatrixDoubleMinor(const double m[16], int row, int column) {
    double rest[9];
    int count = 0;
    for (int r = 0; r < 4; ++r) {
        for (int c = 0; c < 4; ++c) {
            if (r != row && c != column) rest[count++] = m[r + 4 * c];
        }
    }
    return QelDeterminant3x3(rest);
}

bool QelMatrixDoubleInvert(const double m[16], double out[16], double epsilon) {
    // The adjugate: cofactors with rows and columns exchanged.
    double adjugate[16];
    for (int r = 0; r < 4; ++r) {
        for (int c = 0; c < 4; ++c) {
            const double minor = QelMatrixDoubleMinor(m, r, c);
            adjugate[c + 4 * r] = (r + c) % 2 ? -minor : minor;
        }
    }
    double determinant = 0;
    for (int c = 0; c < 4; ++c)
        determinant += m[4 * c] * adjugate[c];
    if (determinant == 0 || !(std::fabs(determinant) >= epsilon)) return false;
    QelMatrixDoubleDivide(adjugate, determinant, out);
    return true;
}
