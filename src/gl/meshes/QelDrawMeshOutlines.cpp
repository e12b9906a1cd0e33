#include "gl/meshes/QelDrawMeshOutlines.h"

#include <GL/glew.h>

#include "gl/cache/QelGLCacher.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/meshes/QelPrimitiveRuns.h"

void QelDrawMeshOutlines(const QelPassInput& pass, const QelFaceFilter& filter,
                         const QelDrawItem& item, QelMaterialBinder& materials) {
    const QelGLVertexBuffer* buffer = pass.caches.Geometry().Get(item);
    if (!buffer) return;
    const QelMesh& mesh = *item.mesh;
    QelPrimitiveRuns lines;
    filter.ForEachFace(item, [&](int index) {
        const QelMeshFace& face = mesh.face[index];
        std::vector<uint32_t>& run = lines.Of(face.materialID);
        for (int32_t corner = 0; corner < face.numPoints; corner++) {
            const uint32_t from = face.points[corner];
            const uint32_t to = face.points[(corner + 1) % face.numPoints];
            if (from < uint32_t(mesh.vertices) && to < uint32_t(mesh.vertices))
                run.insert(run.end(), {from, to});
        }
    });
    materials.Begin(item);
    lines.Draw(GL_LINES, *buffer, materials);
}
