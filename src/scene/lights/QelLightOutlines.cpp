#include "scene/lights/QelLightOutlines.h"

#include <algorithm>
#include <cmath>

#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelPlane.h"
#include "scene/lights/QelLights.h"

namespace {

constexpr float kShortest = 0.001f;
constexpr float4 kOrigin(0, 0, 0, 1);

float Length3(const float4& v) { return std::sqrt(Dot3(v, v)); }

float4 WithW(const float4& v, float w) { return float4(v.x, v.y, v.z, w); }

float Degrees(int degrees) { return QelDegToRad(float(degrees)); }

// Rotates the z axis onto the unit normal; the identity if they are (almost) parallel.
QelSSEMatrix TurnOntoNormal(const float4& normal) {
    const QelVector3 axis = {-normal.y, normal.x, 0};
    if (!(Length(axis) > kShortest)) return QelSSEMatrix::Identity();
    return RotationAbout(axis, std::acos(std::clamp(normal.z, -1.0f, 1.0f)));
}

// The index of the point nearest to `from`, or farthest from it if `sign` is -1.
int Nearest(const QelOutline& points, const float4& from, float sign = 1) {
    const auto distance = [&](const float4& point) { return sign * Length3(point - from); };
    return int(std::ranges::min_element(points, {}, distance) - points.begin());
}

// The point at which the curve, seen from the centre, is at right angles to `axis`.
int AcrossFrom(const QelOutline& points, const float4& centre, const float4& axis) {
    const auto alongAxis = [&](const float4& point) {
        return std::fabs(Dot3(Normalized(WithW(point - centre, 0)), axis));
    };
    return int(std::ranges::min_element(points, {}, alongAxis) - points.begin());
}

// Intersects the cone's 360 generator lines with the plane. Returns the last one that hits, or -1.
int CutCone(const QelLight& light, const float4& apex, const float4& plane,
            QelConeOutline* outline) {
    int last = -1;
    const float radius = std::tan(QelDegToRad(light.falloff * 0.5f));
    for (int i = 0; i < kQelOutlinePoints; ++i) {
        const float4 line = ToDirection(TransformDirection(
            light.transform, {std::sin(Degrees(i)) * radius, std::cos(Degrees(i)) * radius, -1}));
        const auto distance = IntersectRayWithPlane(apex, line, plane);
        outline->hits[i] = distance && *distance > 0;
        outline->points[i] = outline->hits[i] ? apex + line * *distance : kOrigin;
        if (outline->hits[i]) last = i;
    }
    return last;
}

// The long axis runs from the farthest point to the nearest one, which lies across the cone.
void SetEllipseAxes(const float4& apex, QelConeOutline* outline) {
    const QelOutline& points = outline->points;
    const int farthest = Nearest(points, apex, -1);
    outline->axisA = {points[farthest],
                      points[(farthest + kQelOutlinePoints / 2) % kQelOutlinePoints]};
    outline->centre = (outline->axisA[0] + outline->axisA[1]) * 0.5f;
    const float4 along = Normalized(WithW(outline->axisA[0] - outline->centre, 0));
    const float4 end = points[AcrossFrom(points, outline->centre, along)];
    outline->axisB = {end, 2.0f * outline->centre - end};
}

// Four points of a circle, a quarter turn apart, starting at `start`.
void SetCircleAxes(int start, bool swapAxes, QelConeOutline* outline) {
    const auto pointAt = [&](int degrees) {
        return outline->points[(start + degrees) % kQelOutlinePoints];
    };
    outline->axisB = {pointAt(0), pointAt(180)};
    outline->axisA = {pointAt(90), pointAt(270)};
    if (swapAxes) std::swap(outline->axisA, outline->axisB);
}

} // namespace

std::optional<QelRadiusOutline> QelComputePointLightRadiusOutline(const QelLight& light,
                                                                  float radius,
                                                                  const float4& plane) {
    const float4 position = QelLightGetWorldPositionAndTarget(light).position;
    const float normalLength = Length3(plane);
    if (normalLength < kShortest) return std::nullopt;
    const float4 normal = WithW(plane * (1 / normalLength), 0);
    const float height = Dot4(plane, position) / normalLength;
    if (std::fabs(height) < kShortest) return std::nullopt;
    if (radius >= 0 && std::fabs(height) > radius) return std::nullopt;

    const float r = radius < 0 ? std::fabs(height) : std::sqrt(radius * radius - height * height);
    const QelSSEMatrix turn = TurnOntoNormal(normal);
    QelRadiusOutline outline;
    outline.front = height > 0;
    outline.centre = position - normal * height;
    const auto pointAt = [&](float x, float y) {
        return WithW(turn * float4(r * x, r * y, 0, 0) + outline.centre, 1);
    };
    for (int i = 0; i < kQelOutlinePoints; ++i)
        outline.circle[i] = pointAt(std::cos(Degrees(i)), std::sin(Degrees(i)));
    outline.handles = {pointAt(1, 0), pointAt(0, 1), pointAt(-1, 0), pointAt(0, -1)};
    return outline;
}

std::optional<QelConeOutline> QelComputeSpotLightConeOutline(const QelLight& light,
                                                             const float4& plane, bool swapAxes,
                                                             const float4* reference) {
    const auto [apex, target] = QelLightGetWorldPositionAndTarget(light);
    QelConeOutline outline;
    const int lastHit = CutCone(light, apex, plane, &outline);
    if (lastHit < 0) return std::nullopt;

    const float4 normal = Normalized(WithW(plane, 0));
    const float cosine = std::fabs(Dot3(Normalized(apex - target), normal));
    outline.closed = std::fabs(std::sin(QelDegToRad(light.falloff * 0.5f))) <= cosine;
    if (!outline.closed) {
        int nearest = lastHit;
        for (int i = 0; i < kQelOutlinePoints; ++i) {
            if (outline.hits[i] &&
                Length3(outline.points[i] - apex) < Length3(outline.points[nearest] - apex))
                nearest = i;
        }
        outline.centre = outline.points[nearest];
        outline.axisA = outline.axisB = {kOrigin, kOrigin};
    } else {
        SetEllipseAxes(apex, &outline);
        // The axes of what looks round could lie anywhere.
        if (1 - cosine < kShortest)
            SetCircleAxes(reference ? Nearest(outline.points, *reference) : 0, swapAxes, &outline);
    }
    return outline;
}

std::optional<QelLineCrossing> QelIntersectCoplanarLines(const float4& p0, const float4& p1,
                                                         const float4& q0, const float4& q1) {
    auto plane = PlaneThrough(p0, p1, q0);
    if (!plane) plane = PlaneThrough(p0, p1, q1);
    if (!plane || std::fabs(Dot4(*plane, q0)) > kShortest ||
        std::fabs(Dot4(*plane, q1)) > kShortest)
        return std::nullopt;

    // After rotating the plane flat, x and y give the intersection.
    const QelSSEMatrix raise = TurnOntoNormal(*plane);
    const QelSSEMatrix flatten = Transposed(raise); // a rotation
    const float4 start = flatten * p0;
    const float4 r = flatten * p1 - start;
    const float4 s = flatten * q1 - flatten * q0;
    const float4 w = start - flatten * q0;
    const float det = s.y * r.x - s.x * r.y;
    if (std::fabs(det) < kShortest) return std::nullopt;
    const float t = (s.x * w.y - s.y * w.x) / det;
    const float u = (r.x * w.y - r.y * w.x) / det;
    if (std::fabs(t) < kShortest && std::fabs(u) < kShortest) return std::nullopt;
    return QelLineCrossing{raise * (start + r * t), t, u};
}
