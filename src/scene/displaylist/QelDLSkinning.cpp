#include "scene/displaylist/QelDLSkinning.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <new>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelMemory.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/engine/QelErrorCode.h"

namespace {

constexpr int kMostInfluences = 4;

// Coordinates from here on come from damaged bone matrices.
constexpr float kSuspicious = 1e8f;

float4 Transform(const QelSSEMatrix& m, const float4& point) { return m * point; }

float4 Transform(const QelMatrix& m, const float4& point) {
    float4 result;
    QelMatrixTransformVec4(m, point, &result);
    return result;
}

template <class Matrix>
float4 Blend(const Matrix* bones, const float4& point, std::span<const QelDLInfluence> influences) {
    float weights[kMostInfluences];
    uint32_t indices[kMostInfluences];
    QelDLGetVertexInfluences(weights, indices, influences);
    float4 sum(0);
    for (int slot = 0; slot < kMostInfluences; ++slot) {
        if (weights[slot] != 0) sum += Transform(bones[indices[slot]], point) * weights[slot];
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

void Store(QelVector3* out, const float4& v) { *out = {v.x, v.y, v.z}; }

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

void QelDLBuildVertexWeights(const QelMesh& mesh, QelDLInfluenceLists* lists) {
    *lists = {};
    const std::span bones(mesh.bones, mesh.bones ? std::max(mesh.numBones, 0) : 0);
    const bool isValid = std::all_of(bones.begin(), bones.end(), [&](const QelMeshBone& bone) {
        return IsValidBone(bone, mesh.vertices);
    });
    QEL_ASSERT(isValid, "Bad Vertex ID Or Invalid vertexweight vector");
    if (!isValid || mesh.vertices <= 0) return;

    // Count, turn the counts into the start of each list, and let filling move the starts to the
    // ends.
    std::vector<uint32_t>& ends = lists->fEnds;
    ends.resize(mesh.vertices);
    for (const QelMeshBone& bone : bones) {
        for (int32_t i = 0; i < bone.weightCount; ++i)
            ++ends[bone.weights[i].position];
    }
    uint32_t total = 0;
    for (uint32_t& end : ends)
        total += std::exchange(end, total);
    lists->fInfluences.resize(total);
    for (const QelMeshBone& bone : bones) {
        const uint32_t index = &bone - bones.data();
        for (int32_t i = 0; i < bone.weightCount; ++i)
            lists->fInfluences[ends[bone.weights[i].position]++] = {index, bone.weights[i].weight};
    }
}

bool QelDLPrepareBoneMatrices(std::vector<QelSSEMatrix>* bones, std::vector<QelSSEMatrix>* normals,
                              const QelMatrix* boneMatrices, int32_t count) {
    constexpr int32_t kMostBones = 65536;
    constexpr float kTolerance = 1e-12f;
    bones->clear();
    normals->clear();
    if (count < 0 || count > kMostBones) return false;
    try {
        bones->resize(count);
        normals->resize(count);
    } catch (const std::bad_alloc&) {
        bones->clear();
        normals->clear();
        return false;
    }
    for (int32_t i = 0; i < count; ++i) {
        QelSSEMatrix inverse;
        if (!QelSSEMatrixInvert(boneMatrices[i], &inverse, kTolerance)) {
            bones->clear();
            normals->clear();
            return false;
        }
        QelSSEMatrixAssign(&(*bones)[i], boneMatrices[i]);
        for (int element = 0; element < 16; ++element)
            (*normals)[i][element] = inverse[element % 4 * 4 + element / 4];
    }
    return true;
}

void QelDLGetVertexInfluences(float weights[4], uint32_t bones[4],
                              std::span<const QelDLInfluence> influences) {
    for (int slot = 0; slot < kMostInfluences; ++slot) {
        weights[slot] = slot == 0 ? 1 : 0;
        bones[slot] = 0;
    }
    if (influences.size() > kMostInfluences) return;
    for (size_t slot = 0; slot < influences.size(); ++slot) {
        weights[slot] = influences[slot].weight;
        bones[slot] = influences[slot].bone;
    }
    if (influences.size() == kMostInfluences)
        weights[3] = 1 - (weights[0] + weights[1] + weights[2]);
}

void QelDLSkinPoint(float4* out, const float4& point, const QelSSEMatrix* bones,
                    std::span<const QelDLInfluence> influences) {
    *out = Blend(bones, point, influences);
}

void QelDLSkinVertex(float4* out, const QelMesh& mesh, const QelMatrix* boneMatrices,
                     const QelDLInfluenceLists& lists, int32_t vertex) {
    const QelVector3& p = mesh.vertex[vertex];
    *out = Blend(boneMatrices, float4(p.x, p.y, p.z, 1), lists[vertex]);
}

void QelDLSkinVertexNormal(float4* out, const QelMesh& mesh, const QelMatrix* normalMatrices,
                           const QelDLInfluenceLists& lists, int32_t normal) {
    const QelVector3& n = mesh.normal[normal];
    *out = Blend(normalMatrices, float4(n.x, n.y, n.z, 1), lists[normal]);
}

void QelDLSkinMesh(const QelMesh& mesh, const QelMatrix* boneMatrices, QelMesh* out) {
    QelDLInfluenceLists lists;
    QelDLBuildVertexWeights(mesh, &lists);
    for (int32_t i = 0; i < mesh.vertices; ++i) {
        float4 position;
        QelDLSkinVertex(&position, mesh, boneMatrices, lists, i);
        ReportSuspicious(position, "newVertex", "transformedVertex");
        Store(&out->vertex[i], position);
    }

    std::vector<QelMatrix> normalMatrices(boneMatrices, boneMatrices + mesh.numBones);
    for (QelMatrix& matrix : normalMatrices) {
        QelMatrixInvertInPlace(&matrix);
        QelMatrixTranspose(QelMatrix(matrix), &matrix);
    }
    for (int32_t i = 0; i < mesh.normals; ++i) {
        float4 normal;
        QelDLSkinVertexNormal(&normal, mesh, normalMatrices.data(), lists, i);
        ReportSuspicious(normal, "newNormal", "transformedNormal");
        Store(&out->normal[i], normal);
    }
}

void QelDLComputeSkinnedMeshBoundingBox(QelMesh* mesh, const QelMatrix* transform,
                                        const QelMatrix* boneMatrices) try {
    QelDLInfluenceLists lists;
    QelDLBuildVertexWeights(*mesh, &lists);
    Range range[3];
    for (int32_t i = 0; i < mesh->vertices; ++i) {
        float4 skinned;
        QelDLSkinVertex(&skinned, *mesh, boneMatrices, lists, i);
        ReportSuspicious(skinned, "newVertex", "transformedVertex");
        QelVector3 position = {skinned.x, skinned.y, skinned.z};
        if (transform) QelMatrixTransformPoint(*transform, position, &position);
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
    mesh->bbox = BoxOf(range);
    QEL_ASSERT(!QelBoundingBoxIsBad(mesh->bbox), "Bad  outMeshCopy->bbox Bounding Box calculated");
} catch (const std::bad_alloc&) {
    throw qel_exception(QEL_ERROR_MEMORY);
}
