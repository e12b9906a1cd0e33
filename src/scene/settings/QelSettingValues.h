// Compares and blends values of the host's settings and views: equal within a millionth, blended in
// double precision.
#pragma once

#include <cmath>

#include "records/QelTypes.h"

// t = 0 gives a, t = 1 gives b.
inline double QelLerpDouble(double a, double b, double t) { return (b - a) * t + a; }

inline bool QelNearlyEqual(float a, float b) { return std::fabs(a - b) <= 1e-6; }
inline bool QelNearlyEqual(const QelVector2& a, const QelVector2& b) {
    return QelNearlyEqual(a.x, b.x) && QelNearlyEqual(a.y, b.y);
}
inline bool QelNearlyEqual(const QelVector3& a, const QelVector3& b) {
    return QelNearlyEqual(a.x, b.x) && QelNearlyEqual(a.y, b.y) && QelNearlyEqual(a.z, b.z);
}
inline bool QelNearlyEqual(const QelPositionRecord& a, const QelPositionRecord& b) {
    return QelNearlyEqual(a.x, b.x) && QelNearlyEqual(a.y, b.y) && QelNearlyEqual(a.z, b.z) &&
           QelNearlyEqual(a.xAngle, b.xAngle) && QelNearlyEqual(a.yAngle, b.yAngle) &&
           QelNearlyEqual(a.zAngle, b.zAngle);
}

inline float QelBlend(float a, float b, double t) {
    return static_cast<float>(QelLerpDouble(a, b, t));
}
inline QelVector2 QelBlend(const QelVector2& a, const QelVector2& b, double t) {
    return {QelBlend(a.x, b.x, t), QelBlend(a.y, b.y, t)};
}
inline QelVector3 QelBlend(const QelVector3& a, const QelVector3& b, double t) {
    return {QelBlend(a.x, b.x, t), QelBlend(a.y, b.y, t), QelBlend(a.z, b.z, t)};
}
inline QelPositionRecord QelBlend(const QelPositionRecord& a, const QelPositionRecord& b,
                                  double t) {
    return {QelBlend(a.x, b.x, t),           QelBlend(a.y, b.y, t),
            QelBlend(a.z, b.z, t),           QelBlend(a.xAngle, b.xAngle, t),
            QelBlend(a.yAngle, b.yAngle, t), QelBlend(a.zAngle, b.zAngle, t)};
}
