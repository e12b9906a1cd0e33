// Functions on three-float vectors and planes. Outputs may be inputs.
#pragma once

#include <cmath>
#include <optional>
#include <utility>

#include "math/float4.h"
#include "records/QelTypes.h"

// ---- Arithmetic, component by component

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

// The unit vector; `ifZero` for a vector without length.
inline QelVector3 Normalized(const QelVector3& v, const QelVector3& ifZero = {0, 0, 0}) {
    const float length = Length(v);
    return length > 0 ? v / length : ifZero;
}

// The same with QelFastInverseSqrt, which is up to 0.18 percent off. The normals and frames of the
// interactive views are made with it. A zero vector stays.
QelVector3 FastNormalized(const QelVector3& v);

// Two unit vectors that are perpendicular to the direction and to each other: second = first x
// direction. A zero vector gives the x and the y axis.
std::pair<QelVector3, QelVector3> PerpendicularBasis(const QelVector3& direction);

// ---- Conversions

inline float4 ToPoint(const QelVector3& v) { return float4(v.x, v.y, v.z, 1); }
inline float4 ToDirection(const QelVector3& v) { return float4(v.x, v.y, v.z, 0); }
inline QelVector3 ToVector3(const float4& v) { return {v.x, v.y, v.z}; }

// ---- Triangles

struct QelTangents {
    QelVector3 tangent, bitangent; // where u and v grow; not normalised
};
// `uv` holds the texture coordinates of the corners. A triangle on which u (or v) doesn't grow gets
// the x (or the y) axis.
QelTangents TriangleTangents(const QelVector3 corners[3], const QelVector2 uv[3]);

// ---- The old functions

inline void QelVectorSet(QelVector3* v, float x, float y, float z) { *v = {x, y, z}; }
inline int QelVectorZero(QelVector3* v) { // always 0
    *v = {0, 0, 0};
    return 0;
}
inline void QelVectorCopy(QelVector3* out, const QelVector3& v) { *out = v; }
inline void QelVector2Copy(QelVector2* out, const QelVector2& v) { *out = v; }
inline QelVector3* QelVectorAssign(QelVector3* out, const QelVector3& v) {
    *out = v;
    return out;
}
inline void QelVectorToFloat4(float4* out, const QelVector3& v) { *out = float4(v.x, v.y, v.z, 0); }
inline void QelVectorToDouble(double out[3], const QelVector3& v) {
    for (int axis = 0; axis < 3; ++axis)
        out[axis] = v[axis];
}

inline void QelVectorNegate(QelVector3* v) { *v = {-v->x, -v->y, -v->z}; }
// out = a - b
inline void QelVectorSubtract(const QelVector3& a, const QelVector3& b, QelVector3* out) {
    *out = {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline void QelVectorScale(QelVector3* out, float s, const QelVector3& v) {
    *out = {s * v.x, s * v.y, s * v.z};
}
// out = s a + t b
inline void QelVectorWeightedSum(const QelVector3& a, const QelVector3& b, QelVector3* out, float s,
                                 float t) {
    *out = {s * a.x + t * b.x, s * a.y + t * b.y, s * a.z + t * b.z};
}
// out = (1 - t) a + t b
void QelVectorLerp(float t, const QelVector3& a, const QelVector3& b, QelVector3* out);

inline float QelVectorDotProduct(const QelVector3& a, const QelVector3& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline float QelVectorDot(const QelVector3& a, const QelVector3& b) {
    return QelVectorDotProduct(a, b);
}

// out = a x b
inline void QelVectorCrossProduct(const QelVector3& a, const QelVector3& b, QelVector3* out) {
    *out = {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline void QelVectorCross(const QelVector3& a, const QelVector3& b, QelVector3* out) {
    QelVectorCrossProduct(a, b, out);
}

inline float QelVectorLength(const QelVector3& v) { return std::sqrt(QelVectorDotProduct(v, v)); }
inline float QelVectorMagnitude(const QelVector3& v) { return QelVectorLength(v); }
inline float QelVectorNorm(const QelVector3& v) { return QelVectorLength(v); }

inline bool QelVectorEqual(const QelVector3& a, const QelVector3& b) {
    return a.x == b.x && a.y == b.y && a.z == b.z;
}
bool QelVector3NearlyEqual(const QelVector3& a, const QelVector3& b);      // within 0.0001
bool QelVector3NearlyEqualTight(const QelVector3& a, const QelVector3& b); // within 1e-8
bool QelFloat6NearlyEqual(const float a[6], const float b[6]);             // within 1e-12
// Compares the last three values of `a` with `b`, within 0.0001.
bool QelNearlyEqualShifted3(const float a[6], const float b[3]);

// The factor that brings v to `length`, once for each axis. Leaves the output for a zero vector.
void QelVectorLengthRatio3(const QelVector3& v, float length, QelVector3* out);

// 1 / sqrt(q) with one Newton step, up to 0.18 percent off. Normals throughout the engine have
// this error, so a better start value would show in every picture.
float QelFastInverseSqrt(float q);

// Three normalisations in place that differ for zero vectors and in precision:
void QelVectorNormalize(QelVector3* v);      // fast, most of the engine; leaves a zero vector
void QelVectorNormalizeSafe(QelVector3* v);  // exact; a zero vector becomes (0, 0, 1)
void QelVectorNormalizeExact(QelVector3* v); // exact; leaves a zero vector

// Two unit vectors perpendicular to the direction and to each other.
void QelVectorPerpendicularBasis(const QelVector3& direction, QelVector3* b1, QelVector3* b2);

// The directions in which u and v grow on a triangle, not normalised. x, y, z, u and v hold one
// value for each corner. Always true: a triangle without a direction gets the x or the y axis.
bool QelComputeTriangleTangents(const float x[3], const float y[3], const float z[3],
                                const float u[3], const float v[3], QelVector3* tangent,
                                QelVector3* bitangent);

// Planes are (a, b, c, d) with a x + b y + c z + d = 0 and a unit normal (a, b, c), which points to
// where the corners run counter-clockwise. False when the points lie on one line.
bool QelPlaneFromThreePoints(const QelVector3& p0, const QelVector3& p1, const QelVector3& p2,
                             float4* plane); // left alone on failure
bool QelPlaneFromThreePointsToDouble(const QelVector3& p0, const QelVector3& p1,
                                     const QelVector3& p2, double plane[4]); // likewise
bool QelPlaneFromThreePointsDouble(const double points[9], double plane[4]); // zero on failure
