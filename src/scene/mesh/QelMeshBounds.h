// How large a mesh is.
#pragma once

#include "records/QelDisplayList.h"
#include "records/QelMesh.h"

// Measures the positions, as they are and in scene space: through `matrix`, or else through the
// mesh's own object matrix. Stores both boxes in the mesh, or only the second in `out` if that is
// given. With bones and a pose, the box of the skinned mesh goes into `bbox` and `out`. Nothing
// happens without positions. Throws qel_exception when a pose needs memory that isn't there.
void QelMeshComputeBoundingBox(QelMesh* mesh, const QelMatrix* matrix = nullptr,
                               const QelDLBoneInformation* pose = nullptr,
                               QelBoundingBox9* out = nullptr);

// The mean of the transformed centres of all meshes in the list; the origin for an empty list.
QelVector3 QelMeshListComputeCenter(const QelMesh* firstMesh, const QelMatrix& matrix);
