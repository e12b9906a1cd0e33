#include "math/matrix/QelQuaternion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

QelQuat operator*(const QelQuat& a, const QelQuat& b) {
    return {a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z,
            a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x};
}

QelQuat Normalized(const QelQuat& q) {
    const float length = std::sqrt(Dot(q, q));
    if (length == 0) return q;
    return {q.w / length, q.x / length, q.y / length, q.z / length};
}

QelQuat Inverse(const QelQuat& q) {
    const float n = Dot(q, q);
    if (n == 0) return q;
    return {q.w / n, -q.x / n, -q.y / n, -q.z / n};
}

bool IsValid(const QelQuat& q) {
    const bool isValid = !QEL_BAD_FLOAT(std::sqrt(Dot(q, q)));
    QEL_ASSERT(isValid, "The quaternion isn't finite");
    return isValid;
}

QelQuat Slerp(const QelQuat& a, const QelQuat& b, float t) {
    const QelQuat from = Normalized(a);
    QelQuat to = Normalized(b);
    float dot = Dot(from, to);
    if (dot < 0) {
        to = -to;
        dot = -dot;
    }

    // Short arcs are blended linearly, since the sines would vanish.
    constexpr float kNearlyEqual = 0.9995f;
    if (dot > kNearlyEqual) return Normalized((1 - t) * from + t * to);
    const float theta = std::acos(dot), sinTheta = std::sin(theta);
    QEL_ASSERT(!QEL_BAD_FLOAT(theta), "The angle between the quaternions is invalid");
    return Normalized(std::sin((1 - t) * theta) / sinTheta * from +
                      std::sin(t * theta) / sinTheta * to);
}

QelQuat ToQuat(const QelAxisAngle& turn) {
    const float c = std::cos(turn.radians / 2), s = std::sin(turn.radians / 2);
    return {c, s * turn.axis.x, s * turn.axis.y, s * turn.axis.z};
}

QelAxisAngle ToAxisAngle(const QelQuat& q) {
    // Rounding can push w of a unit quaternion slightly beyond 1.
    const float half = std::acos(std::clamp(q.w, -1.0f, 1.0f));
    constexpr float kTooSmall = 0.0001f;
    if (std::fabs(std::sin(half)) < kTooSmall) return {{0, 0, 0}, 2 * half};
    return {Normalized(QelVector3{q.x, q.y, q.z}), 2 * half};
}

QelAxisAngle ToAxisAngle(const QelVector3& anglesXYZ) {
    const QelSSEMatrix m = RotationXYZ(anglesXYZ);
    const float cosine = std::clamp((m[0] + m[5] + m[10] - 1) / 2, -1.0f, 1.0f);
    return {Normalized(QelVector3{m[6] - m[9], m[8] - m[2], m[1] - m[4]}), std::acos(cosine)};
}

QelQuat ToQuat(const QelEulerAngles& angles) {
    const float c1 = std::cos(angles.heading / 2), s1 = std::sin(angles.heading / 2);
    const float c2 = std::cos(angles.attitude / 2), s2 = std::sin(angles.attitude / 2);
    const float c3 = std::cos(angles.bank / 2), s3 = std::sin(angles.bank / 2);
    return {c1 * c2 * c3 - s1 * s2 * s3, c1 * c2 * s3 + s1 * s2 * c3, s1 * c2 * c3 + c1 * s2 * s3,
            c1 * s2 * c3 - s1 * c2 * s3};
}

QelEulerAngles ToEulerAngles(const QelQuat& q) {
    constexpr float kHalfPi = std::numbers::pi_v<float> / 2;
    // Beyond this, heading and bank turn about the same axis.
    constexpr float kPole = 0.499f;
    const float xx = q.x * q.x, yy = q.y * q.y, zz = q.z * q.z, ww = q.w * q.w;
    const float unit = xx + yy + zz + ww;
    const float test = q.x * q.y + q.z * q.w;
    if (test > kPole * unit) return {kHalfPi, 2 * std::atan2(q.x, q.w), 0};
    if (test < -kPole * unit) return {-kHalfPi, -2 * std::atan2(q.x, q.w), 0};
    return {std::asin(2 * test / unit),
            std::atan2(2 * q.y * q.w - 2 * q.x * q.z, xx - yy - zz + ww),
            std::atan2(2 * q.x * q.w - 2 * q.y * q.z, -xx + yy - zz + ww)};
}
