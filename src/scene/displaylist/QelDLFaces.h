// Scene-wide face ids: the faces of all meshes, numbered in walk order. Ground planes and hidden
// nodes count too. The face-id pictures and the hit tests speak in these numbers.
//
#pragma once

#include <optional>

#include "records/QelDisplayList.h"
#include "records/QelMesh.h"

// Where a face is.
struct QelDLFacePlace {
    QelDLNode* node;
    QelMesh* mesh;
    int32_t face; // in the mesh

    QelMeshFace& Face() const { return mesh->face[face]; }
};

// The face with the id, counting from the start node. Negative ids are invalid.
std::optional<QelDLFacePlace> QelDLFindFace(QelDLNode* start, int32_t faceId);

// Counts all faces except those of ground planes, up to the largest int32.
int32_t QelDLCountFaces(const QelDisplayList& displayList); // for clients

// Whether every mesh has its triangles.
bool QelDLValidateTriangles(const QelDisplayList& displayList); // for clients
