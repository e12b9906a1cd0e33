#include "gl/meshes/QelDrawMeshPoints.h"

#include <GL/glew.h>

#include "gl/cache/QelGLCacher.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/meshes/QelPrimitiveRuns.h"

namespace {

// Whether the surface at a vertex looks at the viewer.
class QelFacingVertices {
public:
    QelFacingVertices(const QelMesh& mesh, const QelSSEMatrix& toEye)
        : fMesh(mesh), fToEye(toEye) {}

    bool operator()(uint32_t vertex) const {
        if (vertex >= uint32_t(fMesh.normals)) return true;
        const QelVector3 place = TransformPoint(fToEye, fMesh.vertex[vertex]);
        const QelVector3 normal = TransformDirection(fToEye, fMesh.normal[vertex]);
        return place.x * normal.x + place.y * normal.y + place.z * normal.z <= 0;
    }

private:
    const QelMesh& fMesh;
    const QelSSEMatrix fToEye;
};

} // namespace

void QelDrawMeshPoints(const QelGLPass& pass, const QelRenderMode& mode,
                       const QelFaceFilter& filter, const QelDrawItem& item,
                       QelMaterialBinder& materials) {
    const QelGLVertexBuffer* buffer = pass.caches.Geometry().Get(item);
    if (!buffer) return;
    const QelMesh& mesh = *item.mesh;
    const QelFacingVertices isFacing(mesh, QelMeshToEye(pass.view, item));
    std::vector<bool> isDrawn(size_t(std::max(mesh.vertices, 0)));
    QelPrimitiveRuns dots;
    const auto add = [&](uint32_t vertex, int material) {
        if (vertex >= isDrawn.size() || isDrawn[vertex]) return;
        isDrawn[vertex] = true;
        if (!mode.cullBackFaces || isFacing(vertex)) dots.Of(material).push_back(vertex);
    };
    if (mesh.faces < 1 || mesh.hidden)
        for (uint32_t vertex = 0; vertex < isDrawn.size(); vertex++)
            add(vertex, 0);
    else
        filter.ForEachFace(item, [&](int index) {
            const QelMeshFace& face = mesh.face[index];
            for (int32_t corner = 0; corner < face.numPoints; corner++)
                add(face.points[corner], face.materialID);
        });
    materials.Begin(item);
    dots.Draw(GL_POINTS, *buffer, materials);
}
