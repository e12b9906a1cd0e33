// Queries on the surface of a prepared mesh: ray hits, area, volume, inside or outside. Triangles
// are numbered by the mesh's triangle list. `skin` bends a mesh with bones; null uses the mesh as
// it is. What the library doesn't call is for clients.
#pragma once

#include <array>
#include <optional>

#include "math/float4.h"
#include "records/QelMesh.h"

class QelSkinTransformer;

// The intersection of a line with the triangle, which `matrix` places. Also finds hits behind the
// origin.
std::optional<float4> QelMeshIntersectRayTriangle(const QelMesh& mesh, int32_t triangle,
                                                  const QelMatrix& matrix, const float4& origin,
                                                  const float4& direction,
                                                  const QelSkinTransformer* skin = nullptr);

// The hit nearest to the origin: on the whole line, or only ahead.
enum class QelRayReach { Line, Ahead };
std::optional<float4> QelMeshIntersectRayNearest(const QelMesh& mesh, const QelMatrix& matrix,
                                                 const float4& origin, const float4& direction,
                                                 const QelSkinTransformer* skin = nullptr,
                                                 QelRayReach reach = QelRayReach::Line);

// The corners in scene space: through the mesh's object matrix, then through `matrix`. None if the
// triangle doesn't exist.
using QelTriangleCorners = std::array<QelVector3, 3>;
std::optional<QelTriangleCorners> QelMeshGetTriangleCorners(const QelMesh& mesh, int32_t triangle,
                                                            const QelMatrix& matrix);
bool QelNineFloatsEqual(const QelTriangleCorners& a, const QelTriangleCorners& b, double tolerance);

// In the space of the object matrix, from the first three corners of each face. The volume is
// positive if the faces of a closed mesh are counter-clockwise seen from outside.
float QelMeshComputeSurfaceArea(const QelMesh& mesh);
float QelMeshComputeSignedVolume(const QelMesh& mesh);

// For a closed mesh whose faces are counter-clockwise seen from outside. `point` is in the space of
// the object matrix.
bool QelMeshIsPointInside(const QelMesh& mesh, const QelVector3& point);
