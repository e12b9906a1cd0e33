// The edges of a triangle mesh, for wireframes, creases and painting across texture seams.
//
// Edges join positions, not vertices: where a texture seam has split a position, the triangles on
// both sides still share their edge. Edges may come from the host (edgesSupplied), so every index
// is checked before it is followed: one that leads nowhere counts as none.
#pragma once

#include "records/QelMesh.h"

// Makes all edges anew. Only triangles get edges, and only those with three different positions.
// Throws qel_exception without memory; the mesh has no edges then.
void QelBuildMeshEdges(QelMesh* mesh);

// Makes the edges in the same way, unless the host has supplied them, and marks those on texture
// seams and borders.
void QelMeshFlagUVSeamEdges(QelMesh* mesh);

// Only marks them, on the edges that the mesh has.
void QelMeshMarkUVSeams(QelMesh* mesh);

// Null for no half-edge and for a side that doesn't exist.
const QelMeshHalfEdge* QelMeshGetHalfEdge(const QelMesh& mesh, uint32_t halfEdge);
const QelMeshHalfEdge* QelMeshGetOppositeHalfEdge(const QelMesh& mesh, uint32_t halfEdge);
const QelMeshHalfEdge* QelMeshGetTwinHalfEdge(const QelMesh& mesh, const QelMeshHalfEdge& halfEdge);

// The number of faces along the edge.
inline int QelMeshEdgeHalfCount(const QelMeshEdge& edge) {
    return (edge.side[0].present != 0) + (edge.side[1].present != 0);
}
