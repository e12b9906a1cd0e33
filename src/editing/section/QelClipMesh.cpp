#include "editing/section/QelClipMesh.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "base/QelAssert.h"
#include "editing/mesh/QelMeshCopy.h"
#include "editing/mesh/QelMeshPreparation.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshBounds.h"
#include "scene/settings/QelCrossSection.h"

namespace {

struct Part {
    QelClipTriangle triangle;
    const QelMeshFace* source;
};

// Streams that are missing or too short read as zeros.
template <class T>
T ElementAt(const T* stream, int32_t count, const uint32_t* indices, int corner) {
    if (!stream || !indices || indices[corner] >= uint32_t(count)) return {};
    return stream[indices[corner]];
}

QelClipTriangle GetTriangle(const QelMesh& mesh, const QelMeshFace& face) {
    QelClipTriangle triangle;
    for (int corner = 0; corner < 3; ++corner)
        triangle[corner] = {ElementAt(mesh.vertex, mesh.vertices, face.points, corner),
                            ElementAt(mesh.normal, mesh.normals, face.normals, corner),
                            ElementAt(mesh.texture, mesh.textures, face.textures, corner)};
    return triangle;
}

bool IsMadeOfTriangles(const QelMesh& mesh) {
    return mesh.vertex && mesh.face &&
           std::all_of(mesh.face, mesh.face + mesh.faces,
                       [](const QelMeshFace& face) { return face.numPoints == 3 && face.points; });
}

// Null without memory.
QelMesh* MakeMesh(const QelMesh& source, const std::vector<Part>& parts) {
    const int faces = int(parts.size()), corners = 3 * faces;
    QelMesh* mesh = QelCreateMesh(source.name, corners, faces, source.textures ? corners : 0,
                                  source.normals ? corners : 0, 0, 0);
    if (!mesh) return nullptr;
    for (int i = 0; i < faces; ++i) {
        QelMeshFace& face = mesh->face[i];
        face.numPoints = 3;
        face.points = QelTryAllocateArray<uint32_t>(3);
        if (!face.points) {
            QelReleaseRecord(mesh);
            return nullptr;
        }
        face.normals = face.attributes = face.textures = face.points;
        face.flags = parts[i].source->flags;
        face.materialID = parts[i].source->materialID;
        for (int corner = 0; corner < 3; ++corner) {
            const int index = 3 * i + corner;
            const QelClipCorner& from = parts[i].triangle[corner];
            face.points[corner] = uint32_t(index);
            mesh->vertex[index] = from.position;
            if (mesh->normal) mesh->normal[index] = from.normal;
            if (mesh->texture) mesh->texture[index] = from.texture;
        }
    }
    return mesh;
}

} // namespace

bool QelClipMesh(QelMesh* mesh, const QelSSEMatrix& toWorld, const float4& plane,
                 QelPlaneSide kept) {
    if (mesh) QelMeshDropMissingStreams(mesh);
    if (!mesh || !IsMadeOfTriangles(*mesh)) {
        QEL_ASSERT(!mesh, "Only a mesh of triangles can be cut");
        return false;
    }
    const float4 ownPlane = QelTransformPlane(plane, toWorld);
    std::vector<Part> parts;
    for (const QelMeshFace& face : std::span(mesh->face, size_t(mesh->faces))) {
        const QelTrianglePart part(GetTriangle(*mesh, face), ownPlane, kept);
        for (const QelClipTriangle& triangle : part.Triangles())
            parts.push_back({triangle, &face});
    }
    if (parts.empty() || parts.size() > std::numeric_limits<int32_t>::max() / 3) return false;

    QelMesh* rest = MakeMesh(*mesh, parts);
    if (!rest) return false;
    constexpr int32_t kMostMaterials = 9999;
    try {
        QelPrepareMesh(rest, {.materialCount = kMostMaterials});
    } catch (const qel_exception&) {
        QelReleaseRecord(rest);
        return false;
    }
    QelMeshCopyIdentity(*mesh, rest);
    rest->next = mesh->next;
    QelKillMesh(mesh);
    *mesh = *rest;
    QelMemoryFree(rest);
    QelMeshComputeBoundingBox(mesh);
    return true;
}
