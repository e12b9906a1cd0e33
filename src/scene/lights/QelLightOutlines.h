// Where the range of a light cuts a plane, as the light widgets draw it. A plane is (a, b, c, d).
#pragma once

#include <array>
#include <optional>

#include "math/float4.h"
#include "records/QelLight.h"

constexpr int kQelOutlinePoints = 360; // one per degree
using QelOutline = std::array<float4, kQelOutlinePoints>;

// The circle in which the sphere around a point light cuts the plane, with four handles on it. A
// negative radius stands for the light's height above the plane. None when the sphere misses the
// plane or the light lies in it.
struct QelRadiusOutline {
    bool front; // the light is on the positive side
    float4 centre;
    std::array<float4, 4> handles;
    QelOutline circle;
};
std::optional<QelRadiusOutline> QelComputePointLightRadiusOutline(const QelLight& light,
                                                                  float radius,
                                                                  const float4& plane);

// The curve in which the cone of a spot light cuts the plane; none when it misses the plane. For a
// circle the reference point, when given, chooses where the axes lie, and `swapAxes` exchanges
// them.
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

// Where the line p0-p1 meets the line q0-q1 of the same plane; t and u are the parameters along
// them. None for lines that are parallel or don't share a plane.
struct QelLineCrossing {
    float4 point;
    float t, u;
};
std::optional<QelLineCrossing> QelIntersectCoplanarLines(const float4& p0, const float4& p1,
                                                         const float4& q0, const float4& q1);
