// Bone skinning: a vertex moves with its bones, each by its weight.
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

// The bones of each vertex, in the order of the bones.
class QelDLInfluenceLists {
public:
    // 0 if the mesh's bones are damaged.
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

// No lists if a bone refers to a vertex that doesn't exist.
QelDLInfluenceLists QelDLBuildVertexWeights(const QelMesh& mesh);

// The bone matrices, and their inverse transposes for normals.
struct QelDLBoneMatrices {
    std::vector<QelSSEMatrix> points, normals;
};

// Both empty if there are too many bones, one is singular, or memory runs out.
QelDLBoneMatrices QelDLPrepareBoneMatrices(const QelMatrix* boneMatrices, int32_t count);

// The influences on a vertex as four slots; unused ones have weight 0. A vertex with no bone or
// more than four follows bone 0. The last of four weights is what the others leave of 1.
std::array<QelDLInfluence, 4> QelDLGetVertexInfluences(std::span<const QelDLInfluence> influences);

// The w of a skinned point or normal is 0; normals aren't normalised. Safe on several threads.
float4 QelDLSkinPoint(const float4& point, const QelSSEMatrix* bones,
                      std::span<const QelDLInfluence> influences);
float4 QelDLSkinVertex(const QelMesh& mesh, const QelMatrix* boneMatrices,
                       const QelDLInfluenceLists& lists, int32_t vertex);
float4 QelDLSkinVertexNormal(const QelMesh& mesh, const QelMatrix* normalMatrices,
                             const QelDLInfluenceLists& lists, int32_t normal);

// Writes the skinned positions and normals to the arrays of `out`, which must have the same length.
void QelDLSkinMesh(const QelMesh& mesh, const QelMatrix* boneMatrices, QelMesh* out); // for clients

// The box around the skinned mesh after the transform. Throws qel_exception without memory.
QelBoundingBox9 QelDLComputeSkinnedMeshBoundingBox(const QelMesh& mesh, const QelMatrix& transform,
                                                   const QelMatrix* boneMatrices);
