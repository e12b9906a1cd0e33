// Matrices for viewports, textures, reflections, triangles and the cross-section. Viewports are x,
// y, width, height in pixels, as in OpenGL. For planes see QelPlane.h.
//
// Nothing throws. A failure is reported, and the result is empty or what the comment says.
#pragma once

#include <array>

#include "math/matrix/QelMatrix.h"

struct QelClipPlaneSettings;
struct QelTextureMatProp;

// ---- Viewports and rectangles

// From clip space to pixels (x and y) and depth 0 to 1 (z), and back. An empty viewport has no
// inverse.
QelSSEMatrix ClipToBuffer(const int32_t viewport[4]);
std::optional<QelSSEMatrix> BufferToClip(const int32_t viewport[4]); // for clients

// The position of a point in the viewport; z is the depth, w is 1.
float4 ProjectPoint(const QelSSEMatrix& m, const int32_t viewport[4], const float4& point);

// The edges of the inner rectangle as fractions of the outer.
struct QelNormalizedRect {
    float left, right, top, bottom;
};
QelNormalizedRect QelNormalizedSubRect(const QelRect& outer, const QelRect& inner); // for clients

// ---- Textures and reflections

// The identity if the slot has no texture or no usable scale and offset.
QelSSEMatrix QelComputeTextureMatrix(const QelTextureMatProp* map);

// Mirrors points in a plane.
QelSSEMatrix Reflection(const float4& plane);

QelSSEMatrix QelComputeReflectionTextureMatrix(const QelSSEMatrix& cameraModelview,
                                               const QelSSEMatrix& textureTransform);
QelSSEMatrix QelComputeUpReflectionTextureMatrix(
    const QelSSEMatrix& cameraModelview, uint32_t upAxis,
    const QelSSEMatrix& transform = QelSSEMatrix::Identity());

// The modelview of a camera that looks at the plane from the mirrored eye.
std::optional<QelSSEMatrix> QelComputeReflectedCameraModelviewMatrix(
    const QelSSEMatrix& cameraModelview, const float4& plane);

// ---- Triangles

using QelTrianglePoints = std::array<float4, 3>;

std::array<float, 3> AnglesOf(const QelTrianglePoints& triangle); // in radians
float4 IncenterOf(const QelTrianglePoints& triangle);
// Moves every edge outwards by the margin. None if a corner has no angle.
std::optional<QelTrianglePoints> Inflated(const QelTrianglePoints& triangle, float margin);

// ---- The cross-section plane of the render state

struct QelCrossSection {
    float4 plane = float4(0.0f);   // zero for a box without extent
    std::array<float4, 4> corners; // of the square that shows the plane
    QelSSEMatrix matrix, rotation; // takes the x-y plane there; the same without the way
};
// None for an unknown alignment.
std::optional<QelCrossSection> QelComputeCrossSection(const QelClipPlaneSettings& clipPlane,
                                                      const QelBoundingBox9& box);

// The unit direction in which the plane moves, and its offset from the box's centre.
QelVector3 QelCrossSectionDirection(const QelClipPlaneSettings& clipPlane);
QelVector3 QelCrossSectionOffset(const QelBoundingBox9& box, const QelClipPlaneSettings& clipPlane);
// The inverse: the `offsetPercent` that gives this offset. 0 for a box without extent and for an
// unknown alignment. For clients.
float QelCrossSectionOffsetPercent(const QelBoundingBox9& box,
                                   const QelClipPlaneSettings& clipPlane, const QelVector3& offset);
