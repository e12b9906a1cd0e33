// Finds positions that coincide and records them in the mesh's positionIDs, so that vertices which
// the host repeats for every face count as one point of the surface. Doesn't move or merge
// anything.
#pragma once

#include "records/QelMesh.h"

class QelMeshVertexWelder {
public:
    // Assigns to each position the lowest unwelded index within the radius. Without such pairs the
    // mesh keeps its positionIDs. Also measures the mesh's boxes. Throws qel_exception without
    // memory; the positionIDs are unchanged then.
    void Weld(QelMesh* mesh);

private:
    static constexpr double kRadius = 1e-7;
};
