// What the passes, the overlays and the ray tracer's bridge build from matrices, planes and
// triangles. Viewports are x, y, width, height in pixels, as in OpenGL. Planes are (a, b, c, d)
// with a x + b y + c z + d = 0.
//
// Except where a comment says so nothing throws: after an assertion the result is what is stated.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelBoundingBox9.h"

struct QelClipPlaneSettings;
struct QelTextureMatProp;

// Viewports and rectangles

// From clip space to pixels (x and y) and depth 0 to 1 (z), and back.
void QelSSEMatrixClipToBuffer(QelSSEMatrix* out, const int32_t viewport[4]);
void QelSSEMatrixBufferToClip(QelSSEMatrix* out, const int32_t viewport[4]);
void QelBufferToClipPoint(float4* out, const int32_t viewport[4], const float4& point);
// The edges of the inner rectangle as fractions of the outer: left, right, top, bottom.
void QelNormalizedSubRect(float out[4], const QelRect& outer, const QelRect& inner);
// Where a point lies in the viewport; z is the depth, w is 1.
float4 QelSSEProjectPoint(const QelSSEMatrix& m, const int32_t viewport[4], const float4& point);

// Textures and reflections

// The identity when the slot has no texture or no usable scale and offset.
void QelComputeTextureMatrix(QelSSEMatrix* out, const QelTextureMatProp* map);
// `normal` has unit length.
void QelSSEMatrixReflection(QelSSEMatrix* out, const float4& point, const float4& normal);
void QelComputeReflectionTextureMatrix(QelSSEMatrix* out, const QelSSEMatrix& cameraModelview,
                                       const QelSSEMatrix& textureTransform);
void QelComputeUpReflectionTextureMatrix(QelSSEMatrix* out, const QelSSEMatrix& cameraModelview,
                                         uint32_t upAxis, const QelSSEMatrix* transform = nullptr);
// Throws a bare QelErrorCode (QEL_ERROR_RENDER_ABORTED) when the mirrored camera has no frame.
void QelComputeReflectedCameraModelviewMatrix(QelSSEMatrix* out,
                                              const QelSSEMatrix& cameraModelview,
                                              const float4& plane);
void QelSSEReflectPointInPlane(float4* out, const float4& point, const float4& plane);

// Planes

// Some point of the plane, and its unit normal. False when the plane has no normal.
bool QelSSEPlanePointNormal(float4* point, float4* normal, const float4& plane);
void QelSSEPlaneFromPointNormal(float4* plane, const float4& point, const float4& normal);
// False, and the plane unchanged, when the points lie on one line.
bool QelPlaneFromPoints(float4* plane, const float4& p0, const float4& p1, const float4& p2);

// Triangles

// In radians.
void QelSSETriangleAngles(float angles[3], const float4 triangle[3]);
void QelSSETriangleIncenter(float4* out, const float4 triangle[3]);
// Moves every edge outward by the margin. Stops at a corner without an angle.
void QelSSETriangleInflate(float4 out[3], const float4 triangle[3], float margin);

// The cross-section plane of the render state

// `corners` (four) and the matrices may be NULL. The plane is zero for an unknown alignment.
void QelComputeCrossSectionMatrix(float4* plane, float4* corners,
                                  const QelClipPlaneSettings& clipPlane, const QelBoundingBox9& box,
                                  QelSSEMatrix* matrix, QelSSEMatrix* rotation);
void QelComputeCrossSectionOffset(float4* out, const QelClipPlaneSettings& clipPlane);
void QelComputeCrossSectionOffsetVector(const QelBoundingBox9& box,
                                        const QelClipPlaneSettings& clipPlane, QelVector3* out);
// The way back: the `offsetPercent` that gives this offset vector, read off the component that the
// tilt accounts for. 0 for a box without extent and for an unknown alignment.
float QelCrossSectionOffsetPercent(const QelBoundingBox9& box,
                                   const QelClipPlaneSettings& clipPlane, const QelVector3& offset);
// The section of the box, grown beyond twice its size, as triangles; see
// QelFrustum::SliceWithPlane.
bool QelSSEBoxSliceWithPlane(float4* triangles, int* triangleCount, int capacity,
                             const float4& plane, const QelBoundingBox9& box,
                             float4* centroid = nullptr);
