#include "scene/mesh/QelMeshBarycentric.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/QelScalar.h"
#include "scene/mesh/QelMeshTriangulation.h"
#include "scene/skin/QelSkinTransformerScope.h"

namespace {

// The vertices of a triangle of the triangle list; null, and a report, when one doesn't exist.
const uint32_t* TriangleVertices(const float4* corners, const QelMesh* mesh, int32_t triangle) {
    const bool hasPointers = mesh && corners && mesh->triangle;
    QEL_ASSERT(hasPointers, "Bad Mesh/Triangle ptr");
    if (!hasPointers) return nullptr;
    const bool hasTriangle = triangle >= 0 && triangle < mesh->triangles;
    QEL_ASSERT(hasTriangle, "Bad Triangle ID");
    if (!hasTriangle) return nullptr;
    const uint32_t* vertices = mesh->triangle + 3 * int64_t(triangle);
    const bool hasVertices = std::all_of(
        vertices, vertices + 3, [&](uint32_t vertex) { return vertex < uint32_t(mesh->vertices); });
    QEL_ASSERT(hasVertices, "Bad Vertex ID");
    return hasVertices ? vertices : nullptr;
}

bool IsOutsideUnitSquare(const float4& p) {
    return !(p.x >= 0 && p.x <= 1 && p.y >= 0 && p.y <= 1);
}

float DistanceSquared2D(const float4& a, const float4& b) {
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

void ReportBadFloats(const float4& oXYZ) {
    QEL_ASSERT(!QEL_BAD_FLOAT(oXYZ.x), "Bad Floating Point in UV->XYZ  (X component)");
    QEL_ASSERT(!QEL_BAD_FLOAT(oXYZ.y), "Bad Floating Point in UV->XYZ  (Y component)");
    QEL_ASSERT(!QEL_BAD_FLOAT(oXYZ.z), "Bad Floating Point in UV->XYZ  (Z component)");
}

int32_t CountFaces(const QelMesh& mesh, int32_t material) {
    return int32_t(std::count_if(mesh.face, mesh.face + mesh.faces, [=](const QelMeshFace& face) {
        return face.materialID == material;
    }));
}

// The front of an extrusion has one of two materials.
int32_t FrontMaterial(const QelMesh& mesh, const int32_t materials[2], int32_t matrixCount) {
    if (!materials || matrixCount < 1) return 0;
    const int32_t first = CountFaces(mesh, materials[0]), second = CountFaces(mesh, materials[1]);
    if (second < 2 && first >= 1) return materials[0];
    if (second > 2) return materials[1];
    QelLogPrint("Unexpected drevane material combination, will project first material");
    return 0;
}

// The triangle with the material whose middle is nearest in the texture, or -1.
int32_t NearestTriangle(const QelMesh& mesh, const float4& uv, int32_t material) {
    float nearest = 1e30f;
    int32_t found = -1, triangle = 0;
    for (int32_t i = 0; i < mesh.faces; ++i) {
        const int32_t end = triangle + QelMeshFaceTriangleCount(mesh.face[i]);
        for (; triangle < end; ++triangle) {
            if (mesh.face[i].materialID != material) continue;
            float4 unused;
            float distance = nearest;
            QelMeshTriangleUVToXYZ(mesh, triangle, uv, &unused, &distance, false);
            if (!(distance < nearest)) continue;
            nearest = distance;
            found = triangle;
        }
    }
    return found;
}

} // namespace

bool QelComputeBarycentric(const float4 triangle[3], const float4& point, float weights[3]) {
    constexpr float kSmallest = 1e-12f;
    const float4 normal = Cross(triangle[1] - triangle[0], triangle[2] - triangle[0]);
    if (!(std::sqrt(Dot3(normal, normal)) > kSmallest)) return false;
    float sum = 0;
    for (int i = 0; i < 3; ++i) {
        const float4 area = Cross(triangle[(i + 1) % 3] - point, triangle[(i + 2) % 3] - point);
        const float weight = 0.5f * std::sqrt(Dot3(area, area)) / triangle[i].w;
        weights[i] = Dot3(area, normal) < 0 ? -weight : weight;
        if (QEL_BAD_FLOAT(weights[i]))
            QelAssertFailed(QEL_SOURCE_POSITION, "[ !QEL_BAD_FLOAT(oBaryCoords[tv]) ]",
                            "Bad Floating Point in Barycentric coordinate calculation!");
        sum += weights[i];
    }
    for (int i = 0; i < 3; ++i)
        weights[i] /= sum;
    return true;
}

void QelComputeBarycentric2D(float weights[3], const float4 triangle[3], const float4& point) {
    const auto dot = [](const float4& a, const float4& b) { return a.x * b.x + a.y * b.y; };
    const float4 ab = triangle[1] - triangle[0], ac = triangle[2] - triangle[0];
    const float4 ap = point - triangle[0];
    const float bb = dot(ab, ab), bc = dot(ab, ac), cc = dot(ac, ac);
    const float pb = dot(ap, ab), pc = dot(ap, ac);
    const float denominator = bb * cc - bc * bc;
    weights[1] = (cc * pb - bc * pc) / denominator;
    weights[2] = (bb * pc - bc * pb) / denominator;
    weights[0] = 1 - weights[1] - weights[2];
}

void QelProjectPointsToUnitSquare(float4* out, const QelSSEMatrix& a, const QelSSEMatrix& b,
                                  const float4* points, int count) {
    constexpr QelSSEMatrix kToUnitCube = {
        {{0.5f, 0, 0, 0}, {0, 0.5f, 0, 0}, {0, 0, 0.5f, 0}, {0.5f, 0.5f, 0.5f, 1}}};
    QelSSEMatrix matrix;
    QelSSEMatrixMultiply(&matrix, kToUnitCube, a, b);
    for (int i = 0; i < count; ++i) {
        const float4 projected = matrix * points[i];
        const float w = projected.w;
        if (!(w >= 0)) QelAssertFailed(QEL_SOURCE_POSITION, "[ w>=0.0f ]", "Bad W");
        out[i] = float4(projected.x / w, 1 - projected.y / w, projected.z / w, w);
    }
}

bool QelMeshComputeFaceBarycentric(float4* weights, const QelSSEMatrix& a, const QelSSEMatrix& b,
                                   const QelMesh& mesh, int32_t faceIndex,
                                   const float4& screenPoint) {
    *weights = float4(0);
    if (!mesh.face || !mesh.vertex || faceIndex < 0 || faceIndex >= mesh.faces) return false;
    const QelMeshFace& face = mesh.face[faceIndex];
    if (face.numPoints < 3 || !face.points) return false;

    const QelSkinTransformer* skin = QelGetActiveSkinTransformer();
    float4 corners[3];
    for (int i = 0; i < 3; ++i) {
        const uint32_t vertex = face.points[i];
        if (vertex >= uint32_t(mesh.vertices)) return false;
        const QelVector3& p = mesh.vertex[vertex];
        corners[i] = float4(p.x, p.y, p.z, 1);
        if (skin) skin->SkinPoint(&corners[i], corners[i], int32_t(vertex));
        corners[i].w = 1;
    }
    QelProjectPointsToUnitSquare(corners, a, b, corners, 3);
    float planar[3];
    QelComputeBarycentric2D(planar, corners, screenPoint);
    *weights =
        float4(planar[0] / corners[0].w, planar[1] / corners[1].w, planar[2] / corners[2].w, 0);
    return true;
}

bool QelMeshGetTriangleUVs(float4 corners[3], const QelMesh* mesh, int32_t triangle,
                           const QelSSEMatrix& textureMatrix) {
    const uint32_t* vertices = TriangleVertices(corners, mesh, triangle);
    if (!vertices || !mesh->texture) return false;
    for (int i = 0; i < 3; ++i) {
        // An extrusion may have fewer texture coordinates than positions.
        if (vertices[i] >= uint32_t(mesh->textures)) return false;
        const QelVector2& t = mesh->texture[vertices[i]];
        corners[i] = textureMatrix * float4(t.x, t.y, 0, 1);
    }
    if (!std::all_of(corners, corners + 3, IsOutsideUnitSquare)) return true;
    for (int i = 0; i < 3; ++i) {
        corners[i].x = QelWrapToUnitInterval(corners[i].x);
        corners[i].y = QelWrapToUnitInterval(corners[i].y);
    }
    return true;
}

bool QelMeshGetTrianglePositions(float4 corners[3], const QelMesh* mesh, int32_t triangle) {
    const uint32_t* vertices = TriangleVertices(corners, mesh, triangle);
    if (!vertices || !mesh->vertex) return false;
    for (int i = 0; i < 3; ++i) {
        const QelVector3& p = mesh->vertex[vertices[i]];
        corners[i] = float4(p.x, p.y, p.z, 1);
    }
    return true;
}

bool QelMeshUVToXYZ(float4* xyz, const QelMesh& mesh, int32_t triangle, const float4& uv,
                    const QelSSEMatrix& textureMatrix) {
    float4 uvs[3], positions[3];
    float weights[3];
    if (!QelMeshGetTriangleUVs(uvs, &mesh, triangle, textureMatrix) ||
        !QelMeshGetTrianglePositions(positions, &mesh, triangle) ||
        !QelComputeBarycentric(uvs, uv, weights))
        return false;
    const float4 sum =
        positions[0] * weights[0] + positions[1] * weights[1] + positions[2] * weights[2];
    *xyz = sum * (1 / (weights[0] + weights[1] + weights[2]));
    ReportBadFloats(*xyz);
    *xyz = *xyz * (1 / xyz->w);
    return true;
}

bool QelMeshTriangleUVToXYZ(const QelMesh& mesh, int32_t triangle, const float4& uv, float4* xyz,
                            float* distance, bool compute) {
    constexpr float kSmallest = 1e-24f;
    if (distance) *distance = 1e32f;
    float4 uvs[3];
    if (!QelMeshGetTriangleUVs(uvs, &mesh, triangle, QelSSEMatrix::Identity())) return false;
    if (DistanceSquared2D(uvs[1], uvs[0]) + DistanceSquared2D(uvs[2], uvs[0]) <= kSmallest)
        return false;
    if (distance) *distance = DistanceSquared2D(uv, (uvs[0] + uvs[1] + uvs[2]) * (1 / 3.0f));
    return compute && QelMeshUVToXYZ(xyz, mesh, triangle, uv, QelSSEMatrix::Identity());
}

bool QelMeshDrevaneUVToXYZ(const QelMesh& mesh, const float4& uv, float4* xyz,
                           const int32_t materials[2], int32_t matrixCount) {
    QEL_ASSERT(matrixCount >= 0 && matrixCount <= 15, "Out of bounds index for the matrix array!");
    if (!mesh.face || mesh.faces < 1) return false;
    const int32_t triangle = NearestTriangle(mesh, uv, FrontMaterial(mesh, materials, matrixCount));
    return triangle >= 0 && QelMeshTriangleUVToXYZ(mesh, triangle, uv, xyz, nullptr, true);
}
