#include "math/QelVector.h"

#include <algorithm>
#include <bit>
#include <cstdint>

#include "math/QelScalar.h"

bool NearlyEqual(std::span<const float> a, std::span<const float> b, double tolerance) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [tolerance](double x, double y) { return std::fabs(x - y) <= tolerance; });
}

QelVector3 Lerp(const QelVector3& a, const QelVector3& b, float t) {
    return {QelLerp(a.x, b.x, t), QelLerp(a.y, b.y, t), QelLerp(a.z, b.z, t)};
}

float QelFastInverseSqrt(float q) {
    const float y = std::bit_cast<float>(0x5F3759D5u - (std::bit_cast<uint32_t>(q) >> 1));
    return (1.5f - 0.5f * q * y * y) * y;
}

QelVector3 FastNormalized(const QelVector3& v) {
    const float q = Dot(v, v);
    return q == 0 || q == 1 ? v : QelFastInverseSqrt(q) * v;
}

std::pair<QelVector3, QelVector3> PerpendicularBasis(const QelVector3& d) {
    const float ax = std::fabs(d.x), ay = std::fabs(d.y), az = std::fabs(d.z);
    if (ax == 0 && ay == 0 && az == 0) return {{1, 0, 0}, {0, 1, 0}};

    // Two components are free, and the third makes the dot product with d zero. Dividing by the
    // largest component keeps it small.
    QelVector3 first;
    if (ax >= ay && ax >= az) {
        first = {(d.y + d.z) / d.x, -1, -1};
    } else if (ay >= az) {
        first = {-1, (d.x + d.z) / d.y, -1};
    } else {
        first = {-1, -1, (d.x + d.y) / d.z};
    }
    first = FastNormalized(first);
    return {first, FastNormalized(Cross(first, d))};
}

QelTangents TriangleTangents(const QelVector3 corners[3], const QelVector2 uv[3]) {
    QelTangents result;
    for (int axis = 0; axis < 3; ++axis) {
        // The plane through the corners in the space of (position, u, v). Its slopes say how the
        // position changes with u and with v.
        const auto along = [&](int corner) {
            return QelVector3{corners[0][axis] - corners[corner][axis], uv[0].x - uv[corner].x,
                              uv[0].y - uv[corner].y};
        };
        const QelVector3 normal = Cross(along(1), along(2));
        result.tangent[axis] = normal.x == 0 ? 0 : -normal.y / normal.x;
        result.bitangent[axis] = normal.x == 0 ? 0 : -normal.z / normal.x;
    }
    const auto vanishes = [](const QelVector3& direction) {
        return NearlyEqual(direction, {0, 0, 0}, 1e-16);
    };
    if (vanishes(result.tangent)) result.tangent = {1, 0, 0};
    if (vanishes(result.bitangent)) result.bitangent = {0, 1, 0};
    return result;
}
