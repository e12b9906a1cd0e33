#include "math/shapes/QelPlane.h"

#include "math/QelSSEVector.h"

int DominantAxis(const float4& normal) {
    const float x = std::fabs(normal.x), y = std::fabs(normal.y), z = std::fabs(normal.z);
    if (x >= y && x >= z) return 0;
    return y >= z ? 1 : 2;
}

std::optional<float4> PlaneThrough(const float4& p0, const float4& p1, const float4& p2) {
    const auto plane = PlaneThrough(QelDouble3(p0), QelDouble3(p1), QelDouble3(p2));
    if (!plane) return std::nullopt;
    return static_cast<float4>(*plane);
}

std::optional<QelDouble4> PlaneThrough(const QelDouble3& p0, const QelDouble3& p1,
                                       const QelDouble3& p2) {
    const QelDouble3 normal = Cross(p1 - p0, p2 - p0);
    const double length = Length(normal);
    if (!(length > 0)) return std::nullopt;
    const QelDouble3 unit = normal / length;
    return QelDouble4(unit.x, unit.y, unit.z, -Dot(unit, p0));
}

float4 PlaneAt(const float4& point, const float4& normal) {
    float4 plane = Normalized(NormalOf(normal));
    plane.w = -Dot3(plane, point);
    return plane;
}

std::optional<float4> PointOn(const float4& plane) {
    const float squaredLength = Dot3(plane, plane);
    if (!(squaredLength >= kQelShortestSquaredLength)) return std::nullopt;
    const float4 point = plane * (-plane.w / squaredLength); // the one next to the origin
    return float4(point.x, point.y, point.z, 1);
}

std::optional<float4> IntersectSegmentWithPlane(const float4& start, const float4& end,
                                                const float4& plane) {
    const std::optional<float> t = IntersectRayWithPlane(start, end - start, plane);
    if (!t || !(*t >= 0 && *t <= 1)) return std::nullopt;
    return start + (end - start) * *t;
}

std::optional<QelCrossing> IntersectSegments2D(const float4 a[2], const float4 b[2]) {
    constexpr float kParallel = 1e-25f;
    const float4 alongA = a[1] - a[0], alongB = b[1] - b[0], between = a[0] - b[0];
    const float determinant = alongB.x * alongA.y - alongB.y * alongA.x;
    if (!(std::fabs(determinant) >= kParallel)) return std::nullopt;

    const float onB = (between.x * alongA.y - between.y * alongA.x) / determinant;
    const float onA = (between.x * alongB.y - between.y * alongB.x) / determinant;
    if (!(onA >= 0 && onA <= 1 && onB >= 0 && onB <= 1)) return std::nullopt;
    const float4 point(a[0].x + onA * alongA.x, a[0].y + onA * alongA.y, 0, 1);
    return QelCrossing{point, {b[0] - point, b[1] - point}};
}
