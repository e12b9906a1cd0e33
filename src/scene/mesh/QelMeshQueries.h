// Questions about the surface of a prepared mesh: where a ray hits it, how large it is, what lies
// inside. Triangles are counted along the mesh's triangle list.
#pragma once

#include "math/float4.h"
#include "records/QelMesh.h"

// Where the ray meets the triangle, which `matrix` places and the active skin transformer bends.
// The ray goes both ways. False when it misses.
bool QelMeshIntersectRayTriangle(const QelMesh& mesh, int32_t triangle, const QelMatrix& matrix,
                                 const float4& origin, const float4& direction, float4* hit);

// The hit that is nearest to the origin.
bool QelMeshIntersectRayNearest(const QelMesh& mesh, const QelMatrix& matrix, const float4& origin,
                                const float4& direction, float4* hit);

// The corners in scene space: through the mesh's object matrix, then through `matrix`. False, and
// zeros, for a triangle that doesn't exist.
bool QelMeshGetTriangleCorners(const QelMesh& mesh, int32_t triangle, const QelMatrix& matrix,
                               float corners[9]);
bool QelNineFloatsEqual(const float a[9], const float b[9], double tolerance);

// In the space of the object matrix, from the first three corners of each face. The volume is
// positive when the faces of a closed mesh run counter-clockwise seen from outside.
float QelMeshComputeSurfaceArea(const QelMesh& mesh);
float QelMeshComputeSignedVolume(const QelMesh& mesh);

// For a closed mesh whose faces run counter-clockwise seen from outside. `point` is in the space of
// the object matrix.
bool QelMeshIsPointInside(const QelMesh& mesh, const float4& point);
