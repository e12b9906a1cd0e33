// Where lines meet planes and each other. True on a hit.
#pragma once

#include "math/float4.h"

// `t`, when asked for, is the distance in lengths of the direction.
bool QelIntersectRayWithPlane(const float4& planePoint, const float4& planeNormal,
                              const float4& origin, const float4& direction, float4* hit,
                              bool allowBehind, float* t = nullptr);

// The ends belong to the segment.
bool QelIntersectSegmentWithPlane(const float4& planePoint, const float4& planeNormal,
                                  const float4& start, const float4& end, float4* hit);

// On x and y only. `toSegmentB`, when asked for, receives the ends of b relative to the hit.
bool QelIntersectSegments2D(float4* hit, const float4 segmentA[2], const float4 segmentB[2],
                            float4* toSegmentB = nullptr);
