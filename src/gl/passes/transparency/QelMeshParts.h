// New vertices for parts of a mesh's faces, with the attributes that the face has at that point.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "gl/draw/QelGLVertexBuffer.h"
#include "records/QelMesh.h"

class QelMeshParts {
public:
    // The mesh must live as long as points are added.
    explicit QelMeshParts(const QelMesh& mesh) : fMesh(mesh) { fBuffer.StayInMemory(true); }

    // A point of a triangle, given by the weights of its corners. Returns the new vertex.
    uint32_t Add(const std::array<uint32_t, 3>& corners, const QelVector3& weights);

    // Draws triangles of the new vertices.
    const QelGLVertexBuffer& Buffer();

private:
    const QelMesh& fMesh;
    std::vector<QelVector3> fVertices, fNormals, fTangents, fBinormals;
    std::vector<QelVector2> fTextures;
    QelGLVertexBuffer fBuffer;
};
