// Makes a mesh ready to be drawn: triangles instead of polygons, one index for all streams,
// normals, tangents and edges.
#pragma once

#include "records/QelMesh.h"

struct QelMeshPreparation {
    int32_t materialCount = 1; // the faces' material ids are brought below it
    bool triangulate = true;   // cuts polygons anew, also those that bring their triangles along
    bool merge = true;         // makes one vertex stream with tangents
    bool weld = true;          // finds positions that coincide
};

// Prepares a mesh in place; null is fine, and so is an instance, which has nothing to prepare.
// Indices of faces are brought into range. Edges are the sign that a mesh is prepared: after an
// error it has none but those of the host. Throws qel_exception: QEL_ERROR_BAD_DATA for a mesh
// without positions, QEL_ERROR_MEMORY, QEL_ERROR_RENDER_ABORTED for a face with fewer than three
// corners.
void QelPrepareMesh(QelMesh* mesh, const QelMeshPreparation& wanted);
