#include "scene/lights/QelLightOutlines.h"

#include <algorithm>
#include <cmath>

#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/matrix/QelViewMatrices.h"
#include "math/shapes/QelPlaneIntersection.h"
#include "scene/lights/QelLights.h"

namespace {

constexpr float kShortest = 0.001f;
constexpr float4 kOrigin(0, 0, 0, 1);

float Length3(const float4& v) { return std::sqrt(Dot3(v, v)); }

float4 WithW(const float4& v, float w) { return float4(v.x, v.y, v.z, w); }

float Degrees(int degrees) { return QelDegToRad(float(degrees)); }

// Turns the z axis onto the unit normal; the identity when they (almost) share a line.
QelSSEMatrix TurnOntoNormal(const float4& normal) {
    QelSSEMatrix turn = QelSSEMatrix::Identity();
    const float4 axis(-normal.y, normal.x, 0, 0);
    const float angle = std::acos(std::clamp(normal.z, -1.0f, 1.0f));
    if (Length3(axis) > kShortest) QelSSEMatrixRotation(&turn, QelRadToDeg(angle), axis);
    return turn;
}

// The index of the point nearest to `from`, or farthest from it with `sign` -1.
int Nearest(const float4* points, const float4& from, float sign = 1) {
    int best = 0;
    for (int i = 1; i < kQelOutlinePoints; ++i) {
        if (sign * Length3(points[i] - from) < sign * Length3(points[best] - from)) best = i;
    }
    return best;
}

// The point in whose direction from the centre the curve is at right angles to `axis`.
int AcrossFrom(const float4* points, const float4& centre, const float4& axis) {
    int best = 0;
    float smallest = 1;
    for (int i = 0; i < kQelOutlinePoints; ++i) {
        const float alongAxis =
            std::fabs(Dot3(QelSSENormalizedOrZero(WithW(points[i] - centre, 0)), axis));
        if (alongAxis < smallest) smallest = alongAxis, best = i;
    }
    return best;
}

// Cuts the cone's 360 generator lines with the plane; a line that misses gives the origin. Answers
// the last one that hits, or -1.
int CutCone(const QelLight& light, const float4& apex, const float4& plane, bool* hits,
            float4* points) {
    float4 planePoint, planeNormal;
    if (!QelSSEPlanePointNormal(&planePoint, &planeNormal, plane)) return -1;

    int last = -1;
    const float radius = std::tan(QelDegToRad(light.falloff * 0.5f));
    for (int i = 0; i < kQelOutlinePoints; ++i) {
        float4 end;
        QelTransformPoint4(&end, light.transform,
                           {std::sin(Degrees(i)) * radius, std::cos(Degrees(i)) * radius, -1.0f});
        hits[i] = QelIntersectRayWithPlane(planePoint, planeNormal, apex, WithW(end - apex, 0),
                                           &points[i], false);
        if (hits[i]) {
            last = i;
        } else {
            points[i] = kOrigin;
        }
    }
    return last;
}

void EllipseAxes(const float4* points, const float4& apex, float4* centre, float4 axisA[2],
                 float4 axisB[2]) {
    axisA[0] = points[Nearest(points, apex, -1)];
    axisA[1] = points[Nearest(points, apex)];
    *centre = (axisA[0] + axisA[1]) * 0.5f;
    const float4 along = QelSSENormalizedOrZero(WithW(axisA[0] - *centre, 0));
    axisB[0] = points[AcrossFrom(points, *centre, along)];
    axisB[1] = 2.0f * *centre - axisB[0];
}

// Four points of a circle, a quarter turn apart, the first at `start`.
void CircleAxes(const float4* points, int start, float4 first[2], float4 second[2]) {
    const auto pointAt = [&](int degrees) { return points[(start + degrees) % kQelOutlinePoints]; };
    first[0] = pointAt(0), first[1] = pointAt(180);
    second[0] = pointAt(90), second[1] = pointAt(270);
}

} // namespace

bool QelComputePointLightRadiusOutline(bool* front, float4* centre, float4 handles[4],
                                       float4 circle[kQelOutlinePoints], const QelLight& light,
                                       float radius, const float4& plane) {
    float4 position, target;
    QelLightGetWorldPositionAndTarget(&position, &target, light);
    const float side = Dot4(plane, position);
    *front = side > 0;

    const float normalLength = Length3(plane);
    if (normalLength < kShortest) return false;
    const float4 normal = WithW(plane * (1 / normalLength), 0);
    const float height = side / normalLength;
    *centre = position - normal * height;
    if (std::fabs(height) < kShortest) return false;
    if (radius >= 0 && std::fabs(height) > radius) return false;

    const float r = radius < 0 ? std::fabs(height) : std::sqrt(radius * radius - height * height);
    const QelSSEMatrix turn = TurnOntoNormal(normal);
    const auto pointAt = [&](float x, float y) {
        return WithW(turn * float4(r * x, r * y, 0, 1) + *centre, 1);
    };
    for (int i = 0; i < kQelOutlinePoints; ++i)
        circle[i] = pointAt(std::cos(Degrees(i)), std::sin(Degrees(i)));
    handles[0] = pointAt(1, 0);
    handles[1] = pointAt(0, 1);
    handles[2] = pointAt(-1, 0);
    handles[3] = pointAt(0, -1);
    return true;
}

bool QelComputeSpotLightConeOutline(bool* closed, float4* centre, float4 axisA[2], float4 axisB[2],
                                    bool* hits, float4* points, bool swapAxes,
                                    const float4* reference, const QelLight& light,
                                    const float4& plane) {
    bool ownHits[kQelOutlinePoints];
    float4 ownPoints[kQelOutlinePoints];
    if (!hits) hits = ownHits;
    if (!points) points = ownPoints;

    float4 apex, target;
    QelLightGetWorldPositionAndTarget(&apex, &target, light);
    const int lastHit = CutCone(light, apex, plane, hits, points);
    if (lastHit < 0) return false;

    const float4 normal = QelSSENormalizedOrZero(WithW(plane, 0));
    const float cosine = std::fabs(Dot3(QelSSENormalizedOrZero(apex - target), normal));
    *closed = std::fabs(std::sin(QelDegToRad(light.falloff * 0.5f))) <= cosine;
    if (!*closed) {
        int nearest = lastHit;
        for (int i = 0; i < kQelOutlinePoints; ++i) {
            if (hits[i] && Length3(points[i] - apex) < Length3(points[nearest] - apex)) nearest = i;
        }
        *centre = points[nearest];
        axisA[0] = axisA[1] = axisB[0] = axisB[1] = kOrigin;
    } else if (1 - cosine >= kShortest) {
        EllipseAxes(points, apex, centre, axisA, axisB);
    } else {
        *centre = apex - normal * (Dot4(plane, apex) / Length3(plane));
        const int start = reference ? Nearest(points, *reference) : 0;
        if (swapAxes) {
            CircleAxes(points, start, axisA, axisB);
        } else {
            CircleAxes(points, start, axisB, axisA);
        }
    }
    return true;
}

bool QelIntersectCoplanarLines(const float4& p0, const float4& p1, const float4& q0,
                               const float4& q1, float4* point, float* t, float* u) {
    float4 plane;
    if (!QelPlaneFromPoints(&plane, p0, p1, q0) && !QelPlaneFromPoints(&plane, p0, p1, q1)) {
        return false;
    }
    if (std::fabs(Dot4(plane, q0)) > kShortest || std::fabs(Dot4(plane, q1)) > kShortest) {
        return false;
    }

    // Turned flat, the lines meet where they do in x and y.
    const QelSSEMatrix raise = TurnOntoNormal(plane);
    QelSSEMatrix flatten;
    if (!QelSSEMatrixInvert(raise, &flatten, 1e-6f)) return false;
    const float4 start = flatten * p0;
    const float4 r = flatten * p1 - start;
    const float4 s = flatten * q1 - flatten * q0;
    const float4 w = start - flatten * q0;
    const float det = s.y * r.x - s.x * r.y;
    if (std::fabs(det) < kShortest) return false;
    *t = (s.x * w.y - s.y * w.x) / det;
    *u = (r.x * w.y - r.y * w.x) / det;
    if (std::fabs(*t) < kShortest && std::fabs(*u) < kShortest) return false;
    *point = raise * (start + r * *t);
    return true;
}
