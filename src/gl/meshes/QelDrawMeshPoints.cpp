#include "gl/meshes/QelDrawMeshPoints.h"

#include <GL/glew.h>

#include <optional>

#include "gl/cache/QelGLCacher.h"
#include "gl/context/QelGLGuards.h"
#include "gl/cut/QelGLCut.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/meshes/QelPrimitiveRuns.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/skin/QelPosedMesh.h"

namespace {

// Whether the surface at a vertex looks at the viewer.
class QelFacingVertices {
public:
    QelFacingVertices(const QelDrawItem& item, const QelSSEMatrix& toEye)
        : fMesh(*item.mesh, item.node), fToEye(toEye) {}

    bool operator()(uint32_t vertex) const {
        if (vertex >= std::min(fMesh.places.size(), fMesh.normals.size())) return true;
        const QelVector3 place = TransformPoint(fToEye, fMesh.places[vertex]);
        const QelVector3 normal = TransformDirection(fToEye, fMesh.normals[vertex]);
        return place.x * normal.x + place.y * normal.y + place.z * normal.z <= 0;
    }

private:
    const QelPosedMesh fMesh;
    const QelSSEMatrix fToEye;
};

bool HasOwnColors(const QelMesh& mesh, const QelRenderMode& mode) {
    return mesh.attribute && mesh.vertex && mesh.vertices > 0 && mesh.attributes == mesh.vertices &&
           (mode.shading == k3DStyleFlat || mode.shading == k3DStyleSmooth);
}

// A scanned body has no faces, and so no materials.
void DrawColoredPoints(const QelPassInput& pass, const QelMesh& mesh) {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_TRANSFORM_BIT | GL_CURRENT_BIT);
    const QelGLCut cut(pass.view);
    glUseProgram(0);
    glActiveTexture(GL_TEXTURE0);
    glDisable(GL_TEXTURE_2D);
    glDisable(GL_LIGHTING);
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_COLOR_ARRAY);
    glVertexPointer(3, GL_FLOAT, 0, mesh.vertex);
    glColorPointer(3, GL_FLOAT, 0, mesh.attribute);
    glDrawArrays(GL_POINTS, 0, mesh.vertices);
    glPopClientAttrib();
}

} // namespace

void QelDrawMeshPoints(const QelPassInput& pass, const QelRenderMode& mode,
                       const QelFaceFilter& filter, const QelDrawItem& item,
                       QelMaterialBinder& materials) {
    const QelGLVertexBuffer* buffer = pass.caches.Geometry().Get(item);
    if (!buffer) return;
    const QelMesh& mesh = *item.mesh;
    const bool hasFaces = mesh.faces > 0 && !mesh.hidden;
    if (!hasFaces && HasOwnColors(mesh, mode)) return DrawColoredPoints(pass, mesh);
    std::optional<QelFacingVertices> isFacing;
    if (mode.cullBackFaces) isFacing.emplace(item, QelMeshToEye(pass.view, item));
    std::vector<bool> isDrawn(size_t(std::max(mesh.vertices, 0)));
    QelPrimitiveRuns dots;
    const auto add = [&](uint32_t vertex, int material) {
        if (vertex >= isDrawn.size() || isDrawn[vertex]) return;
        isDrawn[vertex] = true;
        if (!isFacing || (*isFacing)(vertex)) dots.Of(material).push_back(vertex);
    };
    if (!hasFaces)
        for (uint32_t vertex = 0; vertex < isDrawn.size(); vertex++)
            add(vertex, 0);
    else
        filter.ForEachFace(item, [&](int index) {
            const QelMeshFace& face = mesh.face[index];
            for (const uint32_t vertex : QelCornersOf(face))
                add(vertex, face.materialID);
        });
    materials.Begin(item);
    dots.Draw(GL_POINTS, *buffer, materials);
}
