// Maps points of a picture or a texture to points of a surface, using barycentric weights. Points
// are (x, y, z, 1), texture coordinates (u, v, 0, 1).
#pragma once

#include <array>
#include <optional>
#include <span>

#include "math/float4.h"
#include "math/matrix/QelSSEMatrix.h"
#include "records/QelMesh.h"

class QelSkinTransformer;

using QelTriangle4 = std::array<float4, 3>;

// The weights of a point in the plane of the triangle, which add up to 1. None if the corners are
// collinear.
std::optional<QelVector3> QelComputeBarycentric(const QelTriangle4& triangle, const float4& point);

// The same in x and y only, for a triangle with an area there.
QelVector3 QelComputeBarycentric2D(const QelTriangle4& triangle, const float4& point);

// Projects the points into the picture: x to the right and y down, both from 0 to 1. w is the value
// before the division.
void QelProjectPointsToUnitSquare(const QelSSEMatrix& projection, std::span<float4> points);

// The weights of the face's first three corners for a point of the picture, corrected for
// perspective but not normalised. `skin` bends the face if given. None if the face doesn't exist.
std::optional<QelVector3> QelMeshComputeFaceBarycentric(const QelSSEMatrix& projection,
                                                        const QelMesh& mesh, int32_t face,
                                                        const float4& screenPoint,
                                                        const QelSkinTransformer* skin = nullptr);

// The corners of a triangle of the triangle list. Texture coordinates are transformed by the
// matrix, and a triangle completely outside the unit square is wrapped into it. None for bad
// indices.
std::optional<QelTriangle4> QelMeshGetTriangleUVs(
    const QelMesh& mesh, int32_t triangle,
    const QelSSEMatrix& textureMatrix = QelSSEMatrix::Identity());
std::optional<QelTriangle4> QelMeshGetTrianglePositions(const QelMesh& mesh, int32_t triangle);

// The surface point with the texture coordinate, on the plane of the triangle.
std::optional<float4> QelMeshUVToXYZ(const QelMesh& mesh, int32_t triangle, const float4& uv,
                                     const QelSSEMatrix& textureMatrix = QelSSEMatrix::Identity());

// The squared distance from the triangle's centre in the texture; none if the triangle is a single
// point there.
std::optional<float> QelMeshTriangleUVDistance(const QelMesh& mesh, int32_t triangle,
                                               const float4& uv);

// The surface point of an extrusion, using the triangle with the nearest centre. `materials` are
// the ids of the front's two materials, of which the one with faces is used; null means material 0.
// `matrixCount` is the number of the extrusion's texture matrices; if it is 0, `materials` is
// ignored. For clients.
std::optional<float4> QelMeshDrevaneUVToXYZ(const QelMesh& mesh, const float4& uv,
                                            const int32_t materials[2], int32_t matrixCount);
