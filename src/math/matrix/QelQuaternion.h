// Rotations as quaternions. Angles are radians. ToMatrix and ToQuat are in QelMatrix.h.
#pragma once

#include "records/QelTypes.h"

inline float Dot(const QelQuat& a, const QelQuat& b) {
    return a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z;
}
inline QelQuat operator+(const QelQuat& a, const QelQuat& b) {
    return {a.w + b.w, a.x + b.x, a.y + b.y, a.z + b.z};
}
inline QelQuat operator-(const QelQuat& q) { return {-q.w, -q.x, -q.y, -q.z}; }
inline QelQuat operator*(float s, const QelQuat& q) { return {s * q.w, s * q.x, s * q.y, s * q.z}; }
// The Hamilton product: b acts first.
QelQuat operator*(const QelQuat& a, const QelQuat& b);

// A zero quaternion stays as it is.
QelQuat Normalized(const QelQuat& q);
QelQuat Inverse(const QelQuat& q);

// False, with a report, if the length isn't finite.
bool IsValid(const QelQuat& q);

// Interpolates from a (t = 0) to b (t = 1) along the shorter arc, and extrapolates beyond.
QelQuat Slerp(const QelQuat& a, const QelQuat& b, float t); // for clients

struct QelAxisAngle {
    QelVector3 axis; // of unit length; zero for a rotation that is too small to have one
    float radians;
};
QelQuat ToQuat(const QelAxisAngle& turn);
QelAxisAngle ToAxisAngle(const QelQuat& q); // for clients
// The single rotation equal to rotations about x, y and z, in this order.
QelAxisAngle ToAxisAngle(const QelVector3& anglesXYZ); // for clients

struct QelEulerAngles {
    float attitude, heading, bank;
};
QelQuat ToQuat(const QelEulerAngles& angles);
QelEulerAngles ToEulerAngles(const QelQuat& q); // for clients
