#include "scene/skin/QelDLSkinning.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <new>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelMemory.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/engine/QelErrorCode.h"

namespace {

// Coordinates from here on come from damaged bone matrices.
constexpr float kSuspicious = 1e8f;

template <class Matrix>
float4 Blend(const Matrix* bones, const float4& point, std::span<const QelDLInfluence> influences) {
    float4 sum(0);
    for (const auto& [bone, weight] : QelDLGetVertexInfluences(influences)) {
        if (weight != 0) sum += QelSSEMatrix(bones[bone]) * point * weight;
    }
    sum.w = 0;
    return sum;
}

bool IsSuspicious(float value) { return !(std::fabs(value) < kSuspicious); }

// One report for each coordinate.
void ReportSuspicious(const float4& point, const char* name, const char* text) {
    for (int axis = 0; axis < 3; ++axis) {
        if (!IsSuspicious(point[axis])) continue;
        char expression[64];
        char message[160];
        snprintf(expression, sizeof expression, "[ fabs(%s.%c)<1.0e+8 ]", name, "xyz"[axis]);
        snprintf(message, sizeof message,
                 "Suspicious %s %c coord value!...  Bad iBoneInfo->boneMatrices stream possible.",
                 text, "XYZ"[axis]);
        QelAssertFailed(QEL_SOURCE_POSITION, expression, message);
    }
}

bool IsValidBone(const QelMeshBone& bone, int32_t vertices) {
    if (bone.weightCount > 0 && !bone.weights) return false;
    for (int32_t i = 0; i < bone.weightCount; ++i) {
        const int32_t position = bone.weights[i].position;
        if (position < 0 || position >= vertices) return false;
    }
    return true;
}

struct Range {
    float min = kSuspicious;
    float max = -kSuspicious;

    void Extend(float value) {
        min = std::min(min, value);
        max = std::max(max, value);
    }
};

QelBoundingBox9 BoxOf(const Range (&range)[3]) {
    const auto centre = [](const Range& r) { return (r.min + r.max) * 0.5f; };
    return {range[0].min,     range[0].max, centre(range[0]), range[1].min,    range[1].max,
            centre(range[1]), range[2].min, range[2].max,     centre(range[2])};
}

} // namespace

QelDLInfluenceLists QelDLBuildVertexWeights(const QelMesh& mesh) {
    QelDLInfluenceLists lists;
    const std::span bones(mesh.bones, mesh.bones ? std::max(mesh.numBones, 0) : 0);
    const bool isValid = std::all_of(bones.begin(), bones.end(), [&](const QelMeshBone& bone) {
        return IsValidBone(bone, mesh.vertices);
    });
    QEL_ASSERT(isValid, "Bad Vertex ID Or Invalid vertexweight vector");
    if (!isValid || mesh.vertices <= 0) return lists;

    // Count, turn the counts into the start of each list, and let filling move the starts to the
    // ends.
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
        const float4 position = QelDLSkinVertex(mesh, boneMatrices, lists, i);
        ReportSuspicious(position, "newVertex", "transformedVertex");
        out->vertex[i] = ToVector3(position);
    }

    std::vector<QelMatrix> normalMatrices(boneMatrices, boneMatrices + mesh.numBones);
    for (QelMatrix& matrix : normalMatrices)
        matrix = Transposed(AffineInverse(matrix).value_or(matrix));
    for (int32_t i = 0; i < mesh.normals; ++i) {
        const float4 normal = QelDLSkinVertexNormal(mesh, normalMatrices.data(), lists, i);
        ReportSuspicious(normal, "newNormal", "transformedNormal");
        out->normal[i] = ToVector3(normal);
    }
}

QelBoundingBox9 QelDLComputeSkinnedMeshBoundingBox(const QelMesh& mesh, const QelMatrix& transform,
                                                   const QelMatrix* boneMatrices) try {
    const QelDLInfluenceLists lists = QelDLBuildVertexWeights(mesh);
    Range range[3];
    for (int32_t i = 0; i < mesh.vertices; ++i) {
        const float4 skinned = QelDLSkinVertex(mesh, boneMatrices, lists, i);
        ReportSuspicious(skinned, "newVertex", "transformedVertex");
        const QelVector3 position = TransformPoint(transform, ToVector3(skinned));
        for (int axis = 0; axis < 3; ++axis) {
            if (IsSuspicious(position[axis]))
                QelAssertFailed(QEL_SOURCE_POSITION, "[ fabs(transformedVertex[i])<1.0e+8 ]",
                                "Suspicious transformedVertex coord value!...");
            range[axis].Extend(position[axis]);
        }
    }
    for (const Range& axis : range) {
        if (IsSuspicious(axis.min))
            QelAssertFailed(QEL_SOURCE_POSITION, "[ fabs(meshMin[i])<1.0e+8 ]",
                            "Suspicious bounding box value!...");
        if (IsSuspicious(axis.max))
            QelAssertFailed(QEL_SOURCE_POSITION, "[ fabs(meshMax[i])<1.0e+8 ]",
                            "Suspicious bounding box value!...");
    }
    const QelBoundingBox9 box = BoxOf(range);
    QEL_ASSERT(!IsBad(box), "Bad  outMeshCopy->bbox Bounding Box calculated");
    return box;
} catch (const std::bad_alloc&) {
    throw qel_exception(QEL_ERROR_MEMORY);
}
