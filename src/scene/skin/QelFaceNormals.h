// The normals of faces, as the mesh has them or as a pose bends them.
#pragma once

#include <optional>

#include "records/QelMesh.h"

class QelSkinTransformer;

// The unit normal of the face, whose corners `skin` places if it is given. None when they lie on
// one line. Safe on several threads.
std::optional<QelVector3> QelMeshComputeFaceNormalVector(const QelMesh& mesh, int32_t face,
                                                         const QelSkinTransformer* skin = nullptr);
