#include "scene/skin/QelPosedMesh.h"

QelPosedMesh::QelPosedMesh(const QelMesh& mesh, const QelDLNode* node)
    : fSkin(&mesh, node, kQelSkinVertexStreams) {
    using Vectors = std::span<const QelVector3>;
    using BentArray = const QelVector3* (QelSkinTransformer::*)() const;
    const auto choose = [&](const QelVector3* own, int32_t count, BentArray bent) -> Vectors {
        if (!own || count < 1) return {};
        if (!fSkin.HasSkinnedStreams() || count < mesh.vertices) return {own, size_t(count)};
        return {(fSkin.*bent)(), size_t(mesh.vertices)};
    };
    places = choose(mesh.vertex, mesh.vertices, &QelSkinTransformer::GetSkinnedVertices);
    normals = choose(mesh.normal, mesh.normals, &QelSkinTransformer::GetSkinnedNormals);
    tangents = choose(mesh.tangent, mesh.tangents, &QelSkinTransformer::GetSkinnedTangents);
    binormals = choose(mesh.binormal, mesh.binormals, &QelSkinTransformer::GetSkinnedBinormals);
}
