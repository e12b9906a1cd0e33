// Cuts a part of a mesh away.
#pragma once

#include "math/matrix/QelMatrix.h"
#include "records/QelMesh.h"
#include "scene/section/QelSplitTriangle.h"

// Leaves what lies on one side of a plane of the world. `toWorld` places the mesh. The result is
// prepared anew and stays open where it was cut; it has no bones and no vertex colours.
// False, and the mesh as it was, when nothing would be left, for a mesh that isn't made of
// triangles, and without memory.
bool QelClipMesh(QelMesh* mesh, const QelSSEMatrix& toWorld, const float4& plane,
                 QelPlaneSide kept);
