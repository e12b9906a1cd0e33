#include "math/matrix/QelQuaternion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

void QelQuatFromAxisAngle(const QelVector4& axisAndDegrees, QelQuat* out) {
    const double half = axisAndDegrees.w * (std::numbers::pi / 360);
    const float s = static_cast<float>(std::sin(half));
    *out = {static_cast<float>(std::cos(half)), s * axisAndDegrees.x, s * axisAndDegrees.y,
            s * axisAndDegrees.z};
}

void QelQuatToAxisAngle(const QelQuat& q, float* angle, QelVector3* axis) {
    // Rounding can bring w of a unit quaternion a little beyond 1.
    const float half = std::acos(std::clamp(q.w, -1.0f, 1.0f));
    const float s = std::sin(half);
    *angle = 2 * half;
    if (std::fabs(s) < 0.0001f) {
        *axis = {0, 0, 0};
        return;
    }
    *axis = {q.x / s, q.y / s, q.z / s};
    QelVectorNormalize(axis);
}

void QelAnglesToAxisAngle(const QelVector3& angles, QelVector3* axis, float* angle) {
    if (angles.x == 0 && angles.y == 0 && angles.z == 0) {
        *axis = {0, 0, 0};
        *angle = 0;
        return;
    }
    QelMatrix m;
    QelMatrixRotationXYZ(angles, &m);
    *axis = {m[6] - m[9], m[8] - m[2], m[1] - m[4]};
    QelVectorNormalize(axis);
    *angle = std::acos(std::clamp((m[0] + m[5] + m[10] - 1) / 2, -1.0f, 1.0f));
}

void QelQuatToEuler(const QelQuat& q, QelVector3* angles) {
    constexpr float kHalfPi = std::numbers::pi_v<float> / 2;
    constexpr float kPole =
        0.499f; // beyond this share of the length, heading and bank fall together
    const float xx = q.x * q.x, yy = q.y * q.y, zz = q.z * q.z, ww = q.w * q.w;
    const float unit = xx + yy + zz + ww;
    const float test = q.x * q.y + q.z * q.w;
    if (test > kPole * unit) {
        *angles = {kHalfPi, 2 * std::atan2(q.x, q.w), 0};
    } else if (test < -kPole * unit) {
        *angles = {-kHalfPi, -2 * std::atan2(q.x, q.w), 0};
    } else {
        *angles = {std::asin(2 * test / unit),
                   std::atan2(2 * q.y * q.w - 2 * q.x * q.z, xx - yy - zz + ww),
                   std::atan2(2 * q.x * q.w - 2 * q.y * q.z, -xx + yy - zz + ww)};
    }
}

void QelEulerToQuat(const QelVector3& angles, QelQuat* out) {
    const float attitude = angles.x / 2, heading = angles.y / 2, bank = angles.z / 2;
    const float c1 = std::cos(heading), s1 = std::sin(heading);
    const float c2 = std::cos(attitude), s2 = std::sin(attitude);
    const float c3 = std::cos(bank), s3 = std::sin(bank);
    *out = {c1 * c2 * c3 - s1 * s2 * s3, c1 * c2 * s3 + s1 * s2 * c3, s1 * c2 * c3 + c1 * s2 * s3,
            c1 * s2 * c3 - s1 * c2 * s3};
}

bool QelQuatIsValid(const QelQuat& q) {
    if (!QEL_BAD_FLOAT(std::sqrt(QelQuatDot(q, q)))) return true;
    QEL_ASSERT(false, "bad quaternion");
    return false;
}

void QelQuatMultiply(const QelQuat& a, const QelQuat& b, QelQuat* out) {
    *out = {a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z,
            a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x};
}

void QelQuatInverse(const QelQuat& q, QelQuat* out) {
    const float n = QelQuatDot(q, q);
    if (!(n > 0)) return;
    const double r = 1.0 / n;
    *out = {static_cast<float>(q.w * r), static_cast<float>(-q.x * r), static_cast<float>(-q.y * r),
            static_cast<float>(-q.z * r)};
}

void QelQuatNormalize(QelQuat* q) {
    const float length = std::sqrt(QelQuatDot(*q, *q));
    *q = {q->w / length, q->x / length, q->y / length, q->z / length};
}

void QelQuatSlerp(float t, const QelQuat& a, const QelQuat& b, QelQuat* out) {
    const float dot = QelQuatDot(a, b);
    QelQuat from = a, to = b;
    QelQuatNormalize(&from);
    QelQuatNormalize(&to);

    float w1 = 1 - t, w2 = t;
    if (dot <= 0.9995f) {
        if (dot < 0) QelQuatScale(b, -1, &to);
        const float theta = std::acos(std::fabs(dot));
        const float sinTheta = std::sin(theta);
        QEL_ASSERT(!QEL_BAD_FLOAT(theta), "Invalid theta value, bad quat? -Jelt");
        QEL_ASSERT(!QEL_BAD_FLOAT(sinTheta), "Invalid sin theta value, bad quat? -Jelt");
        // Opposite quaternions have a dot slightly beyond -1 and with it no theta. They must fail
        // this test, so that they are mixed in a straight line.
        if (sinTheta > 0.001f) {
            w1 = std::sin((1 - t) * theta) / sinTheta;
            w2 = std::sin(t * theta) / sinTheta;
            QEL_ASSERT(!QEL_BAD_FLOAT(w1), "Invalid w1 value, bad quat? -Jelt");
            QEL_ASSERT(!QEL_BAD_FLOAT(w2), "Invalid w2 value, bad quat? -Jelt");
        }
    }
    QelQuatScale(from, w1, &from);
    QelQuatScale(to, w2, &to);
    QelQuatAdd(from, to, out);
    QelQuatNormalize(out);
}

QelQuat operator*(const QelQuat& a, const QelQuat& b) {
    QelQuat out;
    QelQuatMultiply(a, b, &out);
    return out;
}
QelQuat Normalized(const QelQuat& q) {
    const float length = std::sqrt(Dot(q, q));
    return length > 0 ? QelQuat{q.w / length, q.x / length, q.y / length, q.z / length} : q;
}
QelQuat Inverse(const QelQuat& q) {
    QelQuat out = q;
    QelQuatInverse(q, &out);
    return out;
}
QelQuat Slerp(const QelQuat& a, const QelQuat& b, float t) {
    QelQuat out;
    QelQuatSlerp(t, a, b, &out);
    return out;
}
QelQuat QuatAbout(const QelVector3& axis, float radians) {
    const float s = std::sin(radians / 2);
    return {std::cos(radians / 2), s * axis.x, s * axis.y, s * axis.z};
}
