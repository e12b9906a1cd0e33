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

std::vector<QelFaceFilter::ListedFace> QelFaceFilter::SortByID(std::span<const uint32_t> ids) {
    std::vector<ListedFace> faces(ids.size());
    for (uint32_t place = 0; place < faces.size(); ++place)
        faces[place] = {ids[place], place};
    // Most hosts count upwards.
    if (!std::ranges::is_sorted(ids)) std::ranges::sort(faces, {}, &ListedFace::id);
    return faces;
}

QelFaceFilter::QelFaceFilter(const QelSceneInput& scene, const QelGLTarget& target) {
    const QelRenderState& state = *scene.state;
    fHasFaceList = state.faceListCount > 0 && state.faceList;
    if (fHasFaceList) fFaceList = SortByID({state.faceList, size_t(state.faceListCount)});
    fMaterial = state.materialFilter;
    fPreviewedMesh = FindPreviewedMesh(scene);
    if (!fHasFaceList && target.faceBudget > 1 && scene.scene)
        fStep = std::max(1u, 2 * (scene.scene->totalFaceCount / target.faceBudget));
}

bool QelFaceFilter::Wants(const QelDrawItem& item) const {
    if (nodeFlags ? !(item.renderFlags & nodeFlags) : !item.isVisible) return false;
    if (fPreviewedMesh && !QelIdEquals(item.mesh->meshID, fPreviewedMesh)) return false;
    return !meshesInTile || std::ranges::binary_search(*meshesInTile, item.mesh);
}

bool QelFaceFilter::DrawsWholeMeshes() const {
    return !fHasFaceList && fMaterial < 0 && fStep == 1;
}

void QelFaceFilter::ForEachFace(const QelDrawItem& item,
                                const std::function<void(int face)>& draw) const {
    const auto faces = uint32_t(std::max(item.mesh->faces, 0));
    if (!fHasFaceList) return ForEachFace(item, 0, item.mesh->faces, draw);
    const auto first = std::ranges::lower_bound(fFaceList, item.firstFaceID, {}, &ListedFace::id);
    const auto end = std::ranges::lower_bound(
        first, fFaceList.end(), uint64_t(item.firstFaceID) + faces, {}, &ListedFace::id);
    std::vector<ListedFace> listed(first, end);
    std::ranges::sort(listed, {}, &ListedFace::place);
    for (const ListedFace& face : listed)
        DrawIfShown(item, int(face.id - item.firstFaceID), draw);
}

void QelFaceFilter::ForEachFace(const QelDrawItem& item, int first, int end,
                                const std::function<void(int face)>& draw) const {
    const int64_t step = fStep;
    for (int64_t face = (first + step - 1) / step * step; face < end; face += step)
        DrawIfShown(item, int(face), draw);
}

void QelFaceFilter::DrawIfShown(const QelDrawItem& item, int face,
                                const std::function<void(int face)>& draw) const {
    // The host may count faces that it hasn't delivered: none of them is visible.
    if (!QelDLIsMeshFaceVisible(*item.mesh, face, item.node)) return;
    if (fMaterial < 0 || int32_t(item.mesh->face[face].materialID) == fMaterial) draw(face);
}
