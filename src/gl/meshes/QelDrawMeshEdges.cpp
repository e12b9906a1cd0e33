#include "gl/meshes/QelDrawMeshEdges.h"

#include <GL/glew.h>

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/meshes/QelDrawMeshOutlines.h"
#include "gl/meshes/QelJoinLines.h"
#include "gl/meshes/QelPrimitiveRuns.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLEdges.h"
#include "scene/mesh/QelMeshEdges.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

QelEdgeView MakeEdgeView(const QelPassInput& pass, const QelRenderMode& mode,
                         const QelDrawItem& item) {
    const QelSSEMatrix fromEye =
        Inverse(QelMeshToEye(pass.view, item)).value_or(QelSSEMatrix::Identity());
    const float4 eye = pass.view.camera->IsOrthographic() ? float4(0, 0, 1, 0) : float4(0, 0, 0, 1);
    return {fromEye * eye, mode.creaseAngle, pass.scene.state->materialFilter};
}

template <class Add>
void ForEachVisibleEdge(const QelDrawItem& item, const QelEdgeView& view, Add add) {
    const QelMesh& mesh = *item.mesh;
    if (!mesh.edge) return;
    const QelSkinTransformer pose(&mesh, item.node, 0);
    for (int32_t i = 0; i < mesh.numEdges; i++)
        if (QelDLIsEdgeVisible(mesh, mesh.edge[i], view, item.node, pose.IfValid()))
            add(mesh.edge[i].side[0]);
}

const QelEdgeList& FindEdges(const QelDrawItem& item, const QelEdgeView& view, QelEdgeList& known) {
    const std::array<float, 4> eye = {view.eye.x, view.eye.y, view.eye.z, view.eye.w};
    if (known.eye == eye && known.creaseAngle == view.creaseAngle &&
        known.materialFilter == view.materialFilter)
        return known;
    known = {eye, view.creaseAngle, view.materialFilter, {}};
    ForEachVisibleEdge(item, view, [&](const QelMeshHalfEdge& edge) {
        known.vertices.insert(known.vertices.end(), {edge.startVertex, edge.endVertex});
    });
    return known;
}

// Draws each edge with the material of its face.
void DrawLikeFaces(const QelDrawItem& item, const QelEdgeView& view,
                   const QelGLVertexBuffer& buffer, QelMaterialBinder& materials) {
    QelPrimitiveRuns lines;
    ForEachVisibleEdge(item, view, [&](const QelMeshHalfEdge& edge) {
        if (edge.face < 0 || edge.face >= item.mesh->faces) return;
        std::vector<uint32_t>& run = lines.Of(item.mesh->face[edge.face].materialID);
        run.insert(run.end(), {edge.startVertex, edge.endVertex});
    });
    lines.Draw(GL_LINES, buffer, materials);
}

} // namespace

void QelDrawMeshEdges(const QelPassInput& pass, const QelRenderMode& mode,
                      const QelFaceFilter& filter, const QelDrawItem& item,
                      QelMaterialBinder& materials) {
    QelEdgeList* known = pass.caches.Geometry().Edges(item);
    const QelGLVertexBuffer* buffer = pass.caches.Geometry().Get(item);
    if (!known || !buffer) return;
    if (item.mesh->numEdges < 1) QelMeshFlagUVSeamEdges(item.node->mesh);
    // Only triangles have edges that know both their faces.
    if (item.mesh->numEdges < 1) return QelDrawMeshOutlines(pass, filter, item, materials);

    const QelEdgeView view = MakeEdgeView(pass, mode, item);
    materials.Begin(item);
    if (mode.lit) return DrawLikeFaces(item, view, *buffer, materials);
    const QelEdgeList& edges = FindEdges(item, view, *known);
    if (materials.Bind(0)) QelDrawJoinedLines(*buffer, edges.vertices);
}
