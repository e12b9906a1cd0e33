// The vertex streams of a mesh. Meshes arrive with separate indices for positions, normals, texture
// coordinates and attributes; drawing needs one index for all.
#pragma once

#include "records/QelMesh.h"
#include "scene/mesh/QelMeshTriangulation.h"

// Brings the indices of all corners into the range of the mesh's arrays, for hosts that deliver
// others. Throws qel_exception without memory.
void QelMeshClampIndices(QelMesh* mesh);

// Creates one vertex for each combination of position, normal, texture coordinate and attribute
// that a corner uses, and the triangle list. Afterwards `positionIDs` tell which vertices share a
// position. A mesh with only positions is unchanged. Indices must be in range. Throws qel_exception
// without memory; the mesh then keeps its streams, or has the new ones without the triangle list.
void QelMeshUnifyStreams(QelMesh* mesh, QelWinding winding = QelWinding::FollowsNormals);

// Replaces at most one texture coordinate by (0, 0) for each vertex; all corners use the first.
// Throws qel_exception without memory.
void QelMeshCreateDefaultTexCoords(QelMesh* mesh);
