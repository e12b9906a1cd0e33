// Three-component vectors in double precision, where single precision would lose small differences.
#pragma once

#include "records/QelTypes.h"

// out = a x b; returns out, which may be an input.
inline double* QelVectorCrossProductD(const double a[3], double out[3], const double b[3]) {
    const double x = a[1] * b[2] - a[2] * b[1], y = a[2] * b[0] - a[0] * b[2];
    out[2] = a[0] * b[1] - a[1] * b[0];
    out[0] = x;
    out[1] = y;
    return out;
}

inline void QelVectorDivideD(const double v[3], double s, double out[3]) {
    for (int axis = 0; axis < 3; ++axis)
        out[axis] = v[axis] / s;
}
inline void QelVectorDivideInPlaceD(double v[3], double s) { QelVectorDivideD(v, s, v); }

inline void QelVectorSetD(double v[3], double x, double y, double z) {
    v[0] = x, v[1] = y, v[2] = z;
}

inline double QelVectorLengthSquaredD(const double v[3]) {
    return v[0] * v[0] + v[1] * v[1] + v[2] * v[2];
}
