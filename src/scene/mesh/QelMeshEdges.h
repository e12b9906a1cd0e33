// The edges of a triangle mesh, for wireframes, creases and painting across texture seams.
//
// Edges connect positions, not vertices, so triangles on both sides of a texture seam still share
// their edge. The host may supply edges (edgesSupplied); an invalid index in them counts as no
// edge.
#pragma once

#include "records/QelMesh.h"

// Rebuilds all edges. Only triangles with three different positions get edges. Throws qel_exception
// without memory; the mesh has no edges then.
void QelBuildMeshEdges(QelMesh* mesh);

// Builds the edges in the same way unless the host supplied them, and marks those on texture seams
// and borders.
void QelMeshFlagUVSeamEdges(QelMesh* mesh);

// Marks seams and borders on the existing edges.
void QelMeshMarkUVSeams(QelMesh* mesh);

// Measures the angles at the existing edges again, after the normals of the faces have changed.
void QelMeshMeasureCreases(QelMesh* mesh);

// Null if there is no such half-edge.
const QelMeshHalfEdge* QelMeshGetHalfEdge(const QelMesh& mesh, uint32_t halfEdge);
const QelMeshHalfEdge* QelMeshGetOppositeHalfEdge(const QelMesh& mesh, uint32_t halfEdge);
const QelMeshHalfEdge* QelMeshGetTwinHalfEdge(const QelMesh& mesh, const QelMeshHalfEdge& halfEdge);

// The number of faces along the edge.
inline int QelMeshEdgeHalfCount(const QelMeshEdge& edge) {
    return (edge.side[0].present != 0) + (edge.side[1].present != 0);
}
