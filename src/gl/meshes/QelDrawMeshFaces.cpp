#include "gl/meshes/QelDrawMeshFaces.h"

#include <algorithm>
#include <vector>

#include "gl/cache/QelGLCacher.h"
#include "gl/draw/QelTriangleRanges.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMaterialBinder.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

// Face by face, in the order of the filter.
void DrawChosenFaces(const QelGLVertexBuffer& buffer, const QelFaceFilter& filter,
                     const QelDrawItem& item, QelMaterialBinder& materials) {
    const QelMesh& mesh = *item.mesh;
    const QelTriangleRanges ranges(mesh);
    std::vector<uint32_t> corners; // of faces with the same material
    int material = -1;
    const auto drawRun = [&] {
        if (!corners.empty() && materials.Bind(material)) buffer.DrawTriangles(corners, materials);
        corners.clear();
    };
    filter.ForEachFace(item, [&](int face) {
        const int next = std::max(mesh.face[face].materialID, 0);
        if (next != material) drawRun();
        material = next;
        for (const auto& triangle : ranges.TrianglesOf(face))
            if (QelMeshHasVertex(mesh, std::ranges::max(triangle)))
                corners.insert(corners.end(), triangle.begin(), triangle.end());
    });
    drawRun();
}

} // namespace

void QelDrawMeshFaces(const QelPassInput& pass, const QelFaceFilter& filter,
                      const QelDrawItem& item, QelMaterialBinder& materials) {
    const QelGLVertexBuffer* buffer = pass.caches.Geometry().Get(item);
    if (!buffer) return;
    materials.Begin(item);
    if (filter.DrawsWholeMeshes())
        buffer->Draw(materials);
    else
        DrawChosenFaces(*buffer, filter, item, materials);
}
