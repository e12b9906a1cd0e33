// Cuts a part of a mesh away.
#pragma once

#include "editing/section/QelSplitTriangle.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelMesh.h"

// Keeps the part of a mesh on one side of a plane in world space. `toWorld` places the mesh. The
// result is prepared again and open where it was cut; it has no bones or vertex colours.
//
// False, with the mesh unchanged, if nothing would be left, if the mesh isn't triangulated, or
// without memory.
bool QelClipMesh(QelMesh* mesh, const QelSSEMatrix& toWorld, const float4& plane,
                 QelPlaneSide kept);
