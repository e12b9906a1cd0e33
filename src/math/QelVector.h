// Arithmetic on the vectors of the host's records, and conversions to and from float4.
#pragma once

#include <cmath>
#include <optional>
#include <span>
#include <utility>

#include "math/float4.h"
#include "records/QelTypes.h"

// ---- Component by component

inline QelVector2 operator+(const QelVector2& a, const QelVector2& b) {
    return {a.x + b.x, a.y + b.y};
}
inline QelVector2 operator-(const QelVector2& a, const QelVector2& b) {
    return {a.x - b.x, a.y - b.y};
}
inline QelVector2 operator*(float s, const QelVector2& v) { return {s * v.x, s * v.y}; }
inline QelVector2 operator*(const QelVector2& v, float s) { return s * v; }
inline bool operator==(const QelVector2& a, const QelVector2& b) {
    return a.x == b.x && a.y == b.y;
}

inline QelVector3 operator+(const QelVector3& a, const QelVector3& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline QelVector3 operator-(const QelVector3& a, const QelVector3& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline QelVector3 operator-(const QelVector3& v) { return {-v.x, -v.y, -v.z}; }
inline QelVector3 operator*(float s, const QelVector3& v) { return {s * v.x, s * v.y, s * v.z}; }
inline QelVector3 operator*(const QelVector3& v, float s) { return s * v; }
inline QelVector3 operator*(const QelVector3& a, const QelVector3& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}
inline QelVector3 operator/(const QelVector3& v, float s) { return {v.x / s, v.y / s, v.z / s}; }
inline QelVector3& operator+=(QelVector3& a, const QelVector3& b) { return a = a + b; }
inline QelVector3& operator-=(QelVector3& a, const QelVector3& b) { return a = a - b; }
inline QelVector3& operator*=(QelVector3& v, float s) { return v = s * v; }
inline bool operator==(const QelVector3& a, const QelVector3& b) {
    return a.x == b.x && a.y == b.y && a.z == b.z;
}

inline bool IsFinite(const QelVector2& v) { return std::isfinite(v.x) && std::isfinite(v.y); }
inline bool IsFinite(const QelVector3& v) {
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

// True if both have the same length and no value differs by more than the tolerance. NaN differs
// from everything.
bool NearlyEqual(std::span<const float> a, std::span<const float> b, double tolerance);
inline bool NearlyEqual(const QelVector3& a, const QelVector3& b, double tolerance = 0.0001) {
    return NearlyEqual(std::span(&a.x, 3), std::span(&b.x, 3), tolerance);
}

// (1 - t) a + t b
QelVector3 Lerp(const QelVector3& a, const QelVector3& b, float t);

// ---- Products and lengths

inline float Dot(const QelVector3& a, const QelVector3& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline QelVector3 Cross(const QelVector3& a, const QelVector3& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float Length(const QelVector3& v) { return std::sqrt(Dot(v, v)); }

// The unit vector, or `ifZero` for a zero vector.
inline QelVector3 Normalized(const QelVector3& v, const QelVector3& ifZero = {0, 0, 0}) {
    const float length = Length(v);
    return length == 0 ? ifZero : v / length;
}

// The same with QelFastInverseSqrt. A zero vector stays zero.
QelVector3 FastNormalized(const QelVector3& v);

// The factor that gives v that length. None for a zero vector. For clients.
inline std::optional<float> LengthRatio(const QelVector3& v, float length) {
    const float own = Length(v);
    if (own == 0) return std::nullopt;
    return length / own;
}

// 1 / sqrt(q) with one Newton step, up to 0.18 percent off. All normals of the engine have this
// error, so a better start value would change every picture.
float QelFastInverseSqrt(float q);

// Two unit vectors perpendicular to the direction and to each other: second = first x direction. A
// zero vector gives the x and y axes. As precise as FastNormalized.
std::pair<QelVector3, QelVector3> PerpendicularBasis(const QelVector3& direction);

// ---- Points carry w = 1, directions w = 0.

inline float4 ToPoint(const QelVector3& v) { return float4(v.x, v.y, v.z, 1); }
inline float4 ToDirection(const QelVector3& v) { return float4(v.x, v.y, v.z, 0); }
inline QelVector3 ToVector3(const float4& v) { return {v.x, v.y, v.z}; }

// ---- Triangles

struct QelTangents {
    QelVector3 tangent, bitangent; // where u and v grow; not normalised
};
// `uv` are the texture coordinates of the corners. If u (or v) is constant, its tangent is the x
// (or y) axis.
QelTangents TriangleTangents(const QelVector3 corners[3], const QelVector2 uv[3]);
