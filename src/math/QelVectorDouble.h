// Vectors of three and four components in double precision, for small differences.
#pragma once

#include <cmath>

struct QelDouble3 {
    double x, y, z;

    QelDouble3() = default;
    constexpr QelDouble3(double x, double y, double z) : x(x), y(y), z(z) {}
    // From QelVector3 implicitly. A float4 loses its w, so it has to say so.
    template <class Vector>
    requires requires(const Vector& v) { v.x + v.y + v.z; }
    explicit(sizeof(Vector) > 3 * sizeof(float)) constexpr QelDouble3(const Vector& v)
        : x(v.x), y(v.y), z(v.z) {}
    template <class Vector>
    explicit operator Vector() const {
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

// The triple product: the volume of the box between the three edges.
inline double Determinant(const QelDouble3& a, const QelDouble3& b, const QelDouble3& c) {
    return Dot(a, Cross(b, c));
}

struct QelDouble4 {
    double x, y, z, w;

    QelDouble4() = default;
    constexpr QelDouble4(double x, double y, double z, double w) : x(x), y(y), z(z), w(w) {}
    template <class Vector>
    requires requires(const Vector& v) { v.x + v.y + v.z + v.w; }
    explicit constexpr QelDouble4(const Vector& v) : x(v.x), y(v.y), z(v.z), w(v.w) {}
    template <class Vector>
    explicit operator Vector() const {
        return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z),
                static_cast<float>(w)};
    }
};

inline QelDouble4 operator*(double s, const QelDouble4& v) {
    return {s * v.x, s * v.y, s * v.z, s * v.w};
}
inline QelDouble4 operator*(const QelDouble4& v, double s) { return s * v; }
inline QelDouble4 operator/(const QelDouble4& v, double s) {
    return {v.x / s, v.y / s, v.z / s, v.w / s};
}
