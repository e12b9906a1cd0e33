#include "scene/mesh/QelMeshNormals.h"

#include <cmath>
#include <span>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelPolygonArea.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

constexpr uint32_t kNoIndex = 0xFFFFFFFF;

bool IsIn(uint32_t index, int32_t count) { return count > 0 && index < uint32_t(count); }

bool IsFinite(const QelVector3& v) {
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}
bool IsFinite(const QelVector2& v) { return std::isfinite(v.x) && std::isfinite(v.y); }

// Where a corner reads its position and texture coordinate. They share one index in a prepared
// mesh; the meshes of extrusions keep their own streams, of different lengths.
struct Corner {
    uint32_t position, texCoord;
};

Corner CornerOf(const QelMesh& mesh, const QelMeshFace& face, int corner) {
    const uint32_t vertexIndex = face.points[corner];
    const uint32_t texCoordIndex = face.textures ? face.textures[corner] : kNoIndex;
    QEL_ASSERT(vertexIndex == texCoordIndex);
    return {IsIn(vertexIndex, mesh.vertex ? mesh.vertices : 0) ? vertexIndex : kNoIndex,
            IsIn(texCoordIndex, mesh.texture ? mesh.textures : 0) ? texCoordIndex : kNoIndex};
}

// The values at three corners, one row for each coordinate. What isn't there or isn't finite is 0.
struct TangentInput {
    float x[3] = {}, y[3] = {}, z[3] = {}, u[3] = {}, v[3] = {};

    // A bad position takes the texture coordinate with it.
    void Set(int corner, const QelMesh& mesh, const Corner& from) {
        if (from.position != kNoIndex) {
            const QelVector3& p = mesh.vertex[from.position];
            if (!IsFinite(p)) return;
            x[corner] = p.x, y[corner] = p.y, z[corner] = p.z;
        }
        if (from.texCoord != kNoIndex) {
            const QelVector2& t = mesh.texture[from.texCoord];
            if (!IsFinite(t)) return;
            u[corner] = t.x, v[corner] = t.y;
        }
    }

    void Compute(QelVector3* tangent, QelVector3* binormal) const {
        QelComputeTriangleTangents(x, y, z, u, v, tangent, binormal);
    }
};

bool IsTriangleOrMore(const QelMesh& mesh, int32_t face) {
    return mesh.face && IsIn(face, mesh.faces) && mesh.face[face].numPoints >= 3 &&
           mesh.face[face].points;
}

void RepairCorner(QelMesh* mesh, const Corner& corner) {
    QelVector3* position = corner.position == kNoIndex ? nullptr : &mesh->vertex[corner.position];
    QelVector2* texCoord = corner.texCoord == kNoIndex ? nullptr : &mesh->texture[corner.texCoord];
    const bool isBadPosition = position && !IsFinite(*position);
    if (isBadPosition) *position = {0, 0, 0};
    if (texCoord && (isBadPosition || !IsFinite(*texCoord))) *texCoord = {0, 0};
}

// Perpendicular to the normal and the tangent, on the side where v grows.
QelVector3 BinormalAt(const QelVector3& normal, const QelVector3& tangent,
                      const QelVector3& alongV) {
    QelVector3 binormal;
    QelVectorCrossProduct(normal, tangent, &binormal);
    if (QelVectorDotProduct(alongV, binormal) < 0) QelVectorNegate(&binormal);
    return binormal;
}

// Frees an array of another length and makes a zeroed one if there is none.
bool FitArray(QelVector3** array, int32_t* count, int32_t wanted) {
    if (*count != wanted) QelRelease(array);
    if (!*array) *array = QelTryAllocateArray<QelVector3>(wanted);
    *count = *array ? wanted : 0;
    if (*array) std::fill_n(*array, wanted, QelVector3{});
    return *array;
}

} // namespace

bool QelMeshComputeFaceNormalVector(float4* normal, const QelMesh& mesh, int32_t face,
                                    const QelSkinTransformer* skin) {
    *normal = float4(0, 0, 1, 0);
    if (!IsTriangleOrMore(mesh, face) || !mesh.vertex) return false;
    const std::span corners(mesh.face[face].points, size_t(mesh.face[face].numPoints));
    QelPolygonArea area;
    for (const uint32_t vertex : corners) {
        if (!IsIn(vertex, mesh.vertices)) return false;
        const QelVector3& p = mesh.vertex[vertex];
        float4 position(p.x, p.y, p.z, 1);
        if (skin) skin->SkinPoint(&position, position, vertex);
        area.Add(position);
    }
    return area.GetNormal(normal);
}

bool QelMeshComputeFaceNormal(QelMesh* mesh, int32_t face) {
    float4 normal;
    const bool isGood = QelMeshComputeFaceNormalVector(&normal, *mesh, face);
    mesh->face[face].faceNormal = {normal.x, normal.y, normal.z};
    return isGood;
}

void QelMeshComputeTriangleTangents(float4* tangent, float4* binormal, const QelMesh& mesh,
                                    int32_t face, bool reversed) {
    TangentInput input;
    for (int i = 0; i < 3 && IsTriangleOrMore(mesh, face); ++i)
        input.Set(i, mesh, CornerOf(mesh, mesh.face[face], reversed ? 2 - i : i));
    QelVector3 t, b;
    input.Compute(&t, &b);
    QelVectorToFloat4(tangent, t);
    QelVectorToFloat4(binormal, b);
}

void QelMeshComputeFaceTangents(QelMesh* mesh, int32_t faceIndex, FILE* report) {
    if (!IsTriangleOrMore(*mesh, faceIndex)) return;
    const QelMeshFace& face = mesh->face[faceIndex];
    TangentInput input;
    for (int i = 0; i < 3; ++i) {
        const Corner corner = CornerOf(*mesh, face, i);
        RepairCorner(mesh, corner);
        input.Set(i, *mesh, corner);
    }
    QelVector3 tangent, alongV;
    input.Compute(&tangent, &alongV);

    for (int i = 0; i < face.numPoints; ++i) {
        const uint32_t vertex = face.points[i];
        QelVector3 binormal = {0, 0, 0};
        if (mesh->tangent && IsIn(vertex, mesh->tangents)) mesh->tangent[vertex] = tangent;
        if (mesh->binormal && IsIn(vertex, mesh->binormals) && mesh->normal &&
            IsIn(vertex, mesh->normals)) {
            binormal = BinormalAt(mesh->normal[vertex], tangent, alongV);
            mesh->binormal[vertex] = binormal;
        }
        if (!report) continue;
        fprintf(report, "Tangent/Binormal for vertex %d - (%f %f %f)", int(vertex), tangent.x,
                tangent.y, tangent.z);
        if (mesh->binormal) {
            fprintf(report, "(%f %f %f)\n", binormal.x, binormal.y, binormal.z);
        } else {
            fprintf(report, "(0 0 0)\n");
        }
    }
}

void QelMeshComputeTangents(QelErrorCode* error, QelMesh* mesh, bool withBinormals) {
    *error = QEL_ERROR_NONE;
    if (!mesh->face || mesh->faces < 1 || !mesh->texture || mesh->textures < 1) return;
    if (!FitArray(&mesh->tangent, &mesh->tangents, mesh->textures) ||
        (withBinormals && !FitArray(&mesh->binormal, &mesh->binormals, mesh->textures))) {
        QelSetMemoryError(error);
        return;
    }
    for (int32_t face = 0; face < mesh->faces; ++face)
        QelMeshComputeFaceTangents(mesh, face);
}
