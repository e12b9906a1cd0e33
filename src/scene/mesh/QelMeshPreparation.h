// Makes a mesh ready to be drawn: triangles instead of polygons, one index for all streams,
// normals, tangents and edges.
#pragma once

#include "records/QelMesh.h"
#include "records/engine/QelErrorCode.h"
#include "scene/mesh/QelMeshStreams.h"

// Prepares a mesh in place; null is fine. The counters run on over several meshes: one numbers the
// meshes without a name, the other holds the triangles of the last mesh after the call. Indices of
// faces are brought into range, materials below `materialCount`. `triangulate` turns polygons into
// triangles, `merge` makes one vertex stream with tangents, `weld` finds positions that coincide.
// Edges are the sign that a mesh is prepared: after an error it has none but those of the host.
void QelPrepareMesh(QelErrorCode* error, QelMesh* mesh, int32_t* nameCounter,
                    int32_t* triangleCounter, int32_t materialCount, bool triangulate, bool merge,
                    bool weld);
