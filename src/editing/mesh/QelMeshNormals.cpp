#include "editing/mesh/QelMeshNormals.h"

#include <algorithm>

#include "base/QelAssert.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/skin/QelFaceNormals.h"

namespace {

constexpr uint32_t kNoIndex = 0xFFFFFFFF;

bool IsIn(uint32_t index, int32_t count) { return count > 0 && index < uint32_t(count); }

// The indices of a corner's position and texture coordinate. Prepared meshes use one index for
// both; extrusions have separate streams of different lengths.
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

// The values at three corners. Missing values and those that aren't finite are 0.
struct TangentInput {
    QelVector3 positions[3] = {};
    QelVector2 texCoords[3] = {};

    // A bad position also clears the texture coordinate.
    void Set(int corner, const QelMesh& mesh, const Corner& from) {
        if (from.position != kNoIndex) {
            if (!IsFinite(mesh.vertex[from.position])) return;
            positions[corner] = mesh.vertex[from.position];
        }
        if (from.texCoord != kNoIndex && IsFinite(mesh.texture[from.texCoord]))
            texCoords[corner] = mesh.texture[from.texCoord];
    }

    QelTangents Compute() const { return TriangleTangents(positions, texCoords); }
};

bool IsTriangleOrMore(const QelMesh& mesh, int32_t face) {
    return QelMeshHasFace(mesh, face) && mesh.face[face].numPoints >= 3 && mesh.face[face].points;
}

void RepairCorner(QelMesh* mesh, const Corner& corner) {
    QelVector3* position = corner.position == kNoIndex ? nullptr : &mesh->vertex[corner.position];
    QelVector2* texCoord = corner.texCoord == kNoIndex ? nullptr : &mesh->texture[corner.texCoord];
    const bool isBadPosition = position && !IsFinite(*position);
    if (isBadPosition) *position = {0, 0, 0};
    if (texCoord && (isBadPosition || !IsFinite(*texCoord))) *texCoord = {0, 0};
}

// Perpendicular to normal and tangent, on the side where v grows.
QelVector3 BinormalAt(const QelVector3& normal, const QelTangents& frame) {
    const QelVector3 binormal = Cross(normal, frame.tangent);
    return Dot(frame.bitangent, binormal) < 0 ? -binormal : binormal;
}

// Resizes an array if necessary and fills it with zeros.
void FitArray(QelVector3** array, int32_t* count, int32_t wanted) {
    if (*count != wanted) QelRelease(array);
    *count = 0;
    if (!*array) *array = QelAllocateArray<QelVector3>(wanted);
    *count = wanted;
    std::fill_n(*array, wanted, QelVector3{});
}

} // namespace

bool QelMeshComputeFaceNormal(QelMesh* mesh, int32_t face) {
    if (!QelMeshHasFace(*mesh, face)) return false;
    const auto normal = QelMeshComputeFaceNormalVector(*mesh, face);
    mesh->face[face].faceNormal = normal.value_or(QelVector3{0, 0, 1});
    return normal.has_value();
}

QelTangents QelMeshComputeTriangleTangents(const QelMesh& mesh, int32_t face, bool reversed) {
    TangentInput input;
    for (int i = 0; i < 3 && IsTriangleOrMore(mesh, face); ++i)
        input.Set(i, mesh, CornerOf(mesh, mesh.face[face], reversed ? 2 - i : i));
    return input.Compute();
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
    const QelTangents frame = input.Compute();

    for (int i = 0; i < face.numPoints; ++i) {
        const uint32_t vertex = face.points[i];
        QelVector3 binormal = {0, 0, 0};
        if (mesh->tangent && IsIn(vertex, mesh->tangents)) mesh->tangent[vertex] = frame.tangent;
        if (mesh->binormal && IsIn(vertex, mesh->binormals) && mesh->normal &&
            IsIn(vertex, mesh->normals)) {
            binormal = BinormalAt(mesh->normal[vertex], frame);
            mesh->binormal[vertex] = binormal;
        }
        if (!report) continue;
        fprintf(report, "Tangent/Binormal for vertex %d - (%f %f %f)", int(vertex), frame.tangent.x,
                frame.tangent.y, frame.tangent.z);
        if (mesh->binormal) {
            fprintf(report, "(%f %f %f)\n", binormal.x, binormal.y, binormal.z);
        } else {
            fprintf(report, "(0 0 0)\n");
        }
    }
}

void QelMeshComputeTangents(QelMesh* mesh, bool withBinormals) {
    if (!mesh->face || mesh->faces < 1 || !mesh->texture || mesh->textures < 1) return;
    FitArray(&mesh->tangent, &mesh->tangents, mesh->textures);
    if (withBinormals) FitArray(&mesh->binormal, &mesh->binormals, mesh->textures);
    for (int32_t face = 0; face < mesh->faces; ++face)
        QelMeshComputeFaceTangents(mesh, face);
}
