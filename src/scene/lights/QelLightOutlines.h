// Where the range of a light cuts a plane, as the light widgets draw it. A plane is (a, b, c, d).
#pragma once

#include "math/float4.h"
#include "records/QelLight.h"

constexpr int kQelOutlinePoints = 360; // one per degree

// The circle in which the sphere around a point light cuts the plane, with four handles on it. A
// negative radius stands for the light's height above the plane. `front`: the light is on the
// positive side. False when the sphere misses the plane or the light lies in it.
bool QelComputePointLightRadiusOutline(bool* front, float4* centre, float4 handles[4],
                                       float4 circle[kQelOutlinePoints], const QelLight& light,
                                       float radius, const float4& plane);

// The curve in which the cone of a spot light cuts the plane. `closed`: it is an ellipse, and the
// two pairs are the ends of its axes. `hits` and `points` may be null. For a circle the reference
// point, when given, chooses where the axes lie, and `swapAxes` exchanges them. False, and nothing
// else written, when the cone misses the plane.
bool QelComputeSpotLightConeOutline(bool* closed, float4* centre, float4 axisA[2], float4 axisB[2],
                                    bool* hits, float4* points, bool swapAxes,
                                    const float4* reference, const QelLight& light,
                                    const float4& plane);

// Where the line p0-p1 meets the line q0-q1 of the same plane; t and u are the parameters along
// them. False for lines that are parallel or don't share a plane.
bool QelIntersectCoplanarLines(const float4& p0, const float4& p1, const float4& q0,
                               const float4& q1, float4* point, float* t, float* u);
