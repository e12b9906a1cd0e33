// The corner streams of a mesh. A mesh comes with separate indices into its positions, normals,
// texture coordinates and attributes; drawing needs one index for all.
#pragma once

#include "records/QelMesh.h"
#include "scene/mesh/QelMeshTriangulation.h"

// Makes one vertex for each combination of position, normal, texture coordinate and attribute that
// a corner has, and the triangle list. `positionIDs` tell afterwards which vertices came from one
// position. A mesh with positions alone stays as it is. Indices must be in range. Throws
// qel_exception without memory; the mesh keeps its streams then, or has the new ones without the
// triangle list.
void QelMeshUnifyStreams(QelMesh* mesh, QelWinding winding = QelWinding::FollowsNormals);

// Gives a mesh with at most one texture coordinate one (0, 0) for each vertex; all corners use the
// first. Throws qel_exception without memory.
void QelMeshCreateDefaultTexCoords(QelMesh* mesh);
