#include "scene/skin/QelDLSkinning.h"

#include <algorithm>
#include <new>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelMemory.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "records/engine/QelErrorCode.h"
#include "scene/skin/QelPositionBox.h"

namespace {

template <class Matrix>
float4 Blend(const Matrix* bones, const float4& point, std::span<const QelDLInfluence> influences) {
    float4 sum(0);
    for (const auto& [bone, weight] : QelDLGetVertexInfluences(influences)) {
        if (weight != 0) sum += QelSSEMatrix(bones[bone]) * point * weight;
    }
    sum.w = 0;
    return sum;
}

bool IsValidBone(const QelMeshBone& bone, int32_t vertices) {
    if (bone.weightCount > 0 && !bone.weights) return false;
    for (int32_t i = 0; i < bone.weightCount; ++i) {
        const int32_t position = bone.weights[i].position;
        if (position < 0 || position >= vertices) return false;
    }
    return true;
}

} // namespace

QelDLInfluenceLists QelDLBuildVertexWeights(const QelMesh& mesh) {
    QelDLInfluenceLists lists;
    const std::span bones(mesh.bones, mesh.bones ? std::max(mesh.numBones, 0) : 0);
    const bool isValid = std::all_of(bones.begin(), bones.end(), [&](const QelMeshBone& bone) {
        return IsValidBone(bone, mesh.vertices);
    });
    QEL_ASSERT(isValid, "A bone refers to a vertex that doesn't exist");
    if (!isValid || mesh.vertices <= 0) return lists;

    // Count the influences, turn the counts into the start of each list, and let filling advance
    // the starts to the ends.
    std::vector<uint32_t>& ends = lists.fEnds;
    ends.resize(mesh.vertices);
    for (const QelMeshBone& bone : bones) {
        for (int32_t i = 0; i < bone.weightCount; ++i)
            ++ends[bone.weights[i].position];
    }
    uint32_t total = 0;
    for (uint32_t& end : ends)
        total += std::exchange(end, total);
    lists.fInfluences.resize(total);
    for (const QelMeshBone& bone : bones) {
        const uint32_t index = &bone - bones.data();
        for (int32_t i = 0; i < bone.weightCount; ++i)
            lists.fInfluences[ends[bone.weights[i].position]++] = {index, bone.weights[i].weight};
    }
    return lists;
}

QelDLBoneMatrices QelDLPrepareBoneMatrices(const QelMatrix* boneMatrices, int32_t count) try {
    constexpr int32_t kMostBones = 65536;
    if (count < 0 || count > kMostBones) return {};
    QelDLBoneMatrices bones;
    bones.points.reserve(count);
    bones.normals.reserve(count);
    for (int32_t i = 0; i < count; ++i) {
        const auto inverse = Inverse(boneMatrices[i]);
        if (!inverse) return {};
        bones.points.push_back(boneMatrices[i]);
        bones.normals.push_back(Transposed(*inverse));
    }
    return bones;
} catch (const std::bad_alloc&) {
    return {};
}

std::array<QelDLInfluence, 4> QelDLGetVertexInfluences(std::span<const QelDLInfluence> influences) {
    std::array<QelDLInfluence, 4> slots = {{{0, 1}}};
    if (influences.size() > slots.size()) return slots;
    std::copy(influences.begin(), influences.end(), slots.begin());
    if (influences.size() == slots.size())
        slots[3].weight = 1 - (slots[0].weight + slots[1].weight + slots[2].weight);
    return slots;
}

float4 QelDLSkinPoint(const float4& point, const QelSSEMatrix* bones,
                      std::span<const QelDLInfluence> influences) {
    return Blend(bones, point, influences);
}

float4 QelDLSkinVertex(const QelMesh& mesh, const QelMatrix* boneMatrices,
                       const QelDLInfluenceLists& lists, int32_t vertex) {
    return Blend(boneMatrices, ToPoint(mesh.vertex[vertex]), lists[vertex]);
}

float4 QelDLSkinVertexNormal(const QelMesh& mesh, const QelMatrix* normalMatrices,
                             const QelDLInfluenceLists& lists, int32_t normal) {
    return Blend(normalMatrices, ToPoint(mesh.normal[normal]), lists[normal]);
}

void QelDLSkinMesh(const QelMesh& mesh, const QelMatrix* boneMatrices, QelMesh* out) {
    const QelDLInfluenceLists lists = QelDLBuildVertexWeights(mesh);
    for (int32_t i = 0; i < mesh.vertices; ++i) {
        out->vertex[i] = ToVector3(QelDLSkinVertex(mesh, boneMatrices, lists, i));
        QelReportDamage(out->vertex[i]);
    }

    std::vector<QelMatrix> normalMatrices(boneMatrices, boneMatrices + mesh.numBones);
    for (QelMatrix& matrix : normalMatrices)
        matrix = Transposed(AffineInverse(matrix).value_or(matrix));
    for (int32_t i = 0; i < mesh.normals; ++i) {
        out->normal[i] = ToVector3(QelDLSkinVertexNormal(mesh, normalMatrices.data(), lists, i));
        QelReportDamage(out->normal[i]);
    }
}

QelBoundingBox9 QelDLComputeSkinnedMeshBoundingBox(const QelMesh& mesh, const QelMatrix& transform,
                                                   const QelMatrix* boneMatrices) try {
    const QelDLInfluenceLists lists = QelDLBuildVertexWeights(mesh);
    QelPositionBox box;
    for (int32_t i = 0; i < mesh.vertices; ++i) {
        const float4 skinned = QelDLSkinVertex(mesh, boneMatrices, lists, i);
        box.Extend(TransformPoint(transform, ToVector3(skinned)));
    }
    return box.Get();
} catch (const std::bad_alloc&) {
    throw qel_exception(QEL_ERROR_MEMORY);
}
