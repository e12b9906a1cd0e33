// Face normals, and the tangent frames for bump and normal maps.
#pragma once

#include <cstdio>

#include "math/QelVector.h"
#include "records/QelMesh.h"

// Stores the face's unit normal. False, with the z axis as the normal, if its corners are
// collinear.
bool QelMeshComputeFaceNormal(QelMesh* mesh, int32_t face);

// The directions in which u and v grow on a triangle face; `reversed` uses the opposite winding.
// Values that aren't finite count as 0.
QelTangents QelMeshComputeTriangleTangents(const QelMesh& mesh, int32_t face, bool reversed);

// Stores the face's frame at its vertices, where the last face wins, and replaces values of the
// mesh that aren't finite by 0. The arrays must exist. `report` gets a line for each corner.
void QelMeshComputeFaceTangents(QelMesh* mesh, int32_t face, FILE* report = nullptr);

// Creates the tangents, and on request the binormals, of a mesh with texture coordinates and one
// vertex stream. Throws qel_exception without memory.
void QelMeshComputeTangents(QelMesh* mesh, bool withBinormals);
