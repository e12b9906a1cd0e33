#pragma once

#include "grids/QelGrid3DGeom.h"
#include "records/QelMesh.h"

// Appends the surface where the grid's field is 0 to a mesh, in world space. Values below 0 are
// inside. False without memory; the mesh then has the finished part.
bool QelVadozadConvertToMesh(QelGrid3DGeom* grid, QelMesh* mesh);
