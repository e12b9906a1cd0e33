#include "scene/mesh/QelMeshTriangulation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <new>
#include <span>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/QelVector.h"
#include "math/shapes/QelTriangulator.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelPolygonArea.h"

namespace {

float4 PositionOf(const QelMeshFace& face, const QelVector3* positions, int corner) {
    const QelVector3& p = positions[face.points[corner]];
    return float4(p.x, p.y, p.z, 0);
}

float4 Normalised(const float4& v) { return v * (1 / std::sqrt(Dot3(v, v))); }

// A polygon whose parts cancel out has the stored normal.
float4 PolygonNormal(const QelMeshFace& face, const QelVector3* positions) {
    float4 normal(face.faceNormal.x, face.faceNormal.y, face.faceNormal.z, 0);
    QelPolygonArea area;
    for (int i = 0; i < face.numPoints; ++i)
        area.Add(PositionOf(face, positions, i));
    area.GetNormal(&normal);
    return normal;
}

// From the first corner to the one that is farthest away.
float4 LongestSide(const QelMeshFace& face, const QelVector3* positions) {
    float4 longest(0);
    for (int i = 1; i < face.numPoints; ++i) {
        const float4 side = PositionOf(face, positions, i) - PositionOf(face, positions, 0);
        if (Dot3(side, side) > Dot3(longest, longest)) longest = side;
    }
    return longest;
}

// The corners in the polygon's plane, counter-clockwise.
std::vector<QelPoint2D> Flatten(const QelMeshFace& face, const QelVector3* positions) {
    const float4 normal = PolygonNormal(face, positions);
    const float4 v = Normalised(Cross(normal, LongestSide(face, positions)));
    const float4 u = Cross(v, normal);
    std::vector<QelPoint2D> ring(face.numPoints);
    for (int i = 0; i < face.numPoints; ++i) {
        const float4 p = PositionOf(face, positions, i) - PositionOf(face, positions, 0);
        ring[i] = {Dot3(p, u), Dot3(p, v)};
    }
    return ring;
}

// None when the ring can't be triangulated.
std::vector<int32_t> TriangulateRing(const std::vector<QelPoint2D>& ring, bool* retry) {
    const int mostTriangles = int(std::max<int64_t>(3 * int64_t(ring.size()), 1000));
    std::vector<int32_t> corners;
    try {
        if (!*retry && QelTriangulatePolygon(ring, mostTriangles, &corners) && !corners.empty())
            return corners;
    } catch (const TriangleFailure&) {
        *retry = true;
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
bool HasTriangles(const QelMeshFace& face) { return face.numTriangles && face.triangleCorners; }

// The corner numbers of one of the face's triangles.
void GetTriangle(const QelMeshFace& face, int32_t triangle, uint32_t corners[3]) {
    for (uint32_t i = 0; i < 3; ++i) {
        corners[i] = HasTriangles(face) ? face.triangleCorners[3 * int64_t(triangle) + i] : i;
        if (corners[i] >= uint32_t(face.numPoints)) corners[i] = 0;
    }
}

// Copies the polygon's indices at three corners. What the polygon lacks or shares with its points,
// the triangle does too.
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

// The number of triangles, or 0 with an error.
int64_t TriangulateFaces(QelErrorCode* error, QelMesh* mesh) {
    int64_t triangles = 0;
    for (QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        if (!IsUsable(face)) {
            *error = QEL_ERROR_RENDER_ABORTED;
        } else if (face.numPoints > 3 && !HasTriangles(face)) {
            bool retry = false;
            QelTriangulateFace(error, &face, mesh->vertex, &retry);
        }
        if (*error) return 0;
        triangles += QelMeshFaceTriangleCount(face);
    }
    return triangles;
}

// Takes over the triangle faces, and cuts up the polygons, which stay the mesh's.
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

// Releases what FillTriangleFaces made before memory ran out.
void ReleaseCutTriangles(const QelMesh& mesh, QelMeshFace* triangles) {
    for (const QelMeshFace& face : std::span(mesh.face, mesh.faces)) {
        for (int32_t i = 0; i < QelMeshFaceTriangleCount(face); ++i, ++triangles) {
            if (face.numPoints > 3) QelMeshReleaseFaceArrays(triangles);
        }
    }
}

void ReportInvalidFace(const QelMeshFace& face) {
    QEL_ASSERT(face.numPoints >= 3, "Invalid face (numPoints < 3), skipping it");
    QEL_ASSERT(
        face.numPoints != 3 || face.numTriangles < 2,
        "WARNING: Face is already a triangle (numpoints = 3), numTriangles should be 0 or 1");
    QEL_ASSERT(face.numPoints <= 3 || HasTriangles(face),
               "Invalid face (numPoint > 3, but no triangulation), skipping.");
}

// For a face without triangles of its own: only a triangle needs none.
void ReportMissingTriangles(const QelMeshFace& face, const char* message = nullptr) {
    if (face.numPoints != 3) QelAssertFailed(QEL_SOURCE_POSITION, "[ numPoints==3 ]", message);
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
    for (int i = 0; i < face.numPoints; ++i) {
        QelVector3& p = positions[face.points[i]];
        if (!std::isfinite(p.x) || !std::isfinite(p.y) || !std::isfinite(p.z)) {
            p = {0, 0, 0};
            return true;
        }
        min = Min(min, float4(p.x, p.y, p.z, 0));
        max = Max(max, float4(p.x, p.y, p.z, 0));
    }
    const float4 extent = max - min;
    return extent.x < threshold && extent.y < threshold && extent.z < threshold;
}

void QelTriangulateFace(QelErrorCode* error, QelMeshFace* face, QelVector3* positions,
                        bool* retry) try {
    constexpr float kSmallest = 1e-12f;
    *error = QEL_ERROR_NONE;
    if (face->numPoints < 4 || !face->points || !positions) return;
    if (QelMeshIsFaceDegenerate(*face, positions, kSmallest)) {
        StoreTriangles(face, {});
    } else {
        StoreTriangles(face, TriangulateRing(Flatten(*face, positions), retry));
    }
} catch (const qel_exception& exception) {
    *error = exception.code;
} catch (const std::bad_alloc&) {
    QelSetMemoryError(error);
}

void QelMeshSplitFacesIntoTriangles(QelErrorCode* error, QelMesh* mesh) {
    *error = QEL_ERROR_NONE;
    if (!mesh->face || mesh->faces < 1) return;
    const int64_t count = TriangulateFaces(error, mesh);
    // Some hosts store triangles as polygons with a corner twice: counting triangles won't do.
    const bool hasPolygons = std::any_of(mesh->face, mesh->face + mesh->faces,
                                         [](const auto& face) { return face.numPoints > 3; });
    if (*error || !hasPolygons) return;
    if (count < mesh->faces || count > std::numeric_limits<int32_t>::max()) {
        *error = QEL_ERROR_INCONSISTENT_MESH;
        return;
    }

    auto* triangles = QelTryAllocateZeroed<QelMeshFace>(count);
    if (!triangles) return QelSetMemoryError(error);
    try {
        FillTriangleFaces(*mesh, triangles);
    } catch (const qel_exception& exception) {
        ReleaseCutTriangles(*mesh, triangles);
        QelMemoryFree(triangles);
        *error = exception.code;
        return;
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

void QelMeshBuildTriangleList(QelErrorCode* error, QelMesh* mesh, QelWinding winding) {
    *error = QEL_ERROR_NONE;
    QelRelease(&mesh->triangle);
    mesh->triangles = 0;
    int64_t count = 0;
    for (int32_t i = 0; i < mesh->faces; ++i) {
        ReportInvalidFace(mesh->face[i]);
        count += QelMeshFaceTriangleCount(mesh->face[i]);
    }
    if (count < 1) return;
    if (count > std::numeric_limits<int32_t>::max()) {
        *error = QEL_ERROR_INCONSISTENT_MESH;
        return;
    }
    mesh->triangle = QelTryAllocateArray<uint32_t>(3 * count);
    if (!mesh->triangle) {
        QelLogPrint("Out of memory while allocating new triangle list!");
        return QelSetMemoryError(error);
    }
    mesh->triangles = int32_t(count);

    uint32_t* list = mesh->triangle;
    for (int32_t i = 0; i < mesh->faces; ++i) {
        const QelMeshFace& face = mesh->face[i];
        const bool turnRound = winding == QelWinding::FollowsNormals &&
                               QelMeshGetFlippedNormalVertices(*mesh, i) > 2;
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
    if (!mesh.triangle || mesh.triangles != mesh.faces) return QelWinding::FollowsNormals;
    for (int32_t i = 0; i < mesh.faces; ++i) {
        const QelMeshFace& face = mesh.face[i];
        const uint32_t* listed = mesh.triangle + 3 * int64_t(i);
        if (IsUsable(face) && face.points[0] != face.points[2] && listed[0] == face.points[2])
            return QelWinding::FollowsNormals;
    }
    return QelWinding::FollowsFaces;
}

int32_t QelMeshGetFlippedNormalVertices(const QelMesh& mesh, int32_t faceIndex,
                                        std::vector<uint32_t>* vertices) {
    const QelMeshFace& face = mesh.face[faceIndex];
    if (!HasTriangles(face)) ReportMissingTriangles(face);
    int32_t flipped = 0;
    for (int32_t triangle = 0; triangle < QelMeshFaceTriangleCount(face); ++triangle) {
        uint32_t corners[3];
        GetTriangle(face, triangle, corners);
        for (const uint32_t corner : corners) {
            const uint32_t vertex = face.points[corner];
            if (!mesh.normal || int32_t(vertex) < 0 || int32_t(vertex) >= mesh.normals) return 0;
            if (!(QelVectorDotProduct(face.faceNormal, mesh.normal[vertex]) < 0)) continue;
            ++flipped;
            if (vertices) vertices->push_back(vertex);
        }
    }
    return flipped;
}

int32_t QelMeshGetFaceTriangleVertexIndices(const QelMesh& mesh, int32_t faceIndex,
                                            uint32_t* indices) {
    const QelMeshFace& face = mesh.face[faceIndex];
    QEL_ASSERT(face.points != NULL,
               "VERY bad mesh data - last time this happened was after missed Scene update after "
               "Drevane Remeshing. -Vosk");
    if (!face.points) return 0;
    if (!HasTriangles(face)) {
        ReportMissingTriangles(face,
                               "Bad triangulation - triangles are missing, yet face point count is "
                               "not 3! -Vosk");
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
