// Rotations as quaternions. The conversions from and to matrices are in QelMatrix.h.
#pragma once

#include "records/QelTypes.h"

// ---- The new names. Angles are radians.

inline float Dot(const QelQuat& a, const QelQuat& b) {
    return a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z;
}
inline QelQuat operator+(const QelQuat& a, const QelQuat& b) {
    return {a.w + b.w, a.x + b.x, a.y + b.y, a.z + b.z};
}
inline QelQuat operator*(float s, const QelQuat& q) { return {s * q.w, s * q.x, s * q.y, s * q.z}; }
// The Hamilton product: b turns first.
QelQuat operator*(const QelQuat& a, const QelQuat& b);
// A zero quaternion stays.
QelQuat Normalized(const QelQuat& q);
QelQuat Inverse(const QelQuat& q);
// Turns from a (t = 0) to b (t = 1) along the shorter arc; other values of t go on beyond the ends.
QelQuat Slerp(const QelQuat& a, const QelQuat& b, float t);

// The axis has unit length.
QelQuat QuatAbout(const QelVector3& axis, float radians);

// ---- The old ones

// x, y, z hold the unit axis and w the angle in degrees.
void QelQuatFromAxisAngle(const QelVector4& axisAndDegrees, QelQuat* out);
// The angle in radians. A rotation too small to have an axis gives the axis (0, 0, 0).
void QelQuatToAxisAngle(const QelQuat& q, float* angle, QelVector3* axis);
// The one rotation that equals three about x, y and z, in this order. All angles in radians.
void QelAnglesToAxisAngle(const QelVector3& angles, QelVector3* axis, float* angle);

// Euler angles are attitude, heading and bank, in radians and in this order.
void QelQuatToEuler(const QelQuat& q, QelVector3* angles);
void QelEulerToQuat(const QelVector3& angles, QelQuat* out);

// False, with an assertion, when the length isn't a finite number.
bool QelQuatIsValid(const QelQuat& q);

inline float QelQuatDot(const QelQuat& a, const QelQuat& b) {
    return a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z;
}
inline void QelQuatAdd(const QelQuat& a, const QelQuat& b, QelQuat* out) {
    *out = {a.w + b.w, a.x + b.x, a.y + b.y, a.z + b.z};
}
inline void QelQuatScale(const QelQuat& q, float factor, QelQuat* out) {
    *out = {q.w * factor, q.x * factor, q.y * factor, q.z * factor};
}
// The Hamilton product a b.
void QelQuatMultiply(const QelQuat& a, const QelQuat& b, QelQuat* out);
// Leaves the output for a zero quaternion.
void QelQuatInverse(const QelQuat& q, QelQuat* out);
// In place. A zero quaternion becomes NaN.
void QelQuatNormalize(QelQuat* q);

// Turns from a (t = 0) to b (t = 1) along the shorter arc; other values of t go on beyond the ends.
void QelQuatSlerp(float t, const QelQuat& a, const QelQuat& b, QelQuat* out);
