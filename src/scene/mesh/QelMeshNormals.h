// The normals of faces, and the tangent frames that bump and normal maps need.
#pragma once

#include <cstdio>

#include "math/float4.h"
#include "records/QelMesh.h"
#include "records/engine/QelErrorCode.h"

class QelSkinTransformer;

// The unit normal of the face, whose corners `skin` places if it is given. False, and the z axis,
// when they lie on one line. Safe on several threads.
bool QelMeshComputeFaceNormalVector(float4* normal, const QelMesh& mesh, int32_t face,
                                    const QelSkinTransformer* skin = nullptr);

// The same, stored in the face.
bool QelMeshComputeFaceNormal(QelMesh* mesh, int32_t face);

// The directions in which u and v grow on a triangle face, not normalised; `reversed` takes the
// corners the other way round. Values that aren't finite count as 0.
void QelMeshComputeTriangleTangents(float4* tangent, float4* binormal, const QelMesh& mesh,
                                    int32_t face, bool reversed);

// Stores the face's frame at its vertices, where the last face wins, and sets values that aren't
// finite to 0 in the mesh. The arrays must exist. `report` receives a line for each corner.
void QelMeshComputeFaceTangents(QelMesh* mesh, int32_t face, FILE* report = nullptr);

// Makes the tangents, and the binormals if they are wanted, of a mesh with texture coordinates and
// one vertex stream. Error: QEL_ERROR_MEMORY.
void QelMeshComputeTangents(QelErrorCode* error, QelMesh* mesh, bool withBinormals);
