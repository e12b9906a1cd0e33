// Scene face ids count the faces of all meshes in list order. Also the orders that faces and names
// are sorted in.
#pragma once

#include "records/QelScene.h"

// The face's index in its mesh and the mesh's index in the list. Past the last face: 0 and the last
// mesh.
int QelSceneFaceIdToLocalFace(const QelScene& scene, uint32_t faceId, int* meshIndex);

// Null past the last face.
QelMeshFace* QelSceneGetFaceByFaceId(const QelScene& scene, uint32_t faceId, int* meshIndex);

// Retired: faces are numbered by the display list now. Every call is logged.
QelMesh* QelGetMeshPointerFromFaceID(const QelScene& scene, uint32_t faceId);

bool QelFaceMaterialLess(const QelMeshFace& a, const QelMeshFace& b);
int QelCompareFaceMaterial(const QelMeshFace& a, const QelMeshFace& b);
bool QelNameLess(const char* a, const char* b);
