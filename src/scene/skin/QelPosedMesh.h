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

// The vertices of a face's corners. None if the host hasn't delivered them.
inline std::span<const uint32_t> QelCornersOf(const QelMeshFace& face) {
    if (!face.points || face.numPoints < 1) return {};
    return {face.points, size_t(face.numPoints)};
}
