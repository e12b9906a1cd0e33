// Finds positions that coincide and notes them in the mesh's positionIDs, so that vertices which
// the host repeats for every face count as one point of the surface. Moves and merges nothing.
#pragma once

#include "records/QelMesh.h"

class QelMeshVertexWelder {
public:
    // Measures the mesh's boxes too. False when positionIDs can't be allocated.
    bool Weld(QelMesh* mesh);

private:
    QelMesh* fMesh = nullptr;
    double fRadius = 1e-7;
};
