#include "gl/frame/QelFaceFilter.h"

#include <algorithm>

#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelGLTarget.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lists/QelRecordList.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

// The host may only switch the preview on, and name no mesh that is there.
const char* FindPreviewedMesh(const QelSceneInput& scene) {
    if (!QelRenderStatePreviewsMesh(*scene.state) || !scene.displayList) return nullptr;
    const char* id = scene.state->geometryPreview;
    for (const QelDLNode* node : QelDLWalk(scene.displayList->rootNode))
        if (const QelMesh* mesh = QelDLModelOf(*node); mesh && QelIdEquals(mesh->meshID, id))
            return id;
    return nullptr;
}

} // namespace

QelFaceFilter::QelFaceFilter(const QelSceneInput& scene, const QelGLTarget& target) {
    const QelRenderState& state = *scene.state;
    fHasFaceList = state.faceListCount > 0 && state.faceList;
    if (fHasFaceList) fFaceList = {state.faceList, size_t(state.faceListCount)};
    fMaterial = state.materialFilter;
    fPreviewedMesh = FindPreviewedMesh(scene);
    if (!fHasFaceList && target.faceBudget > 1 && scene.scene)
        fStep = std::max(1u, 2 * (scene.scene->totalFaceCount / target.faceBudget));
}

bool QelFaceFilter::Wants(const QelDrawItem& item) const {
    const bool visible = nodeFlags ? (QelDLGetNodeRenderFlags(item.node) & nodeFlags) != 0
                                   : QelDLIsNodeVisible(item.node);
    if (!visible) return false;
    if (fPreviewedMesh && !QelIdEquals(item.mesh->meshID, fPreviewedMesh)) return false;
    return !meshesInTile || std::ranges::binary_search(*meshesInTile, item.mesh);
}

bool QelFaceFilter::DrawsWholeMeshes() const {
    return !fHasFaceList && fMaterial < 0 && fStep == 1;
}

void QelFaceFilter::ForEachFace(const QelDrawItem& item,
                                const std::function<void(int face)>& draw) const {
    const QelMesh& mesh = *item.mesh;
    const auto drawIfShown = [&](int face) {
        if (fMaterial >= 0 && int32_t(mesh.face[face].materialID) != fMaterial) return;
        if (QelDLIsMeshFaceVisible(mesh, face, item.node)) draw(face);
    };
    if (!fHasFaceList) {
        for (int64_t face = 0; face < mesh.faces; face += fStep)
            drawIfShown(int(face));
        return;
    }
    for (const uint32_t id : fFaceList)
        if (id >= item.firstFaceID && id - item.firstFaceID < uint32_t(mesh.faces))
            drawIfShown(int(id - item.firstFaceID));
}
