// Scene-wide face ids: the faces of all meshes, numbered in walk order. Ground planes and hidden
// nodes count too. The face-id pictures and the hit tests speak in these numbers.
//
// Ids are signed. A negative one gives the first mesh and a negative local index: test the id
// before using the answer.
#pragma once

#include "records/QelDisplayList.h"
#include "records/QelMesh.h"

// The mesh with the face, or null. Each output may be null.
QelMesh* QelGetMeshPointerFromFaceIDDL(const QelDisplayList* displayList, int32_t faceId,
                                       int32_t* localFace, QelMatrix* matrix, QelDLNode** node);

// The same from any node on. `offset` is the id of the next face, and afterwards that of the first
// face of the mesh that was found. `matrix` and `node` may be null.
QelMesh* QelDLFindMeshByFaceID(QelDLNode* start, int32_t* offset, int32_t faceId, QelMatrix* matrix,
                               QelDLNode** node);

// The face itself, or null. `meshCounter` grows by the geometry nodes before the face.
QelMeshFace* QelDLGetFaceFromFaceID(QelDLNode* start, int32_t faceId, int32_t* offset,
                                    int32_t* meshCounter, QelMesh** mesh);

// All faces but those of ground planes; the largest int32 when there are more.
int32_t QelDLCountFaces(const QelDisplayList& displayList);

// Whether every mesh has its triangles.
bool QelDLValidateTriangles(const QelDisplayList& displayList);
