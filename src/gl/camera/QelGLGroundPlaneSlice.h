// The part of a plane that a camera sees. Mirrors and grids are drawn on it, since it reaches as
// far as the eye does and no further.
#pragma once

#include <vector>

#include "gl/camera/QelGLCamera.h"

struct QelGLGroundPlaneSlice {
    std::vector<float4> corners; // in the world, three for each triangle; none when out of view
    float4 normal;
};

// `part` is what is drawn now: the slice reaches no further.
QelGLGroundPlaneSlice QelGLComputeGroundPlaneSlice(const QelGLCamera& camera,
                                                   const float4& planePoint,
                                                   const float4& planeNormal,
                                                   QelViewPart part = QelViewPart::kTile);

void QelGLDrawGroundPlaneSlice(const QelGLGroundPlaneSlice& slice); // for clients

// What a mirror in the plane shows within the slice: a camera at the mirrored eye that looks
// straight at the plane and sees just the slice.
struct QelGLSliceReflection {
    QelSSEMatrix projection, modelView;
    std::vector<QelVector2> corners; // of the slice in that picture, from 0 to 1
};

// None for an eye that the plane can't mirror, and for a slice without an extent. For clients.
std::optional<QelGLSliceReflection> QelGLComputeReflectionSliceProjection(
    const QelGLCamera& camera, const float4& plane, const QelGLGroundPlaneSlice& slice);
