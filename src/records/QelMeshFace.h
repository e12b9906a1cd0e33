// A polygon of a mesh. Each corner has an index into every stream of the mesh.
//
// `normals`, `attributes` and `textures` may be the same pointer as `points`: compare before
// freeing or writing.
#pragma once

#include "records/QelTypes.h"

constexpr uint32_t kQelFaceShown = 0x40;  // flags: the face is drawn
constexpr uint32_t kQelNewFaceFlags = 87; // what a new face starts with; it is shown

struct QelMeshFace {
    int32_t numPoints; // corners
    uint8_t pad4[4];
    uint32_t* points; // corner -> QelMesh::vertex
    uint32_t flags;
    uint32_t host20;
    int32_t materialID; // index into the material list of the scene or display list
    uint8_t pad28[4];
    uint32_t* normals;           // corner -> QelMesh::normal
    uint32_t* attributes;        // corner -> QelMesh::attribute
    uint32_t* textures;          // corner -> QelMesh::texture
    uint32_t halfEdgeIndexes[3]; // sides 0-1, 1-2, 2-0 of a triangle; see QelMeshEdge.h
    QelVector3 faceNormal;
    uint8_t host80[4];
    uint32_t numTriangles;     // 0: the face itself is the triangle
    uint32_t* triangleCorners; // three corner numbers per triangle, below numPoints
};

QEL_RECORD_SIZE(QelMeshFace, 96);
QEL_RECORD_OFFSET(QelMeshFace, numPoints, 0);
QEL_RECORD_OFFSET(QelMeshFace, points, 8);
QEL_RECORD_OFFSET(QelMeshFace, flags, 16);
QEL_RECORD_OFFSET(QelMeshFace, host20, 20);
QEL_RECORD_OFFSET(QelMeshFace, materialID, 24);
QEL_RECORD_OFFSET(QelMeshFace, normals, 32);
QEL_RECORD_OFFSET(QelMeshFace, attributes, 40);
QEL_RECORD_OFFSET(QelMeshFace, textures, 48);
QEL_RECORD_OFFSET(QelMeshFace, halfEdgeIndexes, 56);
QEL_RECORD_OFFSET(QelMeshFace, faceNormal, 68);
QEL_RECORD_OFFSET(QelMeshFace, numTriangles, 84);
QEL_RECORD_OFFSET(QelMeshFace, triangleCorners, 88);
