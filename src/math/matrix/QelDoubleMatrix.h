// Column-major 4x4 matrices in double precision, for inverses that single precision can't hold.
#pragma once

#include "math/float4.h"
#include "records/QelTypes.h"

inline void QelFloat4ToDoubles(const float4& values, double out[4]) {
    for (int lane = 0; lane < 4; ++lane)
        out[lane] = values[lane];
}
inline float4 QelDoublesToFloat4(const double values[4]) {
    return float4(static_cast<float>(values[0]), static_cast<float>(values[1]),
                  static_cast<float>(values[2]), static_cast<float>(values[3]));
}
// Works in place as well.
inline void QelScaleDouble4(const double values[4], double s, double out[4]) {
    for (int lane = 0; lane < 4; ++lane)
        out[lane] = values[lane] * s;
}
inline void QelCopyDouble4(const double values[4], double out[4]) {
    QelScaleDouble4(values, 1, out);
}
inline void QelDivideDouble4(const double values[4], double s, double out[4]) {
    for (int lane = 0; lane < 4; ++lane)
        out[lane] = values[lane] / s;
}
inline void QelMatrixDoubleDivide(const double m[16], double s, double out[16]) {
    for (int column = 0; column < 16; column += 4)
        QelDivideDouble4(m + column, s, out + column);
}

// Element (row, column) of a column-major matrix.
inline float& QelMatrixElement(QelMatrix& m, int row, int column) { return m[row + 4 * column]; }
inline double& QelMatrixElement(double m[16], int row, int column) { return m[row + 4 * column]; }

// False, with the output untouched, when the determinant's magnitude is below epsilon, zero or not
// a number.
bool QelMatrixDoubleInvert(const double m[16], double out[16], double epsilon);

double QelDeterminant3x3(const double rows[9]);

// The determinant of what is left without one row and one column.
double QelMatrixDoubleMinor(const double m[16], int row, int column);
