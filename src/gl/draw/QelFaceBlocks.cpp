#include "gl/draw/QelFaceBlocks.h"

#include <algorithm>

#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshTriangulation.h"

namespace {

std::vector<QelFaceBlock> FindBlocks(const QelMesh& mesh) {
    constexpr int kFaces = 512; // of a block
    std::vector<QelFaceBlock> blocks;
    if (!mesh.face || !mesh.vertex || !mesh.triangle || mesh.triangles < 1) return blocks;
    size_t triangle = 0;
    for (int face = 0; face < mesh.faces; ++face) {
        if (face % kFaces == 0) blocks.push_back({face, face, triangle, {}});
        QelFaceBlock& block = blocks.back();
        block.endFace = face + 1;
        const size_t end = std::min(triangle + size_t(QelMeshFaceTriangleCount(mesh.face[face])),
                                    size_t(mesh.triangles));
        for (; triangle < end; ++triangle)
            for (const uint32_t corner : std::span(mesh.triangle + 3 * triangle, 3)) {
                if (!QelMeshHasVertex(mesh, corner)) continue;
                const QelVector3& place = mesh.vertex[corner];
                block.box.ExtendByPoint(float4(place.x, place.y, place.z, 1));
            }
    }
    return blocks;
}

} // namespace

std::span<const QelFaceBlock> QelFaceBlocks::Get(const QelMesh& mesh) {
    const std::array<const void*, 3> arrays = {mesh.vertex, mesh.triangle, mesh.face};
    const std::array<int32_t, 3> counts = {mesh.vertices, mesh.triangles, mesh.faces};
    if (arrays != fArrays || counts != fCounts) fBlocks = FindBlocks(mesh);
    fArrays = arrays;
    fCounts = counts;
    return fBlocks;
}
