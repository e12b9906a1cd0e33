// Matrices of projections, positions and cameras.
#include <cmath>
#include <initializer_list>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

bool QelMatrixProjection(QelMatrix* out, float left, float right, float bottom, float top,
                         float near, float far, bool ortho) {
    if (!out) {
        QEL_ASSERT(false, "Bad result matrix pointer!");
        return false;
    }
    *out = kQelIdentity;
    constexpr float kTooClose = 1e-12f;
    if (std::fabs(left - right) < kTooClose) {
        QEL_ASSERT(false,
                   "ERROR: Suspicious left-right values! May result in bad projection matrix.\n");
        return false;
    }
    if (std::fabs(bottom - top) < kTooClose) {
        QEL_ASSERT(false,
                   "ERROR: Suspicious bottom-top values! May result in bad projection matrix\n");
        return false;
    }
    if (std::fabs(near - far) < kTooClose) {
        QEL_ASSERT(false,
                   "ERROR: Suspicious near-far values! May result in bad projection matrix\n");
        return false;
    }

    const double l = left, r = right, b = bottom, t = top, n = near, f = far;
    const double width = r - l, height = t - b, depth = f - n;
    double m[16] = {};
    m[10] = (ortho ? -2 : -(f + n)) / depth;
    if (ortho) {
        m[0] = 2 / width;
        m[5] = 2 / height;
        m[12] = -(r + l) / width;
        m[13] = -(t + b) / height;
        m[14] = -(f + n) / depth;
        m[15] = 1;
    } else {
        m[0] = 2 * n / width;
        m[5] = 2 * n / height;
        m[8] = (r + l) / width;
        m[9] = (t + b) / height;
        m[11] = -1;
        m[14] = -2 * f * n / depth;
    }
    QelMatrix result;
    QelMatrixFromDoubles(m, &result);
    if (!QelMatrixIsFinite(result)) {
        QEL_ASSERT(false, "Bad floats in projection matrix!");
        return false;
    }
    *out = result;
    return true;
}

void QelPositionToMatrix(const QelPositionRecord& position, QelMatrix* out) {
    QelPositionRecord p = position;
    for (float* field : {&p.xAngle, &p.yAngle, &p.zAngle, &p.x, &p.y, &p.z}) {
        if (!QEL_BAD_FLOAT(*field)) continue;
        QEL_ASSERT(false, "Bad float value, zeroing it out!");
        *field = 0;
    }
    const float a = QelDegToRad(p.xAngle), b = QelDegToRad(p.yAngle), c = QelDegToRad(p.zAngle);
    const float cosA = std::cos(a), sinA = std::sin(a);
    const float cosB = std::cos(b), sinB = std::sin(b);
    const float cosC = std::cos(c), sinC = std::sin(c);
    *out = {{cosC * cosB, -sinC * cosB, -sinB, 0,                                                 //
             sinC * cosA - sinB * sinA * cosC, sinB * sinA * sinC + cosC * cosA, -sinA * cosB, 0, //
             sinB * cosA * cosC + sinC * sinA, sinA * cosC - sinB * cosA * sinC, cosB * cosA, 0,  //
             p.x, p.y, p.z, 1}};
}

void QelPositionForwardAndUp(const QelPositionRecord& position, float4* forward, float4* up) {
    QelMatrix m;
    QelPositionToMatrix(position, &m);
    QelMatrixTransformVec4(m, float4(0, 0, -1, 0), forward);
    QelMatrixTransformVec4(m, float4(0, 1, 0, 0), up);
}

float4 QelPositionForward(const QelPositionRecord& position) {
    float4 forward, up;
    QelPositionForwardAndUp(position, &forward, &up);
    return forward;
}

float4 QelPositionUp(const QelPositionRecord& position) {
    float4 forward, up;
    QelPositionForwardAndUp(position, &forward, &up);
    return up;
}

void QelMatrixObjectTransform(const QelPositionRecord& position, float sx, float sy, float sz,
                              const QelBoundingBox9& box, QelMatrix* out) {
    QelMatrix placement, scale, toOrigin;
    QelPositionToMatrix(position, &placement);
    QelMatrixScaling(&scale, sx, sy, sz);
    QelMatrixMakeTranslation({-box.xCentre, -box.yCentre, -box.zCentre}, &toOrigin);
    QelMatrixMultiplyList(out, placement, scale, toOrigin);
}

int QelMatrixCameraToWorld(const QelVector3& eye, const QelVector3& target, const QelVector3& up,
                           QelMatrix* out) {
    const QelVector3 origin = eye;
    QelVector3 forward, side, realUp;
    QelVectorSubtract(target, eye, &forward);
    QelVectorNormalize(&forward);
    QelVectorCrossProduct(forward, up, &side);
    // Looking along the up vector leaves no side direction: any that is perpendicular will do.
    constexpr float kParallel = 1e-10f;
    if (QelVectorDot(side, side) <= kParallel * QelVectorDot(up, up)) {
        side = std::fabs(forward.x) > 0.9f ? QelVector3{0, 0, 1} : QelVector3{1, 0, 0};
        QelVectorWeightedSum(side, forward, &side, 1, -QelVectorDot(side, forward));
    }
    QelVectorNormalize(&side);
    QelVectorCrossProduct(side, forward, &realUp);
    QelVectorNegate(&forward);
    QelMatrixFromAxes(out, side, realUp, forward);
    QelMatrixTranslate(out, origin);
    return 0;
}

void QelMatrixFromEyeAndTarget(const QelVector3& eye, const QelVector3& target, QelMatrix* out) {
    const QelVector3 origin = eye;
    QelVector3 back, x, y;
    QelVectorSubtract(eye, target, &back);
    QelVectorNormalize(&back);
    QelVectorPerpendicularBasis(back, &x, &y);
    QelVectorNegate(&x);
    QelMatrixFromAxes(out, x, y, back);
    QelMatrixTranslate(out, origin);
}

namespace {

QelMatrix AimRotation(float pitch, float yaw, float roll) {
    const float cosP = std::cos(pitch), sinP = std::sin(pitch);
    const float cosW = std::cos(yaw), sinW = std::sin(yaw);
    const float cosR = std::cos(roll), sinR = std::sin(roll);
    return {{cosW * cosR - sinP * sinW * sinR, sinP * sinW * cosR + cosW * sinR, -cosP * sinW, 0, //
             -cosP * sinR, cosP * cosR, sinP, 0,                                                  //
             sinP * cosW * sinR + sinW * cosR, sinW * sinR - cosW * cosR * sinP, cosP * cosW, 0,  //
             0, 0, 0, 1}};
}

} // namespace

void QelMatrixAimFromTo(QelMatrix* out, const QelVector3& from, const QelVector3& to,
                        const QelVector3& third) {
    constexpr double kSamePoint = 1e-20;
    QelVector3 d;
    QelVectorSubtract(to, from, &d);
    if (std::fabs(d.x) < kSamePoint && std::fabs(d.y) < kSamePoint && std::fabs(d.z) < kSamePoint) {
        d = {0, 0, -1};
    }
    const double length = std::hypot(double{d.x}, double{d.y}, double{d.z});
    const float pitch = static_cast<float>(std::asin(d.y / length));
    const float yaw = -QelAngleOfPoint(d.z, d.x);
    *out = AimRotation(pitch, yaw, 0);
    if (QelVectorEqual(third, from)) return;
    QelVector3 turned;
    QelRotateVector(*out, third, &turned);
    constexpr float kHalfPi = std::numbers::pi_v<float> / 2;
    *out = AimRotation(pitch, yaw, kHalfPi - QelAngleOfPoint(turned.x, turned.y));
}
