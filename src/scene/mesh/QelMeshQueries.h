// Questions about the surface of a prepared mesh: where a ray hits it, how large it is, what lies
// inside. Triangles are counted along the mesh's triangle list. A mesh with bones is seen as `skin`
// bends it; null stands for the mesh as it is.
#pragma once

#include <array>
#include <optional>

#include "math/float4.h"
#include "records/QelMesh.h"

class QelSkinTransformer;

// Where the line meets the triangle, which `matrix` places. It goes both ways from the origin.
std::optional<float4> QelMeshIntersectRayTriangle(const QelMesh& mesh, int32_t triangle,
                                                  const QelMatrix& matrix, const float4& origin,
                                                  const float4& direction,
                                                  const QelSkinTransformer* skin = nullptr);

// The hit that is nearest to the origin: on the whole line, or only ahead.
enum class QelRayReach { Line, Ahead };
std::optional<float4> QelMeshIntersectRayNearest(const QelMesh& mesh, const QelMatrix& matrix,
                                                 const float4& origin, const float4& direction,
                                                 const QelSkinTransformer* skin = nullptr,
                                                 QelRayReach reach = QelRayReach::Line);

// The corners in scene space: through the mesh's object matrix, then through `matrix`. None for a
// triangle that doesn't exist.
using QelTriangleCorners = std::array<QelVector3, 3>;
std::optional<QelTriangleCorners> QelMeshGetTriangleCorners(const QelMesh& mesh, int32_t triangle,
                                                            const QelMatrix& matrix);
bool QelNineFloatsEqual(const QelTriangleCorners& a, const QelTriangleCorners& b, double tolerance);

// In the space of the object matrix, from the first three corners of each face. The volume is
// positive when the faces of a closed mesh run counter-clockwise seen from outside.
float QelMeshComputeSurfaceArea(const QelMesh& mesh);
float QelMeshComputeSignedVolume(const QelMesh& mesh);

// For a closed mesh whose faces run counter-clockwise seen from outside. `point` is in the space of
// the object matrix.
bool QelMeshIsPointInside(const QelMesh& mesh, const QelVector3& point);
