#include "scene/skin/QelSkinTransformer.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <new>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "scene/skin/QelFaceNormals.h"

namespace {

// Calls body(i) for each i below `count` on all cores. Each kind of loop has its own partitioner,
// which sends the same vertices to the same core in every frame.
template <class Body>
void ForEachInParallel(int32_t count, tbb::affinity_partitioner* partitioner, const Body& body) {
    tbb::parallel_for(
        tbb::blocked_range<int32_t>(0, count),
        [&](const tbb::blocked_range<int32_t>& range) {
            for (int32_t i = range.begin(); i < range.end(); ++i)
                body(i);
        },
        *partitioner);
}

constexpr QelVector3 kNoNormal = {0, 0, 1};

} // namespace

QelSkinTransformer::QelSkinTransformer(const QelMesh* mesh, const QelDLNode* node,
                                       uint32_t streams) {
    Bind(mesh, node);
    if (!IsValid()) return;
    if ((streams & kQelSkinVertexStreams) && BuildSkinnedStreams())
        fStreamFlags |= kQelSkinVertexStreams;
    fPoseTime = node->timestamp;
}

void QelSkinTransformer::Bind(const QelMesh* mesh, const QelDLNode* node) {
    const QelDLBoneInformation* pose = node ? node->boneInformation : nullptr;
    if (!mesh || mesh->vertices < 1 || mesh->numBones < 1 || !pose || !pose->boneMatrices) return;
    fBones = QelDLPrepareBoneMatrices(pose->boneMatrices, mesh->numBones);
    if (!IsValid()) return;
    fWeights = QelDLBuildVertexWeights(*mesh);
    fMesh = mesh;
    fPose = node;
}

uint32_t QelSkinTransformer::GetChangeFlags(const QelMesh* mesh, const QelDLNode* node,
                                            uint32_t streams) const {
    constexpr uint32_t kEverything =
        kQelSkinOtherMeshOrNode | kQelSkinOtherPose | kQelSkinOtherStreams;
    uint32_t changes = IsValid() ? 0 : kEverything;
    if (streams != fStreamFlags) changes |= kQelSkinOtherStreams;
    if (!node || node->timestamp != fPoseTime) changes |= kQelSkinOtherPose;
    if (mesh != fMesh || node != fPose) changes |= kQelSkinOtherMeshOrNode;
    return changes;
}

const QelVector3* QelSkinTransformer::SkinnedStream(const Stream& stream) const {
    const bool exists = HasSkinnedStreams() && stream;
    QEL_ASSERT(exists, "There is no such skinned stream");
    return exists ? stream.get() : nullptr;
}

const QelVector3* QelSkinTransformer::GetSkinnedVertices() const {
    return SkinnedStream(fSkinnedVertices);
}
const QelVector3* QelSkinTransformer::GetSkinnedNormals() const {
    return SkinnedStream(fSkinnedNormals);
}
const QelVector3* QelSkinTransformer::GetSkinnedTangents() const {
    return SkinnedStream(fSkinnedTangents);
}
const QelVector3* QelSkinTransformer::GetSkinnedBinormals() const {
    return SkinnedStream(fSkinnedBinormals);
}

bool QelSkinTransformer::HasVertex(int32_t vertex) const {
    const bool exists = fMesh && vertex >= 0 && vertex < fMesh->vertices;
    QEL_ASSERT(exists, "There is no such vertex", vertex);
    return exists;
}

float4 QelSkinTransformer::SkinPoint(const float4& point, int32_t vertex) const {
    if (!HasVertex(vertex)) return float4(0, 0, 0, 1);
    return QelDLSkinPoint(point, fBones.points.data(), fWeights[vertex]);
}

float4 QelSkinTransformer::SkinNormal(const float4& normal, int32_t vertex) const {
    if (!HasVertex(vertex)) return float4(0);
    return QelDLSkinPoint(normal, fBones.normals.data(), fWeights[vertex]);
}

QelVector3 QelSkinTransformer::GetFaceNormal(int32_t face) const {
    if (!fMesh) return kNoNormal;
    const bool exists = face >= 0 && face < fMesh->faces;
    QEL_ASSERT(exists, "There is no such face", face);
    if (!exists) return kNoNormal;
    if (fFaceNormals) return fFaceNormals[face];
    return QelMeshComputeFaceNormalVector(*fMesh, face, this).value_or(kNoNormal);
}

bool QelSkinTransformer::BuildSkinnedStreams() try {
    for (Stream* stream :
         {&fSkinnedVertices, &fSkinnedNormals, &fSkinnedTangents, &fSkinnedBinormals})
        stream->reset();
    if (!fMesh) return false;

    struct Source {
        const QelVector3* vectors;
        int32_t count;
        Stream* stream;
        const QelSSEMatrix* matrices;
        float w;
    };
    const QelSSEMatrix* bones = fBones.points.data();
    const QelSSEMatrix* normals = fBones.normals.data();
    const int32_t vertices = fMesh->vertices;
    std::vector<Source> sources = {
        {fMesh->vertex, vertices, &fSkinnedVertices, bones, 1},
        {fMesh->normal, fMesh->normals, &fSkinnedNormals, normals, 0},
        {fMesh->tangent, fMesh->tangents, &fSkinnedTangents, normals, 0},
        {fMesh->binormal, fMesh->binormals, &fSkinnedBinormals, normals, 0}};
    std::erase_if(sources, [&](const Source& s) { return !s.vectors || s.count < vertices; });

    std::vector<Stream> streams;
    for (size_t i = 0; i < sources.size(); ++i)
        streams.push_back(std::make_unique_for_overwrite<QelVector3[]>(std::max(vertices, 0)));
    static tbb::affinity_partitioner partitioner;
    ForEachInParallel(vertices, &partitioner, [&](int32_t vertex) {
        const std::span<const QelDLInfluence> influences = fWeights[vertex];
        for (size_t i = 0; i < sources.size(); ++i) {
            const QelVector3& v = sources[i].vectors[vertex];
            streams[i][vertex] = ToVector3(QelDLSkinPoint(float4(v.x, v.y, v.z, sources[i].w),
                                                          sources[i].matrices, influences));
        }
    });
    for (size_t i = 0; i < sources.size(); ++i)
        *sources[i].stream = std::move(streams[i]);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

bool QelSkinTransformer::BuildFaceNormalStream() try {
    fFaceNormals.reset();
    if (!fMesh) return false;
    if (fMesh->faces < 1) return true;
    auto normals = std::make_unique_for_overwrite<QelVector3[]>(fMesh->faces);
    static tbb::affinity_partitioner partitioner;
    ForEachInParallel(fMesh->faces, &partitioner, [&](int32_t face) {
        normals[face] = QelMeshComputeFaceNormalVector(*fMesh, face, this).value_or(kNoNormal);
    });
    fFaceNormals = std::move(normals);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}
