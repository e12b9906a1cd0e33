#include "gl/meshes/QelDrawMeshOutlines.h"

#include <GL/glew.h>

#include "gl/cache/QelGLCacher.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/meshes/QelPrimitiveRuns.h"
#include "scene/mesh/QelMeshArrays.h"

void QelDrawMeshOutlines(const QelPassInput& pass, const QelFaceFilter& filter,
                         const QelDrawItem& item, QelMaterialBinder& materials) {
    const QelGLVertexBuffer* buffer = pass.caches.Geometry().Get(item);
    if (!buffer) return;
    const QelMesh& mesh = *item.mesh;
    QelPrimitiveRuns lines;
    filter.ForEachFace(item, [&](int index) {
        const QelMeshFace& face = mesh.face[index];
        std::vector<uint32_t>& run = lines.Of(face.materialID);
        const std::span<const uint32_t> corners = QelCornersOf(face);
        for (size_t i = 0; i < corners.size(); i++) {
            const uint32_t from = corners[i], to = corners[(i + 1) % corners.size()];
            if (QelMeshHasVertex(mesh, std::max(from, to))) run.insert(run.end(), {from, to});
        }
    });
    materials.Begin(item);
    lines.Draw(GL_LINES, *buffer, materials);
}
