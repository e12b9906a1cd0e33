// Three-component vectors in double precision, where single precision would lose small differences.
#pragma once

#include <cmath>

#include "records/QelTypes.h"

struct QelDouble3 {
    double x, y, z;

    QelDouble3() = default;
    constexpr QelDouble3(double x, double y, double z) : x(x), y(y), z(z) {}
    constexpr QelDouble3(const QelVector3& v) : x(v.x), y(v.y), z(v.z) {}
    explicit operator QelVector3() const {
        return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)};
    }

    double& operator[](int axis) { return (&x)[axis]; }
    const double& operator[](int axis) const { return (&x)[axis]; }
};

inline QelDouble3 operator+(const QelDouble3& a, const QelDouble3& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline QelDouble3 operator-(const QelDouble3& a, const QelDouble3& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline QelDouble3 operator*(double s, const QelDouble3& v) { return {s * v.x, s * v.y, s * v.z}; }
inline QelDouble3 operator*(const QelDouble3& v, double s) { return s * v; }
inline QelDouble3 operator/(const QelDouble3& v, double s) { return {v.x / s, v.y / s, v.z / s}; }
inline QelDouble3& operator+=(QelDouble3& a, const QelDouble3& b) { return a = a + b; }

inline double Dot(const QelDouble3& a, const QelDouble3& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline QelDouble3 Cross(const QelDouble3& a, const QelDouble3& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double Length(const QelDouble3& v) { return std::sqrt(Dot(v, v)); }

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
