// Finds positions that coincide and notes them in the mesh's positionIDs, so that vertices which
// the host repeats for every face count as one point of the surface. Moves and merges nothing.
#pragma once

#include "records/QelMesh.h"

class QelMeshVertexWelder {
public:
    // Gives each position the lowest index within the radius that isn't welded itself. Without such
    // pairs the mesh keeps the positionIDs that it has. Measures the mesh's boxes too. Throws
    // qel_exception without memory; the positionIDs then stay as they are.
    void Weld(QelMesh* mesh);

private:
    static constexpr double kRadius = 1e-7;
};
