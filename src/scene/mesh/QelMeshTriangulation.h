// From polygons to triangles: of a face, of all faces, and the mesh-wide triangle list.
#pragma once

#include <vector>

#include "records/QelMesh.h"

// The functions that make something throw qel_exception: QEL_ERROR_MEMORY, and what they name.

// Gives a polygon its triangles, which run as its corners do, without new points; notches stay
// open. A polygon whose sides cross gets those of its hull, a degenerate one the triangle of its
// first corners. Triangles stay as they are.
void QelTriangulateFace(QelMeshFace* face, QelVector3* positions);

// How many triangles of the triangle list belong to the face: 0 for one that can't be drawn.
int32_t QelMeshFaceTriangleCount(const QelMeshFace& face);

// Whether the face is smaller than the threshold or has a position that isn't finite. Such a
// position becomes the origin.
bool QelMeshIsFaceDegenerate(const QelMeshFace& face, QelVector3* positions, float threshold);

// Replaces every polygon by triangle faces. Faces keep their order. After an error the mesh has the
// faces that it had: QEL_ERROR_RENDER_ABORTED for one with fewer than three corners.
void QelMeshSplitFacesIntoTriangles(QelMesh* mesh);

// For a mesh without a triangle list whose faces are all triangles: makes the list of the faces'
// first corners, or with `keep` of the corners that the faces name.
void QelMeshSetSingleTriangleFaces(QelMesh* mesh, bool keep);

// How the triangles of the triangle list run. Normals that the host supplied know better than the
// faces where the outside is: a triangle whose vertex normals all point against its face is turned
// round. Normals that were made from the faces know nothing.
enum class QelWinding { FollowsNormals, FollowsFaces };

// How the mesh's triangle list was made. Without one, and with one whose faces all agree with the
// host's normals, either answer gives the same list.
QelWinding QelMeshGetWinding(const QelMesh& mesh);

// Makes the triangle list from the faces' triangles. Needs one vertex stream.
void QelMeshBuildTriangleList(QelMesh* mesh, QelWinding winding = QelWinding::FollowsNormals);

// How many triangle corners of the face have a vertex normal that points against the face's; adds
// their vertices to `vertices` when it is given. 0 for a mesh without normals for the face.
int32_t QelMeshGetFlippedNormalVertices(const QelMesh& mesh, int32_t face,
                                        std::vector<uint32_t>* vertices = nullptr);

// Writes the vertices of the face's triangles, three for each, and returns their number. A face
// needs room for 3 * numTriangles indices, or numPoints when it has no triangles of its own.
int32_t QelMeshGetFaceTriangleVertexIndices(const QelMesh& mesh, int32_t face, uint32_t* indices);
