#include "math/QelVector.h"

#include <bit>
#include <cstdint>

#include "math/QelScalar.h"

namespace {

// Not a number counts as different.
bool Near(const float* a, const float* b, int count, double tolerance) {
    for (int i = 0; i < count; ++i) {
        if (!(std::fabs(static_cast<double>(a[i]) - b[i]) <= tolerance)) return false;
    }
    return true;
}

} // namespace

void QelVectorLerp(float t, const QelVector3& a, const QelVector3& b, QelVector3* out) {
    for (int axis = 0; axis < 3; ++axis)
        QelLerp(t, a[axis], b[axis], &(*out)[axis]);
}

bool QelVector3NearlyEqual(const QelVector3& a, const QelVector3& b) {
    return Near(&a.x, &b.x, 3, 0.0001);
}

bool QelVector3NearlyEqualTight(const QelVector3& a, const QelVector3& b) {
    return Near(&a.x, &b.x, 3, 1e-8);
}

bool QelFloat6NearlyEqual(const float a[6], const float b[6]) { return Near(a, b, 6, 1e-12); }

bool QelNearlyEqualShifted3(const float a[6], const float b[3]) {
    return Near(a + 3, b, 3, 0.0001);
}

void QelVectorLengthRatio3(const QelVector3& v, float length, QelVector3* out) {
    const float current = QelVectorLength(v);
    if (current == 0) return;
    const float ratio = length / current;
    *out = {ratio, ratio, ratio};
}

float QelFastInverseSqrt(float q) {
    const float y = std::bit_cast<float>(0x5F3759D5u - (std::bit_cast<uint32_t>(q) >> 1));
    return (1.5f - 0.5f * q * y * y) * y;
}

void QelVectorNormalize(QelVector3* v) {
    const float q = QelVectorDotProduct(*v, *v);
    if (q == 0 || q == 1) return;
    QelVectorScale(v, QelFastInverseSqrt(q), *v);
}

void QelVectorNormalizeSafe(QelVector3* v) {
    const float q = QelVectorDotProduct(*v, *v);
    if (q == 1) return;
    const float length = std::sqrt(q);
    *v =
        length == 0 ? QelVector3{0, 0, 1} : QelVector3{v->x / length, v->y / length, v->z / length};
}

void QelVectorNormalizeExact(QelVector3* v) {
    const float q = QelVectorDotProduct(*v, *v);
    if (q > 0) QelVectorScale(v, 1 / std::sqrt(q), *v);
}

void QelVectorPerpendicularBasis(const QelVector3& direction, QelVector3* b1, QelVector3* b2) {
    const QelVector3 d = direction;
    const float ax = std::fabs(d.x), ay = std::fabs(d.y), az = std::fabs(d.z);
    if (ax == 0 && ay == 0 && az == 0) {
        *b1 = {1, 0, 0};
        *b2 = {0, 1, 0};
        return;
    }
    // Two components are chosen freely and the third makes the product with d vanish. Dividing by
    // the largest component keeps it small.
    if (ax >= ay && ax >= az) {
        *b1 = {(d.y + d.z) / d.x, -1, -1};
    } else if (ay >= az) {
        *b1 = {-1, (d.x + d.z) / d.y, -1};
    } else {
        *b1 = {-1, -1, (d.x + d.y) / d.z};
    }
    QelVectorNormalize(b1);
    QelVectorCrossProduct(*b1, d, b2);
    QelVectorNormalize(b2);
}

bool QelComputeTriangleTangents(const float x[3], const float y[3], const float z[3],
                                const float u[3], const float v[3], QelVector3* tangent,
                                QelVector3* bitangent) {
    const float* positions[3] = {x, y, z};
    for (int axis = 0; axis < 3; ++axis) {
        // The plane through the corners in the space of (position, u, v): its slopes are the
        // changes of the position with u and with v.
        const float* p = positions[axis];
        const QelVector3 toB = {p[0] - p[1], u[0] - u[1], v[0] - v[1]};
        const QelVector3 toC = {p[0] - p[2], u[0] - u[2], v[0] - v[2]};
        QelVector3 normal;
        QelVectorCrossProduct(toB, toC, &normal);
        (*tangent)[axis] = normal.x == 0 ? 0 : -normal.y / normal.x;
        (*bitangent)[axis] = normal.x == 0 ? 0 : -normal.z / normal.x;
    }
    const auto vanishes = [](const QelVector3& direction) {
        constexpr float kTiny = 1e-16f;
        return std::fabs(direction.x) <= kTiny && std::fabs(direction.y) <= kTiny &&
               std::fabs(direction.z) <= kTiny;
    };
    if (vanishes(*tangent)) *tangent = {1, 0, 0};
    if (vanishes(*bitangent)) *bitangent = {0, 1, 0};
    return true;
}

bool QelPlaneFromThreePoints(const QelVector3& p0, const QelVector3& p1, const QelVector3& p2,
                             float4* plane) {
    double wide[4];
    if (!QelPlaneFromThreePointsToDouble(p0, p1, p2, wide)) return false;
    *plane = float4(static_cast<float>(wide[0]), static_cast<float>(wide[1]),
                    static_cast<float>(wide[2]), static_cast<float>(wide[3]));
    return true;
}

bool QelPlaneFromThreePointsToDouble(const QelVector3& p0, const QelVector3& p1,
                                     const QelVector3& p2, double plane[4]) {
    const double points[9] = {p0.x, p0.y, p0.z, p1.x, p1.y, p1.z, p2.x, p2.y, p2.z};
    double result[4];
    if (!QelPlaneFromThreePointsDouble(points, result)) return false;
    for (int i = 0; i < 4; ++i)
        plane[i] = result[i];
    return true;
}

bool QelPlaneFromThreePointsDouble(const double points[9], double plane[4]) {
    double a[3], b[3];
    for (int axis = 0; axis < 3; ++axis) {
        a[axis] = points[3 + axis] - points[axis];
        b[axis] = points[6 + axis] - points[axis];
    }
    const double normal[3] = {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2],
                              a[0] * b[1] - a[1] * b[0]};
    const double length =
        std::sqrt(normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2]);
    for (int i = 0; i < 4; ++i)
        plane[i] = 0;
    if (length == 0) return false;
    for (int axis = 0; axis < 3; ++axis) {
        plane[axis] = normal[axis] / length;
        plane[3] -= plane[axis] * points[axis];
    }
    return true;
}

QelVector3 Lerp(const QelVector3& a, const QelVector3& b, float t) {
    return {QelLerp(a.x, b.x, t), QelLerp(a.y, b.y, t), QelLerp(a.z, b.z, t)};
}

QelVector3 FastNormalized(const QelVector3& v) {
    const float q = Dot(v, v);
    return q == 0 || q == 1 ? v : QelFastInverseSqrt(q) * v;
}

std::pair<QelVector3, QelVector3> PerpendicularBasis(const QelVector3& direction) {
    std::pair<QelVector3, QelVector3> basis;
    QelVectorPerpendicularBasis(direction, &basis.first, &basis.second);
    return basis;
}

QelTangents TriangleTangents(const QelVector3 corners[3], const QelVector2 uv[3]) {
    const QelVector3 u = {uv[0].x, uv[1].x, uv[2].x}, v = {uv[0].y, uv[1].y, uv[2].y};
    const QelVector3 x = {corners[0].x, corners[1].x, corners[2].x};
    const QelVector3 y = {corners[0].y, corners[1].y, corners[2].y};
    const QelVector3 z = {corners[0].z, corners[1].z, corners[2].z};
    QelTangents result;
    QelComputeTriangleTangents(&x.x, &y.x, &z.x, &u.x, &v.x, &result.tangent, &result.bitangent);
    return result;
}
