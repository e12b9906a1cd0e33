// Bone skinning: a vertex goes where the bones that pull at it take it, each with its weight.
#pragma once

#include <span>
#include <vector>

#include "math/float4.h"
#include "math/matrix/QelSSEMatrixInvert.h"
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
    friend void QelDLBuildVertexWeights(const QelMesh& mesh, QelDLInfluenceLists* lists);

    std::vector<uint32_t> fEnds; // per vertex, into fInfluences
    std::vector<QelDLInfluence> fInfluences;
};

// Leaves no lists when a bone pulls at a vertex that doesn't exist.
void QelDLBuildVertexWeights(const QelMesh& mesh, QelDLInfluenceLists* lists);

// The bone matrices for points, and their inverse transposes for normals. False, and both empty,
// when there are too many bones, one can't be inverted, or memory runs out.
bool QelDLPrepareBoneMatrices(std::vector<QelSSEMatrix>* bones, std::vector<QelSSEMatrix>* normals,
                              const QelMatrix* boneMatrices, int32_t count);

// The influences as four slots; unused ones have weight 0. A vertex that no bone or more than four
// bones pull at follows bone 0. Of four weights the last is what the others leave of 1.
void QelDLGetVertexInfluences(float weights[4], uint32_t bones[4],
                              std::span<const QelDLInfluence> influences);

// The w of a skinned point or normal is 0; a normal isn't normalised. Safe on several threads.
void QelDLSkinPoint(float4* out, const float4& point, const QelSSEMatrix* bones,
                    std::span<const QelDLInfluence> influences);
void QelDLSkinVertex(float4* out, const QelMesh& mesh, const QelMatrix* boneMatrices,
                     const QelDLInfluenceLists& lists, int32_t vertex);
void QelDLSkinVertexNormal(float4* out, const QelMesh& mesh, const QelMatrix* normalMatrices,
                           const QelDLInfluenceLists& lists, int32_t normal);

// Writes the skinned positions and normals into the arrays of `out`, which must be as long.
void QelDLSkinMesh(const QelMesh& mesh, const QelMatrix* boneMatrices, QelMesh* out);

// Measures the skinned mesh, through the transform if there is one, into its `bbox`. Throws
// qel_exception without memory.
void QelDLComputeSkinnedMeshBoundingBox(QelMesh* mesh, const QelMatrix* transform,
                                        const QelMatrix* boneMatrices);
