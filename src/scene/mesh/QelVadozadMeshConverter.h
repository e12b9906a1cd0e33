#pragma once

#include "grids/QelGrid3DGeom.h"
#include "records/QelMesh.h"

// Appends the surface on which the grid's field is 0 to a mesh, in world space. Values below 0 are
// inside. False without memory; the mesh then has the part that was finished.
bool QelVadozadConvertToMesh(QelGrid3DGeom* grid, QelMesh* mesh);
