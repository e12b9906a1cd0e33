// Creates and releases meshes, appends to their arrays and reads single elements.
#pragma once

#include <span>

#include "math/float4.h"
#include "records/QelMesh.h"

// A mesh with room for the given numbers of elements. Faces are zeroed, other arrays undefined.
// Null without memory. Release it with QelKillMesh, then QelMemoryFree.
QelMesh* QelCreateMesh(const char* name, int vertices, int faces, int textures, int normals,
                       int auxCount, int attributes);

// Releases everything that the mesh owns, but not the record. The host must have removed its
// extrusion data before.
void QelKillMesh(QelMesh* mesh);

// Whether the mesh is an instance that uses the positions of its source.
bool QelMeshIsBorrowed(const QelMesh& mesh);

// Whether the mesh stands for a volume, which its faces are slices of. Only 1 marks one.
inline bool QelMeshIsVolume(const QelMesh& mesh) { return mesh.isVolume == 1; }

// The mesh's own positions, or those of its source.
std::span<const QelVector3> QelMeshGetPositions(const QelMesh& mesh);

// The mesh's own faces. None if the host counts them but hasn't delivered them.
std::span<QelMeshFace> QelMeshGetFaces(const QelMesh& mesh);
bool QelMeshHasFace(const QelMesh& mesh, int32_t face);

// Whether the mesh has a vertex of that number. None if its count is damaged.
inline bool QelMeshHasVertex(const QelMesh& mesh, uint32_t vertex) {
    return int64_t(vertex) < mesh.vertices;
}

// The vertices of a face's corners. None if the host hasn't delivered them.
inline std::span<const uint32_t> QelCornersOf(const QelMeshFace& face) {
    if (!face.points || face.numPoints < 1) return {};
    return {face.points, size_t(face.numPoints)};
}

// Sets negative counts to 0 and those of missing arrays, since the host may count elements that it
// hasn't delivered, and releases arrays that it doesn't count. Missing positions stay counted: an
// instance has those of its source.
void QelMeshDropMissingStreams(QelMesh* mesh);

// Releases a face's triangles and index arrays, including shared ones only once.
void QelMeshReleaseFaceArrays(QelMeshFace* face);

// Appends an element. False without memory; the mesh is unchanged then. Since the record stores no
// capacity, the caller keeps it: start with the expected number of elements and pass the same
// variable each time. Normals and texture coordinates are for clients.
bool QelMeshAddVertex(QelMesh* mesh, const QelVector3& vertex, int32_t* capacity);
bool QelMeshAddNormal(QelMesh* mesh, const QelVector3& normal, int32_t* capacity);
bool QelMeshAddTexCoord(QelMesh* mesh, const QelVector2& texCoord, int32_t* capacity);
// The mesh takes ownership of the face's index arrays.
bool QelMeshAddFace(QelMesh* mesh, const QelMeshFace& face, int32_t* capacity);

// (x, y, z, 1), (x, y, z, 0) and (u, v, 0, 1); (0, 0, 0, 1) without a mesh or array. The index must
// be valid.
float4 QelMeshGetVertex4(const QelMesh* mesh, int index);
float4 QelMeshGetNormal4(const QelMesh* mesh, int index);
float4 QelMeshGetTexCoord4(const QelMesh* mesh, int index);

// The size in bytes of a vertex buffer with all streams, and of the triangles' indices.
uint64_t QelMeshGetVertexBufferSize(const QelMesh* mesh);

// The number of corners of all faces.
int QelMeshCountFacePoints(const QelMesh& mesh);

// Releases the edges, and clears the half-edges of all faces.
void QelMeshReleaseEdges(QelMesh* mesh);
