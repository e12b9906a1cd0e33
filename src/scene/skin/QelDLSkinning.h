// Bone skinning: a vertex goes where the bones that pull at it take it, each with its weight.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "math/float4.h"
#include "math/matrix/QelSSEMatrix.h"
#include "records/QelMesh.h"

struct QelDLInfluence {
    uint32_t bone;
    float weight;
};

// Which bones pull at which vertex, in the order of the bones.
class QelDLInfluenceLists {
public:
    // 0 when the mesh's bones are damaged.
    size_t size() const { return fEnds.size(); }

    // Empty past the last vertex.
    std::span<const QelDLInfluence> operator[](size_t vertex) const {
        if (vertex >= fEnds.size()) return {};
        const uint32_t begin = vertex ? fEnds[vertex - 1] : 0;
        return {fInfluences.data() + begin, fEnds[vertex] - begin};
    }

private:
    friend QelDLInfluenceLists QelDLBuildVertexWeights(const QelMesh& mesh);

    std::vector<uint32_t> fEnds; // per vertex, into fInfluences
    std::vector<QelDLInfluence> fInfluences;
};

// No lists when a bone pulls at a vertex that doesn't exist.
QelDLInfluenceLists QelDLBuildVertexWeights(const QelMesh& mesh);

// The bone matrices, and their inverse transposes for normals.
struct QelDLBoneMatrices {
    std::vector<QelSSEMatrix> points, normals;
};

// Both empty when there are too many bones, one can't be inverted, or memory runs out.
QelDLBoneMatrices QelDLPrepareBoneMatrices(const QelMatrix* boneMatrices, int32_t count);

// The influences on a vertex as four slots; unused ones have weight 0. A vertex that no bone or
// more than four bones pull at follows bone 0. Of four weights the last is what the others leave
// of 1.
std::array<QelDLInfluence, 4> QelDLGetVertexInfluences(std::span<const QelDLInfluence> influences);

// The w of a skinned point or normal is 0; a normal isn't normalised. Safe on several threads.
float4 QelDLSkinPoint(const float4& point, const QelSSEMatrix* bones,
                      std::span<const QelDLInfluence> influences);
float4 QelDLSkinVertex(const QelMesh& mesh, const QelMatrix* boneMatrices,
                       const QelDLInfluenceLists& lists, int32_t vertex);
float4 QelDLSkinVertexNormal(const QelMesh& mesh, const QelMatrix* normalMatrices,
                             const QelDLInfluenceLists& lists, int32_t normal);

// Writes the skinned positions and normals into the arrays of `out`, which must be as long.
void QelDLSkinMesh(const QelMesh& mesh, const QelMatrix* boneMatrices, QelMesh* out);

// The box around the skinned mesh, whose points go through the transform. Throws qel_exception
// without memory.
QelBoundingBox9 QelDLComputeSkinnedMeshBoundingBox(const QelMesh& mesh, const QelMatrix& transform,
                                                   const QelMatrix* boneMatrices);
