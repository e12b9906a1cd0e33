// From points of a picture or a texture to points of a surface, by the weights of a triangle's
// corners. Points are (x, y, z, 1), texture coordinates (u, v, 0, 1).
#pragma once

#include <array>
#include <optional>
#include <span>

#include "math/float4.h"
#include "math/matrix/QelSSEMatrix.h"
#include "records/QelMesh.h"

class QelSkinTransformer;

using QelTriangle4 = std::array<float4, 3>;

// The weights of a point in the plane of the triangle; they add up to 1. None when the corners lie
// on one line.
std::optional<QelVector3> QelComputeBarycentric(const QelTriangle4& triangle, const float4& point);

// The same on x and y only, for a triangle that has an area there.
QelVector3 QelComputeBarycentric2D(const QelTriangle4& triangle, const float4& point);

// Projects the points into the picture: x runs to the right and y down, both from 0 to 1. w keeps
// its value from before the division.
void QelProjectPointsToUnitSquare(const QelSSEMatrix& projection, std::span<float4> points);

// The weights of the face's first three corners for a point of the picture, corrected for
// perspective but not normalised. `skin` bends the face if it is given. None for a face that
// doesn't exist.
std::optional<QelVector3> QelMeshComputeFaceBarycentric(const QelSSEMatrix& projection,
                                                        const QelMesh& mesh, int32_t face,
                                                        const float4& screenPoint,
                                                        const QelSkinTransformer* skin = nullptr);

// The corners of a triangle of the triangle list. Texture coordinates go through the matrix; a
// triangle that lies wholly outside the unit square is wrapped into it. None for bad indices.
std::optional<QelTriangle4> QelMeshGetTriangleUVs(
    const QelMesh& mesh, int32_t triangle,
    const QelSSEMatrix& textureMatrix = QelSSEMatrix::Identity());
std::optional<QelTriangle4> QelMeshGetTrianglePositions(const QelMesh& mesh, int32_t triangle);

// The surface point with the texture coordinate, on the plane of the triangle.
std::optional<float4> QelMeshUVToXYZ(const QelMesh& mesh, int32_t triangle, const float4& uv,
                                     const QelSSEMatrix& textureMatrix = QelSSEMatrix::Identity());

// The squared distance in the texture from the triangle's middle; none for a triangle that is only
// a point there.
std::optional<float> QelMeshTriangleUVDistance(const QelMesh& mesh, int32_t triangle,
                                               const float4& uv);

// The surface point of an extrusion, through the triangle whose middle is nearest. `materials`
// holds the ids of the front's two materials, of which the one with faces counts; null stands for
// material 0. `matrixCount` is that of the extrusion's texture matrices; with 0, `materials`
// doesn't count.
std::optional<float4> QelMeshDrevaneUVToXYZ(const QelMesh& mesh, const float4& uv,
                                            const int32_t materials[2], int32_t matrixCount);
