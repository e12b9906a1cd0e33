// How large a mesh is. Meshes with bones are measured in their pose, when there is one.
#pragma once

#include "records/QelDisplayList.h"
#include "records/QelMesh.h"

// The box around the positions in the space of the matrix; the empty box without positions. Throws
// qel_exception when a pose needs memory that isn't there.
QelBoundingBox9 QelMeshMeasure(const QelMesh& mesh, const QelMatrix& matrix,
                               const QelDLBoneInformation* pose = nullptr);

// Stores the boxes around the positions, as they are and in scene space: through `matrix`, or else
// through the mesh's own object matrix. A pose changes the second one only. Nothing happens without
// positions.
void QelMeshComputeBoundingBox(QelMesh* mesh, const QelMatrix* matrix = nullptr,
                               const QelDLBoneInformation* pose = nullptr);

// The mean of the transformed centres of all meshes in the list; the origin for an empty list.
QelVector3 QelMeshListComputeCenter(const QelMesh* firstMesh, const QelMatrix& matrix);
