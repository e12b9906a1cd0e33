// Splits polygons into triangles: for one face, for all faces, and for the mesh's triangle list.
#pragma once

#include <vector>

#include "records/QelMesh.h"

// All functions that create something throw qel_exception: QEL_ERROR_MEMORY, and any other codes
// that their comments name.

// Splits a polygon into triangles with the same winding, without new points. Notches stay open. If
// its sides cross, the polygon gets the triangles of its hull; if it is degenerate, that of its
// first corners. Triangles are unchanged.
void QelTriangulateFace(QelMeshFace* face, QelVector3* positions);

// The number of the face's triangles in the triangle list: 0 if it can't be drawn.
int32_t QelMeshFaceTriangleCount(const QelMeshFace& face);

// Whether the face is smaller than the threshold or has a position that isn't finite. Moves such
// positions to the origin.
bool QelMeshIsFaceDegenerate(const QelMeshFace& face, QelVector3* positions, float threshold);

// Replaces every polygon by triangular faces in the same order. After an error the mesh keeps its
// faces: QEL_ERROR_RENDER_ABORTED for one with fewer than three corners.
void QelMeshSplitFacesIntoTriangles(QelMesh* mesh);

// For a mesh without a triangle list whose faces are all triangles: builds the list from the faces'
// first corners, or with `keep` from the corners that the faces name.
void QelMeshSetSingleTriangleFaces(QelMesh* mesh, bool keep);

// The winding of the triangle list. Supplied normals know better than the faces where the outside
// is: a triangle whose vertex normals all point against its face is reversed. Normals computed from
// the faces can't tell.
enum class QelWinding { FollowsNormals, FollowsFaces };

// The winding of the mesh's present triangle list. Without a list, or if all faces agree with the
// normals, both answers lead to the same list.
QelWinding QelMeshGetWinding(const QelMesh& mesh);

// Builds the triangle list from the faces' triangles. Needs a single vertex stream.
void QelMeshBuildTriangleList(QelMesh* mesh, QelWinding winding = QelWinding::FollowsNormals);

// Lets all faces run the other way round, with their triangles and edges. For a mesh whose
// positions are mirrored, which would turn it inside out.
void QelMeshReverseFaces(QelMesh* mesh);

// Counts the triangle corners whose vertex normal points against the face's, and appends them to
// `vertices` if given. 0 if the mesh has no normals for the face.
int32_t QelMeshGetFlippedNormalVertices(const QelMesh& mesh, int32_t face,
                                        std::vector<uint32_t>* vertices = nullptr);

// Writes three vertices for each of the face's triangles and returns their number. A face needs
// room for 3 * numTriangles indices, or numPoints if it has no triangles of its own. For clients.
int32_t QelMeshGetFaceTriangleVertexIndices(const QelMesh& mesh, int32_t face, uint32_t* indices);
