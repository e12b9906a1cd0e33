// Meshes: making and releasing them, adding to their arrays, reading single elements.
#pragma once

#include <span>

#include "math/float4.h"
#include "records/QelMesh.h"

// A mesh with room for the given numbers of elements; faces are zeroed, the other arrays are not.
// Null without memory. Release with QelKillMesh, then QelMemoryFree.
QelMesh* QelCreateMesh(const char* name, int vertices, int faces, int textures, int normals,
                       int auxCount, int attributes);

// Releases everything that the mesh owns, not the record itself. The host must have taken its
// extrusion data away before.
void QelKillMesh(QelMesh* mesh);

// Whether the mesh is an instance without positions of its own, which shows those of its source.
bool QelMeshIsBorrowed(const QelMesh& mesh);

// The positions that the mesh shows.
std::span<const QelVector3> QelMeshGetPositions(const QelMesh& mesh);

// The host may count elements that it hasn't delivered. Without their array there are none.
void QelMeshDropMissingStreams(QelMesh* mesh);

// Releases a face's index arrays, each once though they may be shared, and its triangles.
void QelMeshReleaseFaceArrays(QelMeshFace* face);

// Append one element; false without memory, the mesh is then unchanged. The record keeps no
// capacity: the caller does, starts with the number of elements it expects, and passes the same
// variable each time.
bool QelMeshAddVertex(QelMesh* mesh, const QelVector3& vertex, int32_t* capacity);
bool QelMeshAddNormal(QelMesh* mesh, const QelVector3& normal, int32_t* capacity);
bool QelMeshAddTexCoord(QelMesh* mesh, const QelVector2& texCoord, int32_t* capacity);
// The mesh takes over the face's index arrays.
bool QelMeshAddFace(QelMesh* mesh, const QelMeshFace& face, int32_t* capacity);

// (x, y, z, 1), (x, y, z, 0) and (u, v, 0, 1); (0, 0, 0, 1) without a mesh or array. The index must
// be valid.
float4 QelMeshGetVertex4(const QelMesh* mesh, int index);
float4 QelMeshGetNormal4(const QelMesh* mesh, int index);
float4 QelMeshGetTexCoord4(const QelMesh* mesh, int index);

// Bytes of a vertex buffer with all streams and of the triangles' indices.
uint64_t QelMeshGetVertexBufferSize(const QelMesh* mesh);

// The corners of all faces together.
int QelMeshCountFacePoints(const QelMesh& mesh);

// Frees the edges and leaves every face without half-edges.
void QelMeshReleaseEdges(QelMesh* mesh);
