// Parts of a large mesh that can be left out of a picture that doesn't show them.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "math/shapes/QelSSEBoundingBox.h"
#include "records/QelMesh.h"

struct QelFaceBlock {
    int firstFace = 0, endFace = 0;
    size_t firstTriangle = 0; // in the mesh's list
    QelSSEBoundingBox box;
};

// Those of one mesh.
class QelFaceBlocks {
public:
    // All faces in their order, found anew if the mesh has other arrays now. None for a mesh that
    // was never prepared.
    std::span<const QelFaceBlock> Get(const QelMesh& mesh);
    void Clear() { *this = {}; } // its vertices have moved

private:
    std::array<const void*, 3> fArrays = {};
    std::array<int32_t, 3> fCounts = {};
    std::vector<QelFaceBlock> fBlocks;
};
