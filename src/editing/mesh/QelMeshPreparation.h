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

// Prepares a mesh in place. Ignores null and instances. Face indices are clamped to their range.
// Edges mark a prepared mesh: after an error only the host's own edges are left. Throws
// qel_exception: QEL_ERROR_BAD_DATA for a mesh without positions, QEL_ERROR_MEMORY,
// QEL_ERROR_RENDER_ABORTED for a face with fewer than three corners.
void QelPrepareMesh(QelMesh* mesh, const QelMeshPreparation& wanted);
