#include "raytrace/scene/QelTracedMeshes.h"

#include <cstring>

#include "base/QelLog.h"
#include "math/matrix/QelMatrix.h"
#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedLook.h"
#include "raytrace/look/QelTracedMaterials.h"
#include "raytrace/look/QelTracedObjects.h"
#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"

namespace {

// A plane that is clear and mirrors nothing catches no shadows either.
bool IsGroundPlaneSeen(const QelRaytraceRequest& request) {
    const QelMaterial* material = QelDLGetGroundPlaneMaterial(&request.displayList);
    return request.groundPlane && material &&
           (material->transparency < 1 || material->reflection > 0);
}

void Place(const ZYN::Ref<ZYN::ITriangleMesh>& geometry, const QelMatrix& matrix,
           const ZYN::Ref<ZYN::ILightCollection>& lights, ZYN::IContext& context,
           ZYN::IGeometryGroupInst* group) {
    const auto instance = QelMade(context.createGeometryInst());
    instance->setGeometry(geometry);
    instance->setLightCollection(lights);
    const auto transformer =
        QelMade(ZYN::Ref<ZYN::IConstTransformer>(context.createTransformer("ConstTransformer")));
    transformer->setMatrix(matrix.m, false);
    instance->setTransformer(transformer);
    group->addChild(instance);
}

} // namespace

bool QelTracedMeshes::Stamp::operator==(const Stamp& other) const {
    return node == other.node && mesh == other.mesh &&
           !memcmp(&timestamp, &other.timestamp, sizeof timestamp) &&
           !memcmp(&matrix, &other.matrix, sizeof matrix) &&
           !memcmp(arrays, other.arrays, sizeof arrays) &&
           !memcmp(counts, other.counts, sizeof counts) &&
           !memcmp(corners, other.corners, sizeof corners);
}

std::vector<QelTracedMeshes::Stamp> QelTracedMeshes::StampsOf(const QelRaytraceRequest& request) {
    std::vector<Stamp> stamps;
    const auto add = [&](const QelDLNode* node, const QelMesh& mesh) {
        stamps.push_back({node,
                          &mesh,
                          node ? node->timestamp : 0,
                          node ? node->matrix : kQelIdentity,
                          {mesh.vertex, mesh.texture, mesh.normal, mesh.tangent, mesh.triangle},
                          {mesh.vertices, mesh.faces, mesh.triangles},
                          {}});
    };
    for (const QelDLNode* node : QelDLWalk(request.displayList.rootNode)) {
        if (const QelMesh* mesh = QelDLModelOf(*node)) add(node, *mesh);
    }
    if (!IsGroundPlaneSeen(request)) return stamps;
    const QelMesh& ground = *request.groundPlane;
    add(nullptr, ground);
    if (ground.vertex && ground.vertices > 0) {
        stamps.back().corners[0] = ground.vertex[0];
        stamps.back().corners[1] = ground.vertex[ground.vertices / 2]; // of a square: opposite
    }
    return stamps;
}

bool QelTracedMeshes::HasChanged(const QelRaytraceRequest& request) const {
    return StampsOf(request) != fStamps;
}

ZYN::Ref<ZYN::IGeometryGroupInst> QelTracedMeshes::Load(
    const QelRaytraceRequest& request, const QelTracedContents& contents,
    const QelTracedMaterials& materials, const ZYN::Ref<ZYN::ILightCollection>& lights,
    ZYN::IContext& context) {
    Clear();
    fStamps = StampsOf(request);
    if (!contents.faces && !contents.hides) return nullptr;

    const auto group = QelMade(context.createGeometryGroupInst());
    const auto add = [&](const QelMesh& mesh, const QelDLNode* node, uint32_t firstFace) {
        const QelTracedMeshUse use = {&mesh, node, firstFace, contents.faceIDs, !contents.faces};
        std::unique_ptr<QelTracedMesh> made = QelTracedMesh::Make(use, materials, context);
        if (!made) return;
        Place(made->Geometry(), node ? node->matrix : kQelIdentity, lights, context, group.get());
        fMeshes.push_back(std::move(made));
    };

    // Ground planes and hidden nodes take their share of the ids too: picking counts them.
    uint32_t faces = 0;
    uint32_t firstGroundFace = 0;
    for (const QelDLNode* node : QelDLWalk(request.displayList.rootNode)) {
        const QelMesh* mesh = QelDLMeshOf(*node);
        if (!mesh) continue;
        if (mesh->meshKind == kQelMeshGroundPlane)
            firstGroundFace = faces;
        else
            add(*mesh, node, faces);
        faces += uint32_t(mesh->faces);
    }
    if (IsGroundPlaneSeen(request)) add(*request.groundPlane, nullptr, firstGroundFace);
    if (request.renderState.groundPlaneBuilt) *request.renderState.groundPlaneBuilt = 1;
    return group;
}

void QelTracedMeshes::UpdateShadowOpacity() {
    for (const auto& mesh : fMeshes)
        mesh->UpdateShadowOpacity();
}

void QelTracedMeshes::Clear() {
    fMeshes.clear();
    fStamps.clear();
}
