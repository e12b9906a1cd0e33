// The face normals of a mesh, and the tangent frames that bump and normal maps need.
#pragma once

#include <cstdio>

#include "math/QelVector.h"
#include "records/QelMesh.h"

// Stores the face's unit normal in it. False, with the z axis, for a face whose corners lie on one
// line.
bool QelMeshComputeFaceNormal(QelMesh* mesh, int32_t face);

// The directions in which u and v grow on a triangle face; `reversed` takes the corners the other
// way round. Values that aren't finite count as 0.
QelTangents QelMeshComputeTriangleTangents(const QelMesh& mesh, int32_t face, bool reversed);

// Stores the face's frame at its vertices, where the last face wins, and sets values that aren't
// finite to 0 in the mesh. The arrays must exist. `report` receives a line for each corner.
void QelMeshComputeFaceTangents(QelMesh* mesh, int32_t face, FILE* report = nullptr);

// Makes the tangents, and the binormals if they are wanted, of a mesh with texture coordinates and
// one vertex stream. Throws qel_exception without memory.
void QelMeshComputeTangents(QelMesh* mesh, bool withBinormals);
