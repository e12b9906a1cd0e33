#include "scene/mesh/QelMeshTriangulation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <new>
#include <span>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/QelVector.h"
#include "math/shapes/QelPolygonArea.h"
#include "math/shapes/QelTriangulator.h"
#include "records/engine/QelErrorCode.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

// The corners of a face relative to the first one.
std::vector<QelVector3> SidesOf(const QelMeshFace& face, const QelVector3* positions) {
    std::vector<QelVector3> sides;
    for (const uint32_t vertex : std::span(face.points, size_t(face.numPoints)))
        sides.push_back(positions[vertex] - positions[face.points[0]]);
    return sides;
}

// The corners in the polygon's plane, counter-clockwise. If the polygon has no area, uses the plane
// of the stored normal.
std::vector<QelPoint2D> Flatten(const QelMeshFace& face, const QelVector3* positions) {
    const std::vector<QelVector3> sides = SidesOf(face, positions);
    QelPolygonArea area;
    for (const QelVector3& side : sides)
        area.Add(ToPoint(side));
    const QelVector3 normal = area.Normal().value_or(face.faceNormal);
    const QelVector3 longest =
        *std::ranges::max_element(sides, {}, [](const QelVector3& side) { return Length(side); });

    const QelVector3 v = Normalized(Cross(normal, longest));
    const QelVector3 u = Cross(v, normal);
    std::vector<QelPoint2D> ring;
    for (const QelVector3& side : sides)
        ring.push_back({Dot(side, u), Dot(side, v)});
    return ring;
}

// None if the ring can't be triangulated.
std::vector<int32_t> TriangulateRing(const std::vector<QelPoint2D>& ring) {
    const int mostTriangles = int(std::max<int64_t>(3 * int64_t(ring.size()), 1000));
    std::vector<int32_t> corners;
    try {
        if (QelTriangulatePolygon(ring, mostTriangles, &corners) && !corners.empty())
            return corners;
    } catch (const TriangleFailure&) {
        corners.clear(); // sides cross: the hull will do
    }
    try {
        QelTriangulatePolygonHull(ring, mostTriangles, &corners);
    } catch (const TriangleFailure&) {
        corners.clear();
    }
    return corners;
}

void StoreTriangles(QelMeshFace* face, std::vector<int32_t> corners) {
    if (corners.empty()) corners = {0, 1, 2};
    auto* stored = QelAllocateArray<uint32_t>(corners.size());
    std::copy(corners.begin(), corners.end(), stored);
    QelRelease(&face->triangleCorners);
    face->triangleCorners = stored;
    face->numTriangles = uint32_t(corners.size() / 3);
}

bool IsUsable(const QelMeshFace& face) { return face.numPoints >= 3 && face.points; }
bool HasTriangles(const QelMeshFace& face) {
    return int32_t(face.numTriangles) > 0 && face.triangleCorners;
}

// The corner numbers of one of the face's triangles.
void GetTriangle(const QelMeshFace& face, int32_t triangle, uint32_t corners[3]) {
    for (uint32_t i = 0; i < 3; ++i) {
        corners[i] = HasTriangles(face) ? face.triangleCorners[3 * int64_t(triangle) + i] : i;
        if (corners[i] >= uint32_t(face.numPoints)) corners[i] = 0;
    }
}

void ReverseTriangles(uint32_t* corners, int64_t triangles) {
    for (int64_t i = 0; i < triangles; ++i)
        std::swap(corners[3 * i], corners[3 * i + 2]);
}

void ReverseFace(QelMeshFace* face) {
    const int corners = face->points ? std::max(face->numPoints, 0) : 0;
    for (uint32_t* indices : {face->normals, face->textures, face->attributes})
        if (indices && indices != face->points) std::reverse(indices, indices + corners);
    std::reverse(face->points, face->points + corners);
    std::swap(face->halfEdgeIndexes[0], face->halfEdgeIndexes[1]);
    if (!HasTriangles(*face)) return;
    for (uint32_t& corner : std::span(face->triangleCorners, 3 * size_t(face->numTriangles)))
        corner = uint32_t(face->numPoints) - 1 - corner;
    ReverseTriangles(face->triangleCorners, face->numTriangles);
}

// Copies the polygon's indices at three corners. Arrays that are missing or shared with the points
// stay so.
uint32_t* TriangleIndices(const QelMeshFace& polygon, const uint32_t* indices,
                          const uint32_t corners[3], uint32_t* points) {
    if (!indices) return nullptr;
    if (points && indices == polygon.points) return points;
    auto* result = QelAllocateArray<uint32_t>(3);
    for (int i = 0; i < 3; ++i)
        result[i] = indices[corners[i]];
    return result;
}

void MakeTriangleFace(const QelMeshFace& polygon, int32_t triangle, QelMeshFace* face) {
    uint32_t corners[3];
    GetTriangle(polygon, triangle, corners);
    face->numPoints = 3;
    face->flags = polygon.flags;
    face->host20 = polygon.host20;
    face->materialID = polygon.materialID;
    face->faceNormal = polygon.faceNormal;
    face->points = TriangleIndices(polygon, polygon.points, corners, nullptr);
    face->normals = TriangleIndices(polygon, polygon.normals, corners, face->points);
    face->attributes = TriangleIndices(polygon, polygon.attributes, corners, face->points);
    face->textures = TriangleIndices(polygon, polygon.textures, corners, face->points);
}

// Returns the number of triangles.
int64_t TriangulateFaces(QelMesh* mesh) {
    int64_t triangles = 0;
    for (QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        if (!IsUsable(face)) throw qel_exception(QEL_ERROR_RENDER_ABORTED);
        if (!HasTriangles(face)) QelTriangulateFace(&face, mesh->vertex);
        triangles += QelMeshFaceTriangleCount(face);
    }
    return triangles;
}

// Takes over triangular faces and splits polygons, which the mesh still owns.
void FillTriangleFaces(const QelMesh& mesh, QelMeshFace* triangles) {
    for (const QelMeshFace& face : std::span(mesh.face, mesh.faces)) {
        if (face.numPoints == 3) {
            *triangles++ = face;
            continue;
        }
        for (uint32_t i = 0; i < face.numTriangles; ++i)
            MakeTriangleFace(face, i, triangles++);
    }
}

// Releases the triangles of FillTriangleFaces when memory runs out.
void ReleaseCutTriangles(const QelMesh& mesh, QelMeshFace* triangles) {
    for (const QelMeshFace& face : std::span(mesh.face, mesh.faces)) {
        for (int32_t i = 0; i < QelMeshFaceTriangleCount(face); ++i, ++triangles) {
            if (face.numPoints > 3) QelMeshReleaseFaceArrays(triangles);
        }
    }
}

void ReportInvalidFace(const QelMeshFace& face) {
    QEL_ASSERT(face.numPoints >= 3, "Invalid face (numPoints < 3), skipping it", face.numPoints);
    QEL_ASSERT(
        face.numPoints != 3 || face.numTriangles < 2,
        "WARNING: Face is already a triangle (numpoints = 3), numTriangles should be 0 or 1");
    QEL_ASSERT(face.numPoints <= 3 || HasTriangles(face),
               "Invalid face (numPoint > 3, but no triangulation), skipping.");
}

} // namespace

int32_t QelMeshFaceTriangleCount(const QelMeshFace& face) {
    if (!IsUsable(face)) return 0;
    if (face.numPoints == 3) return 1;
    return HasTriangles(face) ? face.numTriangles : 0;
}

bool QelMeshIsFaceDegenerate(const QelMeshFace& face, QelVector3* positions, float threshold) {
    constexpr float kFarAway = 1e12f;
    float4 min(kFarAway), max(-kFarAway);
    for (const uint32_t vertex : std::span(face.points, size_t(face.numPoints))) {
        QelVector3& p = positions[vertex];
        if (!IsFinite(p)) {
            p = {0, 0, 0};
            return true;
        }
        min = Min(min, ToPoint(p));
        max = Max(max, ToPoint(p));
    }
    const float4 extent = max - min;
    return extent.x < threshold && extent.y < threshold && extent.z < threshold;
}

void QelTriangulateFace(QelMeshFace* face, QelVector3* positions) try {
    constexpr float kSmallest = 1e-12f;
    if (face->numPoints < 4 || !face->points || !positions) return;
    if (QelMeshIsFaceDegenerate(*face, positions, kSmallest)) {
        StoreTriangles(face, {});
    } else {
        StoreTriangles(face, TriangulateRing(Flatten(*face, positions)));
    }
} catch (const std::bad_alloc&) {
    QelThrowMemoryError();
}

void QelMeshSplitFacesIntoTriangles(QelMesh* mesh) {
    if (!mesh->face || mesh->faces < 1) return;
    const int64_t count = TriangulateFaces(mesh);
    // Some hosts store triangles as polygons with a repeated corner, so counting triangles isn't
    // enough.
    const bool hasPolygons = std::any_of(mesh->face, mesh->face + mesh->faces,
                                         [](const auto& face) { return face.numPoints > 3; });
    if (!hasPolygons) return;
    if (count < mesh->faces || count > std::numeric_limits<int32_t>::max())
        throw qel_exception(QEL_ERROR_INCONSISTENT_MESH);

    auto* triangles = QelAllocateZeroed<QelMeshFace>(count);
    try {
        FillTriangleFaces(*mesh, triangles);
    } catch (...) {
        ReleaseCutTriangles(*mesh, triangles);
        QelMemoryFree(triangles);
        throw;
    }
    for (QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        if (face.numPoints > 3) QelMeshReleaseFaceArrays(&face);
    }
    QelRelease(&mesh->face);
    mesh->face = triangles;
    mesh->faces = int32_t(count);
    QelMeshReleaseEdges(mesh); // they name the old faces
}

void QelMeshSetSingleTriangleFaces(QelMesh* mesh, bool keep) {
    if (mesh->triangles || !mesh->face || mesh->faces < 1) return;
    for (QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        if (!keep && IsUsable(face)) StoreTriangles(&face, {0, 1, 2});
    }
    auto* list = QelAllocateArray<uint32_t>(3 * int64_t(mesh->faces));
    QelRelease(&mesh->triangle);
    mesh->triangle = list;
    for (const QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        if (!IsUsable(face)) continue;
        uint32_t corners[3];
        GetTriangle(face, 0, corners);
        for (const uint32_t corner : corners)
            *list++ = face.points[corner];
        ++mesh->triangles;
    }
}

void QelMeshBuildTriangleList(QelMesh* mesh, QelWinding winding) {
    QelRelease(&mesh->triangle);
    mesh->triangles = 0;
    int64_t count = 0;
    for (const QelMeshFace& face : QelMeshGetFaces(*mesh)) {
        ReportInvalidFace(face);
        count += QelMeshFaceTriangleCount(face);
    }
    if (count < 1) return;
    if (count > std::numeric_limits<int32_t>::max())
        throw qel_exception(QEL_ERROR_INCONSISTENT_MESH);
    mesh->triangle = QelTryAllocateArray<uint32_t>(3 * count);
    if (!mesh->triangle) {
        QelLogPrint("Out of memory while allocating new triangle list!");
        QelThrowMemoryError();
    }
    mesh->triangles = int32_t(count);

    uint32_t* list = mesh->triangle;
    for (int32_t i = 0; i < mesh->faces; ++i) {
        const QelMeshFace& face = mesh->face[i];
        const bool turnRound =
            winding == QelWinding::FollowsNormals && QelMeshGetFlippedNormalVertices(*mesh, i) > 2;
        for (int32_t triangle = 0; triangle < QelMeshFaceTriangleCount(face); ++triangle) {
            uint32_t corners[3];
            GetTriangle(face, triangle, corners);
            if (turnRound) std::swap(corners[0], corners[2]);
            for (const uint32_t corner : corners)
                *list++ = face.points[corner];
        }
    }
}

QelWinding QelMeshGetWinding(const QelMesh& mesh) {
    const std::span faces = QelMeshGetFaces(mesh);
    if (!mesh.triangle || size_t(mesh.triangles) != faces.size()) return QelWinding::FollowsNormals;
    for (size_t i = 0; i < faces.size(); ++i) {
        const QelMeshFace& face = faces[i];
        const uint32_t* listed = mesh.triangle + 3 * i;
        if (IsUsable(face) && face.points[0] != face.points[2] && listed[0] == face.points[2])
            return QelWinding::FollowsNormals;
    }
    return QelWinding::FollowsFaces;
}

void QelMeshReverseFaces(QelMesh* mesh) {
    for (QelMeshFace& face : QelMeshGetFaces(*mesh))
        ReverseFace(&face);
    if (mesh->triangle) ReverseTriangles(mesh->triangle, mesh->triangles);
    for (int32_t i = 0; mesh->edge && i < mesh->numEdges; ++i)
        for (QelMeshHalfEdge& side : mesh->edge[i].side) {
            std::swap(side.startVertex, side.endVertex);
            std::swap(side.next, side.previous);
        }
}

int32_t QelMeshGetFlippedNormalVertices(const QelMesh& mesh, int32_t faceIndex,
                                        std::vector<uint32_t>* vertices) {
    if (!QelMeshHasFace(mesh, faceIndex)) return 0;
    const QelMeshFace& face = mesh.face[faceIndex];
    QEL_ASSERT(HasTriangles(face) || face.numPoints == 3,
               "Bad triangulation - triangles are missing, yet face point count is not 3!");
    int32_t flipped = 0;
    for (int32_t triangle = 0; triangle < QelMeshFaceTriangleCount(face); ++triangle) {
        uint32_t corners[3];
        GetTriangle(face, triangle, corners);
        for (const uint32_t corner : corners) {
            const uint32_t vertex = face.points[corner];
            if (!mesh.normal || int32_t(vertex) < 0 || int32_t(vertex) >= mesh.normals) return 0;
            if (!(Dot(face.faceNormal, mesh.normal[vertex]) < 0)) continue;
            ++flipped;
            if (vertices) vertices->push_back(vertex);
        }
    }
    return flipped;
}

int32_t QelMeshGetFaceTriangleVertexIndices(const QelMesh& mesh, int32_t faceIndex,
                                            uint32_t* indices) {
    if (!QelMeshHasFace(mesh, faceIndex)) return 0;
    const QelMeshFace& face = mesh.face[faceIndex];
    QEL_ASSERT(face.points,
               "VERY bad mesh data - last time this happened was after missed Scene update after "
               "Drevane Remeshing.");
    if (!face.points) return 0;
    if (!HasTriangles(face)) {
        QEL_ASSERT(face.numPoints == 3,
                   "Bad triangulation - triangles are missing, yet face point count is not 3!");
        std::copy_n(face.points, std::max(face.numPoints, 0), indices);
        return std::max(face.numPoints, 0);
    }
    for (uint32_t triangle = 0; triangle < face.numTriangles; ++triangle) {
        uint32_t corners[3];
        GetTriangle(face, triangle, corners);
        for (const uint32_t corner : corners)
            *indices++ = face.points[corner];
    }
    return int32_t(3 * face.numTriangles);
}
