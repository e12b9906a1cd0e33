#include "gl/passes/transparency/QelMeshParts.h"

#include "math/QelVector.h"

uint32_t QelMeshParts::Add(const std::array<uint32_t, 3>& corners, const QelVector3& weights) {
    const auto add = [&](auto& points, const auto* source, int32_t count) {
        if (!source || count < fMesh.vertices) return;
        points.push_back(source[corners[0]] * weights.x + source[corners[1]] * weights.y +
                         source[corners[2]] * weights.z);
    };
    add(fVertices, fMesh.vertex, fMesh.vertices);
    add(fNormals, fMesh.normal, fMesh.normals);
    add(fTextures, fMesh.texture, fMesh.textures);
    add(fTangents, fMesh.tangent, fMesh.tangents);
    add(fBinormals, fMesh.binormal, fMesh.binormals);
    return uint32_t(fVertices.size() - 1);
}

const QelGLVertexBuffer& QelMeshParts::Buffer() {
    QelMesh mesh = {};
    const auto set = [](auto*& array, int32_t& count, auto& points) {
        array = points.data();
        count = int32_t(points.size());
    };
    set(mesh.vertex, mesh.vertices, fVertices);
    set(mesh.normal, mesh.normals, fNormals);
    set(mesh.texture, mesh.textures, fTextures);
    set(mesh.tangent, mesh.tangents, fTangents);
    set(mesh.binormal, mesh.binormals, fBinormals);
    fBuffer.Update(mesh, nullptr, 0);
    return fBuffer;
}
