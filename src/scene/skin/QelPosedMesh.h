// A mesh as its display-list node shows it: bent by its bones, or as it is.
#pragma once

#include <span>

#include "scene/skin/QelSkinTransformer.h"

class QelPosedMesh {
public:
    // The mesh must outlive this: what doesn't bend is read in place.
    QelPosedMesh(const QelMesh& mesh, const QelDLNode* node);

    // Empty where the host counts elements but hasn't delivered them.
    std::span<const QelVector3> places, normals, tangents, binormals;

private:
    const QelSkinTransformer fSkin; // has the bent arrays
};
