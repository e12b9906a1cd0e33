// Measures meshes. Meshes with bones are measured in their pose if they have one.
#pragma once

#include "records/QelDisplayList.h"
#include "records/QelMesh.h"

// The box around the positions in the space of the matrix; empty without positions. Throws
// qel_exception if a pose needs more memory than there is.
QelBoundingBox9 QelMeshMeasure(const QelMesh& mesh, const QelMatrix& matrix,
                               const QelDLBoneInformation* pose = nullptr);

// Stores the boxes around the positions, untransformed and in scene space: through `matrix` or else
// the mesh's own object matrix. A pose only changes the second one. Does nothing without positions.
void QelMeshComputeBoundingBox(QelMesh* mesh, const QelMatrix* matrix = nullptr,
                               const QelDLBoneInformation* pose = nullptr);

// The mean of the transformed centres of all meshes with an extent. The transformed origin if there
// are none, since a host may have measured only the scene.
QelVector3 QelMeshListComputeCenter(const QelMesh* firstMesh, const QelMatrix& matrix);
