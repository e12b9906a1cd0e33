#include "scene/mesh/QelMeshBarycentric.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshTriangulation.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

// The vertices of a triangle of the triangle list; null, with a report, if one is out of range.
const uint32_t* TriangleVertices(const QelMesh& mesh, int32_t triangle) {
    QEL_ASSERT(mesh.triangle, "The mesh has no triangle list");
    if (!mesh.triangle) return nullptr;
    const bool hasTriangle = triangle >= 0 && triangle < mesh.triangles;
    QEL_ASSERT(hasTriangle, "There is no such triangle", triangle);
    if (!hasTriangle) return nullptr;
    const uint32_t* vertices = mesh.triangle + 3 * int64_t(triangle);
    const bool hasVertices = QelMeshHasVertex(mesh, *std::max_element(vertices, vertices + 3));
    QEL_ASSERT(hasVertices, "The triangle has an invalid vertex");
    return hasVertices ? vertices : nullptr;
}

bool IsOutsideUnitSquare(const float4& p) {
    return !(p.x >= 0 && p.x <= 1 && p.y >= 0 && p.y <= 1);
}

float DistanceSquared2D(const float4& a, const float4& b) {
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

void ReportBadFloats(const float4& oXYZ) {
    QEL_ASSERT(!QEL_BAD_FLOAT(oXYZ.x), "The surface point's x isn't finite");
    QEL_ASSERT(!QEL_BAD_FLOAT(oXYZ.y), "The surface point's y isn't finite");
    QEL_ASSERT(!QEL_BAD_FLOAT(oXYZ.z), "The surface point's z isn't finite");
}

int32_t CountFaces(const QelMesh& mesh, int32_t material) {
    return int32_t(std::count_if(mesh.face, mesh.face + mesh.faces, [=](const QelMeshFace& face) {
        return face.materialID == material;
    }));
}

// The front of an extrusion uses one of two materials.
int32_t FrontMaterial(const QelMesh& mesh, const int32_t materials[2], int32_t matrixCount) {
    if (!materials || matrixCount < 1) return 0;
    const int32_t first = CountFaces(mesh, materials[0]), second = CountFaces(mesh, materials[1]);
    if (second < 2 && first >= 1) return materials[0];
    if (second > 2) return materials[1];
    QelLogPrint("Unexpected drevane material combination, will project first material");
    return 0;
}

// The triangle of the material whose centre is nearest in the texture, or -1.
int32_t NearestTriangle(const QelMesh& mesh, const float4& uv, int32_t material) {
    float nearest = 1e30f;
    int32_t found = -1, triangle = 0;
    for (int32_t i = 0; i < mesh.faces; ++i) {
        const int32_t end = triangle + QelMeshFaceTriangleCount(mesh.face[i]);
        for (; triangle < end; ++triangle) {
            if (mesh.face[i].materialID != material) continue;
            const auto distance = QelMeshTriangleUVDistance(mesh, triangle, uv);
            if (!distance || !(*distance < nearest)) continue;
            nearest = *distance;
            found = triangle;
        }
    }
    return found;
}

} // namespace

std::optional<QelVector3> QelComputeBarycentric(const QelTriangle4& triangle, const float4& point) {
    constexpr float kSmallest = 1e-12f;
    const float4 normal = Cross(triangle[1] - triangle[0], triangle[2] - triangle[0]);
    if (!(std::sqrt(Dot3(normal, normal)) > kSmallest)) return std::nullopt;
    QelVector3 weights;
    for (int i = 0; i < 3; ++i) {
        const float4 area = Cross(triangle[(i + 1) % 3] - point, triangle[(i + 2) % 3] - point);
        const float weight = 0.5f * std::sqrt(Dot3(area, area)) / triangle[i].w;
        weights[i] = Dot3(area, normal) < 0 ? -weight : weight;
        QEL_ASSERT(!QEL_BAD_FLOAT(weights[i]), "A barycentric weight isn't finite");
    }
    return weights / (weights.x + weights.y + weights.z);
}

QelVector3 QelComputeBarycentric2D(const QelTriangle4& triangle, const float4& point) {
    const auto dot = [](const float4& a, const float4& b) { return a.x * b.x + a.y * b.y; };
    const float4 ab = triangle[1] - triangle[0], ac = triangle[2] - triangle[0];
    const float4 ap = point - triangle[0];
    const float bb = dot(ab, ab), bc = dot(ab, ac), cc = dot(ac, ac);
    const float pb = dot(ap, ab), pc = dot(ap, ac);
    const float denominator = bb * cc - bc * bc;
    const float b = (cc * pb - bc * pc) / denominator;
    const float c = (bb * pc - bc * pb) / denominator;
    return {1 - b - c, b, c};
}

void QelProjectPointsToUnitSquare(const QelSSEMatrix& projection, std::span<float4> points) {
    constexpr QelSSEMatrix kToUnitCube = {
        {{0.5f, 0, 0, 0}, {0, 0.5f, 0, 0}, {0, 0, 0.5f, 0}, {0.5f, 0.5f, 0.5f, 1}}};
    const QelSSEMatrix matrix = kToUnitCube * projection;
    for (float4& point : points) {
        const float4 projected = matrix * point;
        const float w = projected.w;
        QEL_ASSERT(w >= 0, "The point is behind the camera");
        point = float4(projected.x / w, 1 - projected.y / w, projected.z / w, w);
    }
}

std::optional<QelVector3> QelMeshComputeFaceBarycentric(const QelSSEMatrix& projection,
                                                        const QelMesh& mesh, int32_t faceIndex,
                                                        const float4& screenPoint,
                                                        const QelSkinTransformer* skin) {
    if (!mesh.face || !mesh.vertex || faceIndex < 0 || faceIndex >= mesh.faces) return std::nullopt;
    const QelMeshFace& face = mesh.face[faceIndex];
    if (face.numPoints < 3 || !face.points) return std::nullopt;

    QelTriangle4 corners;
    for (int i = 0; i < 3; ++i) {
        const uint32_t vertex = face.points[i];
        if (!QelMeshHasVertex(mesh, vertex)) return std::nullopt;
        corners[i] = ToPoint(mesh.vertex[vertex]);
        if (skin) corners[i] = skin->SkinPoint(corners[i], int32_t(vertex));
        corners[i].w = 1;
    }
    QelProjectPointsToUnitSquare(projection, corners);
    const QelVector3 planar = QelComputeBarycentric2D(corners, screenPoint);
    return QelVector3{planar.x / corners[0].w, planar.y / corners[1].w, planar.z / corners[2].w};
}

std::optional<QelTriangle4> QelMeshGetTriangleUVs(const QelMesh& mesh, int32_t triangle,
                                                  const QelSSEMatrix& textureMatrix) {
    const uint32_t* vertices = TriangleVertices(mesh, triangle);
    if (!vertices || !mesh.texture) return std::nullopt;
    QelTriangle4 corners;
    for (int i = 0; i < 3; ++i) {
        // An extrusion may have fewer texture coordinates than positions.
        if (int64_t(vertices[i]) >= mesh.textures) return std::nullopt;
        const QelVector2& t = mesh.texture[vertices[i]];
        corners[i] = textureMatrix * float4(t.x, t.y, 0, 1);
    }
    if (!std::ranges::all_of(corners, IsOutsideUnitSquare)) return corners;
    for (float4& corner : corners) {
        corner.x = QelWrapToUnitInterval(corner.x);
        corner.y = QelWrapToUnitInterval(corner.y);
    }
    return corners;
}

std::optional<QelTriangle4> QelMeshGetTrianglePositions(const QelMesh& mesh, int32_t triangle) {
    const uint32_t* vertices = TriangleVertices(mesh, triangle);
    if (!vertices || !mesh.vertex) return std::nullopt;
    return QelTriangle4{ToPoint(mesh.vertex[vertices[0]]), ToPoint(mesh.vertex[vertices[1]]),
                        ToPoint(mesh.vertex[vertices[2]])};
}

std::optional<float4> QelMeshUVToXYZ(const QelMesh& mesh, int32_t triangle, const float4& uv,
                                     const QelSSEMatrix& textureMatrix) {
    const auto uvs = QelMeshGetTriangleUVs(mesh, triangle, textureMatrix);
    const auto positions = QelMeshGetTrianglePositions(mesh, triangle);
    if (!uvs || !positions) return std::nullopt;
    const auto weights = QelComputeBarycentric(*uvs, uv);
    if (!weights) return std::nullopt;
    const auto& [a, b, c] = *positions;
    const float4 xyz = a * weights->x + b * weights->y + c * weights->z;
    ReportBadFloats(xyz);
    return xyz * (1 / xyz.w);
}

std::optional<float> QelMeshTriangleUVDistance(const QelMesh& mesh, int32_t triangle,
                                               const float4& uv) {
    constexpr float kSmallest = 1e-24f;
    const auto uvs = QelMeshGetTriangleUVs(mesh, triangle);
    if (!uvs) return std::nullopt;
    const auto& [a, b, c] = *uvs;
    if (DistanceSquared2D(b, a) + DistanceSquared2D(c, a) <= kSmallest) return std::nullopt;
    return DistanceSquared2D(uv, (a + b + c) * (1 / 3.0f));
}

std::optional<float4> QelMeshDrevaneUVToXYZ(const QelMesh& mesh, const float4& uv,
                                            const int32_t materials[2], int32_t matrixCount) {
    QEL_ASSERT(matrixCount >= 0 && matrixCount <= 15,
               "The extrusion has an invalid number of texture matrices", matrixCount);
    if (!mesh.face || mesh.faces < 1) return std::nullopt;
    const int32_t triangle = NearestTriangle(mesh, uv, FrontMaterial(mesh, materials, matrixCount));
    return triangle < 0 ? std::nullopt : QelMeshUVToXYZ(mesh, triangle, uv);
}
