// The intersection of a light's range with a plane (a, b, c, d), as drawn by the light widgets.
#pragma once

#include <array>
#include <optional>

#include "math/float4.h"
#include "records/QelLight.h"

constexpr int kQelOutlinePoints = 360; // one per degree
using QelOutline = std::array<float4, kQelOutlinePoints>;

// The circle where the sphere around a point light intersects the plane, with four handles. If the
// radius is negative, the light's height above the plane is used. None if the sphere misses the
// plane or the light is on it.
struct QelRadiusOutline {
    bool front; // the light is on the positive side
    float4 centre;
    std::array<float4, 4> handles;
    QelOutline circle;
};
std::optional<QelRadiusOutline> QelComputePointLightRadiusOutline(const QelLight& light,
                                                                  float radius,
                                                                  const float4& plane);

// The curve where the cone of a spot light intersects the plane; none if it misses. For a circle an
// optional reference point determines the axes, and `swapAxes` exchanges them.
struct QelConeOutline {
    bool closed; // an ellipse; only then are there axes, each with its two ends
    float4 centre;
    std::array<float4, 2> axisA, axisB;
    std::array<bool, kQelOutlinePoints> hits; // which points there are; the others are the origin
    QelOutline points;
};
std::optional<QelConeOutline> QelComputeSpotLightConeOutline(const QelLight& light,
                                                             const float4& plane,
                                                             bool swapAxes = false,
                                                             const float4* reference = nullptr);

// The intersection of the coplanar lines p0-p1 and q0-q1, with their parameters t and u. None if
// the lines are parallel or not coplanar.
struct QelLineCrossing {
    float4 point;
    float t, u;
};
// For clients.
std::optional<QelLineCrossing> QelIntersectCoplanarLines(const float4& p0, const float4& p1,
                                                         const float4& q0, const float4& q1);
