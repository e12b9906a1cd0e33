#include "editing/mesh/QelMeshStreams.h"

#include <algorithm>
#include <bit>
#include <new>
#include <numeric>
#include <span>
#include <vector>

#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

constexpr uint32_t kNone = 0xFFFFFFFF;

// Numbers the different combinations of stream indices in order of appearance. All parts of the key
// are hashed: thousands of corners may share a position.
class VertexMerger {
public:
    struct Vertex {
        uint32_t position; // that of the first corner; welded ones may differ a little
        uint32_t normal, texture, attribute; // kNone for a stream that isn't there
        uint32_t next;                       // in the same bucket, or kNone
    };

    VertexMerger(const QelMesh& mesh, size_t corners)
        : fMesh(mesh),
          fFirst(std::max(mesh.vertices, 0), kNone),
          fBuckets(std::bit_ceil(corners / 4 + 1), kNone) {
        fVertices.reserve(fFirst.size());
    }

    uint32_t Add(const QelMeshFace& face, int corner) {
        const Vertex wanted = {face.points[corner], IndexAt(fMesh.normal, face.normals, corner),
                               IndexAt(fMesh.texture, face.textures, corner),
                               IndexAt(fMesh.attribute, face.attributes, corner), kNone};
        const uint32_t id = PositionId(wanted.position);
        uint32_t* link = &fBuckets[Hash(id, wanted) & (fBuckets.size() - 1)];
        while (*link != kNone) {
            Vertex& vertex = fVertices[*link];
            if (vertex.normal == wanted.normal && vertex.texture == wanted.texture &&
                vertex.attribute == wanted.attribute && PositionId(vertex.position) == id)
                return *link;
            link = &vertex.next;
        }
        const uint32_t number = uint32_t(fVertices.size());
        *link = number;
        if (fFirst[id] == kNone) fFirst[id] = number;
        fVertices.push_back(wanted);
        return number;
    }

    std::span<const Vertex> Vertices() const { return fVertices; }

    // The first vertex with the same position.
    uint32_t FirstOf(const Vertex& vertex) const { return fFirst[PositionId(vertex.position)]; }

private:
    static uint32_t IndexAt(const void* stream, const uint32_t* indices, int corner) {
        return stream && indices ? indices[corner] : kNone;
    }

    static uint64_t Hash(uint32_t id, const Vertex& vertex) {
        constexpr uint64_t kSpread = 0x9E3779B97F4A7C15; // no regular distance maps onto another
        uint64_t hash = id * kSpread;
        for (const uint32_t index : {vertex.normal, vertex.texture, vertex.attribute})
            hash = (hash ^ (hash >> 32) ^ index) * kSpread;
        return hash >> 32;
    }

    // The welder may have merged several positions. The host's ids may be invalid.
    uint32_t PositionId(uint32_t position) const {
        const uint32_t id = fMesh.positionIDs ? fMesh.positionIDs[position] : position;
        return id < fFirst.size() ? id : position;
    }

    const QelMesh& fMesh;
    std::vector<uint32_t> fFirst;   // by position id
    std::vector<uint32_t> fBuckets; // a power of two
    std::vector<Vertex> fVertices;
};

template <class T>
QelMemoryPtr<T> Gather(const T* stream, uint32_t VertexMerger::Vertex::*index,
                       std::span<const VertexMerger::Vertex> vertices) {
    if (!stream) return nullptr;
    QelMemoryPtr<T> merged(QelAllocateArray<T>(vertices.size()));
    std::transform(vertices.begin(), vertices.end(), merged.get(), [&](const auto& vertex) {
        return vertex.*index == kNone ? T{} : stream[vertex.*index];
    });
    return merged;
}

QelMemoryPtr<uint32_t> GatherPositionIds(const VertexMerger& merger) {
    QelMemoryPtr<uint32_t> ids(QelAllocateArray<uint32_t>(merger.Vertices().size()));
    std::transform(merger.Vertices().begin(), merger.Vertices().end(), ids.get(),
                   [&](const auto& vertex) { return merger.FirstOf(vertex); });
    return ids;
}

struct BoneWeights {
    QelMemoryPtr<QelMeshBoneWeight> weights;
    int32_t count;
};

// A bone affects every vertex made from its position.
std::vector<BoneWeights> RemapBones(const QelMesh& mesh,
                                    std::span<const VertexMerger::Vertex> vertices) {
    std::vector<BoneWeights> remapped;
    if (!mesh.bones || mesh.numBones < 1) return remapped;
    const auto positionOf = [&](uint32_t vertex) { return vertices[vertex].position; };
    std::vector<uint32_t> byPosition(vertices.size());
    std::iota(byPosition.begin(), byPosition.end(), 0);
    std::ranges::stable_sort(byPosition, {}, positionOf);
    for (int32_t i = 0; i < mesh.numBones; ++i) {
        std::vector<QelMeshBoneWeight> weights;
        const QelMeshBone& bone = mesh.bones[i];
        for (int32_t j = 0; bone.weights && j < bone.weightCount; ++j) {
            const QelMeshBoneWeight& weight = bone.weights[j];
            for (const uint32_t vertex :
                 std::ranges::equal_range(byPosition, uint32_t(weight.position), {}, positionOf))
                weights.push_back({int32_t(vertex), weight.weight});
        }
        remapped.push_back(
            {QelMemoryPtr<QelMeshBoneWeight>(QelAllocateArray<QelMeshBoneWeight>(weights.size())),
             int32_t(weights.size())});
        std::copy(weights.begin(), weights.end(), remapped.back().weights.get());
    }
    return remapped;
}

template <class T>
void Replace(T** array, QelMemoryPtr<T> merged) {
    QelRelease(array);
    *array = merged.release();
}

template <class T>
void Replace(T** array, int32_t* count, QelMemoryPtr<T> merged, size_t mergedCount) {
    *count = merged ? int32_t(mergedCount) : 0;
    Replace(array, std::move(merged));
}

bool HasCorners(const QelMeshFace& face) { return face.numPoints > 0 && face.points; }

// If the face shares the array with its points, it gets its own before the change.
void ClampIndices(QelMeshFace* face, uint32_t** indices, int32_t count) {
    if (!*indices || count < 1) return;
    const std::span corners(*indices, size_t(face->numPoints));
    const auto isInRange = [&](uint32_t index) { return index < uint32_t(count); };
    if (std::ranges::all_of(corners, isInRange)) return;
    if (*indices == face->points && indices != &face->points) {
        auto* own = QelAllocateArray<uint32_t>(face->numPoints);
        std::ranges::copy(corners, own);
        *indices = own;
    }
    for (uint32_t& index : std::span(*indices, corners.size()))
        index = uint32_t(std::clamp(int32_t(index), 0, count - 1));
}

// Assigns the new vertices to the corners, and the same index array to every stream of the mesh.
void RenumberFaces(QelMesh* mesh, const uint32_t* newIndex) {
    for (QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        if (!HasCorners(face)) continue;
        const auto share = [&](const void* stream, uint32_t** indices) {
            if (!stream) return;
            if (*indices != face.points) QelRelease(indices);
            *indices = face.points;
        };
        share(mesh->normal, &face.normals);
        share(mesh->texture, &face.textures);
        share(mesh->attribute, &face.attributes);
        std::copy_n(newIndex, face.numPoints, face.points);
        newIndex += face.numPoints;
    }
}

// Allocates everything before it changes the mesh.
void MergeStreams(QelMesh* mesh) {
    const size_t corners = QelMeshCountFacePoints(*mesh);
    VertexMerger merger(*mesh, corners);
    std::vector<uint32_t> newIndices;
    newIndices.reserve(corners);
    for (const QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        for (int corner = 0; HasCorners(face) && corner < face.numPoints; ++corner)
            newIndices.push_back(merger.Add(face, corner));
    }

    using Vertex = VertexMerger::Vertex;
    const std::span<const Vertex> vertices = merger.Vertices();
    QelMemoryPtr<QelVector3> vertex = Gather(mesh->vertex, &Vertex::position, vertices);
    QelMemoryPtr<QelVector3> normal = Gather(mesh->normal, &Vertex::normal, vertices);
    QelMemoryPtr<QelVector2> texture = Gather(mesh->texture, &Vertex::texture, vertices);
    QelMemoryPtr<QelVector3> attribute = Gather(mesh->attribute, &Vertex::attribute, vertices);
    QelMemoryPtr<uint32_t> positionIds = GatherPositionIds(merger);
    std::vector<BoneWeights> bones = RemapBones(*mesh, vertices);

    RenumberFaces(mesh, newIndices.data());
    Replace(&mesh->vertex, &mesh->vertices, std::move(vertex), vertices.size());
    Replace(&mesh->normal, &mesh->normals, std::move(normal), vertices.size());
    Replace(&mesh->texture, &mesh->textures, std::move(texture), vertices.size());
    Replace(&mesh->attribute, &mesh->attributes, std::move(attribute), vertices.size());
    Replace(&mesh->positionIDs, std::move(positionIds));
    Replace<QelVector3>(&mesh->tangent, &mesh->tangents, nullptr, 0); // of the old vertices
    Replace<QelVector3>(&mesh->binormal, &mesh->binormals, nullptr, 0);
    for (size_t i = 0; i < bones.size(); ++i)
        Replace(&mesh->bones[i].weights, &mesh->bones[i].weightCount, std::move(bones[i].weights),
                bones[i].count);
}

} // namespace

void QelMeshClampIndices(QelMesh* mesh) {
    for (QelMeshFace& face : QelMeshGetFaces(*mesh)) {
        if (!HasCorners(face)) continue;
        // Shared arrays first, while `points` still has its original values.
        ClampIndices(&face, &face.normals, mesh->normals);
        ClampIndices(&face, &face.textures, mesh->textures);
        ClampIndices(&face, &face.attributes, mesh->attributes);
        ClampIndices(&face, &face.points, mesh->vertices);
    }
}

void QelMeshUnifyStreams(QelMesh* mesh, QelWinding winding) try {
    if (mesh->meshKind == kQelMeshExtrusion && mesh->extraMeshData) {
        QelMeshSetSingleTriangleFaces(mesh, false); // the host has made triangles of it
        return;
    }
    QelMeshReleaseEdges(mesh);
    const bool hasStreams = mesh->normal || mesh->texture || mesh->attribute;
    if (!hasStreams || !mesh->vertex || !mesh->face || mesh->faces < 1) return;
    MergeStreams(mesh);
    mesh->streamsUnified = 0;
    QelMeshBuildTriangleList(mesh, winding);
    mesh->streamsUnified = 1;
} catch (const std::bad_alloc&) {
    QelThrowMemoryError();
}

void QelMeshCreateDefaultTexCoords(QelMesh* mesh) {
    if (!mesh->vertex || mesh->vertices < 1 || !mesh->face || mesh->faces < 1 || mesh->textures > 1)
        return;
    auto* texture = QelAllocateZeroed<QelVector2>(mesh->vertices);
    QelRelease(&mesh->texture);
    mesh->texture = texture;
    mesh->textures = mesh->vertices;

    for (QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
        if (!HasCorners(face)) continue;
        // Clearing an array that is also `points` would destroy the mesh.
        if (!face.textures || face.textures == face.points)
            face.textures = QelAllocateArray<uint32_t>(face.numPoints);
        std::fill_n(face.textures, face.numPoints, 0);
    }
}
