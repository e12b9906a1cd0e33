// From points of a picture or a texture to points of a surface, by the weights of a triangle's
// corners.
#pragma once

#include "math/float4.h"
#include "math/matrix/QelSSEMatrix.h"
#include "records/QelMesh.h"

// The weights of a point in the plane of the triangle; they add up to 1. False when the corners lie
// on one line.
bool QelComputeBarycentric(const float4 triangle[3], const float4& point, float weights[3]);

// The same on x and y only, for a triangle that has an area there.
void QelComputeBarycentric2D(float weights[3], const float4 triangle[3], const float4& point);

// Projects points by a * b into the picture: x runs to the right and y down, both from 0 to 1. w
// keeps its value from before the division. `out` may be `points`.
void QelProjectPointsToUnitSquare(float4* out, const QelSSEMatrix& a, const QelSSEMatrix& b,
                                  const float4* points, int count);

// The weights of the face's first three corners for a point of the picture, corrected for
// perspective but not normalised. The active skin transformer bends the face. False for a face that
// doesn't exist.
bool QelMeshComputeFaceBarycentric(float4* weights, const QelSSEMatrix& a, const QelSSEMatrix& b,
                                   const QelMesh& mesh, int32_t face, const float4& screenPoint);

// The corners of a triangle of the triangle list. Texture coordinates go through the matrix; a
// triangle that lies wholly outside the unit square is wrapped into it. False for bad indices.
bool QelMeshGetTriangleUVs(float4 corners[3], const QelMesh* mesh, int32_t triangle,
                           const QelSSEMatrix& textureMatrix);
bool QelMeshGetTrianglePositions(float4 corners[3], const QelMesh* mesh, int32_t triangle);

// The surface point with the texture coordinate, on the plane of the triangle.
bool QelMeshUVToXYZ(float4* xyz, const QelMesh& mesh, int32_t triangle, const float4& uv,
                    const QelSSEMatrix& textureMatrix);

// The same without a texture matrix. `distance`, when asked for, is the squared distance in the
// texture from the triangle's middle; without `compute` that is all, and the answer is false.
bool QelMeshTriangleUVToXYZ(const QelMesh& mesh, int32_t triangle, const float4& uv, float4* xyz,
                            float* distance, bool compute);

// The same on an extrusion, through the triangle whose middle is nearest. `materials` holds the ids
// of the front's two materials, of which the one with faces counts; null stands for material 0.
// `matrixCount` is that of the extrusion's texture matrices; with 0, `materials` doesn't count.
bool QelMeshDrevaneUVToXYZ(const QelMesh& mesh, const float4& uv, float4* xyz,
                           const int32_t materials[2], int32_t matrixCount);
