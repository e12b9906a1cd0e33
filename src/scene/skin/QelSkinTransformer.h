// Bends a mesh with bones into the pose of its display-list node: single points on demand, or
// everything at once on all cores.
#pragma once

#include <memory>
#include <vector>

#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "scene/skin/QelDLSkinning.h"

// What a transformer should prepare.
enum QelSkinStreams : uint32_t {
    kQelSkinVertexStreams = 1, // positions, normals, tangents and binormals
    kQelSkinFaceNormals = 2,   // counts as a change of the request only: see BuildFaceNormalStream
};

// What GetChangeFlags returns.
enum QelSkinChange : uint32_t {
    kQelSkinOtherMeshOrNode = 1,
    kQelSkinOtherPose = 2,
    kQelSkinOtherStreams = 4,
};

class QelSkinTransformer {
public:
    // Keeps pointers to the mesh and the node. Without bones or a pose, or with a singular bone
    // matrix, it isn't valid and does nothing.
    QelSkinTransformer(const QelMesh* mesh, const QelDLNode* node, uint32_t streams);
    QelSkinTransformer(const QelSkinTransformer&) = delete;
    QelSkinTransformer& operator=(const QelSkinTransformer&) = delete;

    bool IsValid() const { return !fBones.points.empty(); }

    // For functions that use the mesh as it is without a transformer: null unless it is valid.
    const QelSkinTransformer* IfValid() const { return IsValid() ? this : nullptr; }

    // Whether these arguments need a new transformer, as QelSkinChange bits. For clients.
    uint32_t GetChangeFlags(const QelMesh* mesh, const QelDLNode* node, uint32_t streams) const;

    // One entry per vertex of the mesh. Null, with a report, without the streams or if the mesh
    // lacks the array.
    bool HasSkinnedStreams() const { return fStreamFlags & kQelSkinVertexStreams; }
    const QelVector3* GetSkinnedVertices() const;
    const QelVector3* GetSkinnedNormals() const;
    const QelVector3* GetSkinnedTangents() const;
    const QelVector3* GetSkinnedBinormals() const;

    // `point` has w = 1, `normal` w = 0; the results have w = 0, and normals aren't normalised. For
    // a vertex that doesn't exist: the origin with w = 1, or zero. Safe on several threads.
    float4 SkinPoint(const float4& point, int32_t vertex) const;
    float4 SkinNormal(const float4& normal, int32_t vertex) const;

    // The unit normal of the bent face, or the z axis if there is none.
    QelVector3 GetFaceNormal(int32_t face) const;

    // False, without streams, if there is no memory or the transformer isn't valid. GetFaceNormal
    // reads the second stream if it exists and computes the normal otherwise.
    bool BuildSkinnedStreams();
    bool BuildFaceNormalStream(); // for clients

private:
    using Stream = std::unique_ptr<QelVector3[]>;

    void Bind(const QelMesh* mesh, const QelDLNode* node);
    bool HasVertex(int32_t vertex) const;
    const QelVector3* SkinnedStream(const Stream& stream) const;

    uint32_t fStreamFlags = 0;
    Stream fSkinnedVertices, fSkinnedNormals, fSkinnedTangents, fSkinnedBinormals;
    Stream fFaceNormals;
    const QelMesh* fMesh = nullptr;
    const QelDLNode* fPose = nullptr;
    QelDLBoneMatrices fBones;
    QelDLInfluenceLists fWeights;
    double fPoseTime = 0;
};
