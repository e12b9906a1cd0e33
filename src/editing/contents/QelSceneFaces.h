// Scene face ids number the faces of all meshes in list order. Also defines the sort orders of
// faces and names.
#pragma once

#include <optional>

#include "records/QelScene.h"

// Where a face is.
struct QelSceneFacePlace {
    QelMesh* mesh;
    int meshIndex; // in the list
    int face;      // in the mesh

    QelMeshFace& Face() const { return mesh->face[face]; }
};

// None past the last face.
std::optional<QelSceneFacePlace> QelSceneFindFace(const QelScene& scene, uint32_t faceId);

bool QelFaceMaterialLess(const QelMeshFace& a, const QelMeshFace& b);
bool QelNameLess(const char* a, const char* b);
