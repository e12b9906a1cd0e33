// The normals of faces, unchanged or bent by a pose.
#pragma once

#include <optional>

#include "records/QelMesh.h"

class QelSkinTransformer;

// The face's unit normal; `skin` places its corners if given. None if they are collinear. Safe on
// several threads.
std::optional<QelVector3> QelMeshComputeFaceNormalVector(const QelMesh& mesh, int32_t face,
                                                         const QelSkinTransformer* skin = nullptr);
