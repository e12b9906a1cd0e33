// From polygons to triangles: of a face, of all faces, and the mesh-wide triangle list.
#pragma once

#include <vector>

#include "records/QelMesh.h"
#include "records/engine/QelErrorCode.h"

// Gives a polygon its triangles, which run as its corners do, without new points; notches stay open. A degenerate polygon, or one that can't be triangulated, becomes the
// triangle of its first corners. Triangles stay as they are. `retry` must be false for each face:
// it reports that the triangulator failed and that the hull was used; true goes there at once.
// Error: QEL_ERROR_MEMORY.
void QelTriangulateFace(QelErrorCode* error, QelMeshFace* face, QelVector3* positions, bool* retry);

// How many triangles of the triangle list belong to the face: 0 for one that can't be drawn.
int32_t QelMeshFaceTriangleCount(const QelMeshFace& face);

// Whether the face is smaller than the threshold or has a position that isn't finite. Such a position becomes the origin.
bool QelMeshIsFaceDegenerate(const QelMeshFace& face, QelVector3* positions, float threshold);

// Replaces every polygon by triangle faces. Faces keep their order. Error: QEL_ERROR_MEMORY, or
// QEL_ERROR_RENDER_ABORTED for a face with fewer than three corners; the mesh keeps its faces then.
void QelMeshSplitFacesIntoTriangles(QelErrorCode* error, QelMesh* mesh);

// For a mesh without a triangle list whose faces are all triangles: makes the list of the faces'
// first corners, or with `keep` of the corners that the faces name. Throws qel_exception without
// memory.
void QelMeshSetSingleTriangleFaces(QelMesh* mesh, bool keep);

// How the triangles of the triangle list run. Normals that the host supplied know better than the
// faces where the outside is: a triangle whose vertex normals all point against its face is turned
// round. Normals that were made from the faces know nothing.
enum class QelWinding { FollowsNormals, FollowsFaces };

// How the mesh's triangle list was made. Without one, and with one whose faces all agree with the
// host's normals, either answer gives the same list.
QelWinding QelMeshGetWinding(const QelMesh& mesh);

// Makes the triangle list from the faces' triangles. Needs one vertex stream. Error:
// QEL_ERROR_MEMORY.
void QelMeshBuildTriangleList(QelErrorCode* error, QelMesh* mesh,
                              QelWinding winding = QelWinding::FollowsNormals);

// How many triangle corners of the face have a vertex normal that points against the face's; adds
// their vertices to `vertices` when it is given. 0 for a mesh without normals for the face.
int32_t QelMeshGetFlippedNormalVertices(const QelMesh& mesh, int32_t face,
                                        std::vector<uint32_t>* vertices = nullptr);

// Writes the vertices of the face's triangles, three for each, and returns their number. A face
// needs room for 3 * numTriangles indices, or numPoints when it has no triangles of its own.
int32_t QelMeshGetFaceTriangleVertexIndices(const QelMesh& mesh, int32_t face, uint32_t* indices);
