#include "gl/passes/transparency/QelGLSortedTransparencyHandler.h"

#include <GL/glew.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "base/QelLog.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/draw/QelTriangleRanges.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/materials/QelMaterialBinders.h"
#include "gl/meshes/QelMeshInTile.h"
#include "gl/passes/transparency/QelFarthestFirst.h"
#include "gl/passes/transparency/QelPaneGeometry.h"
#include "gl/passes/view/QelDrawScene.h"
#include "math/QelVector.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "scene/settings/QelRenderStyles.h"
#include "scene/skin/QelPosedMesh.h"

namespace {

std::vector<bool> FindSeeThrough(const QelMaterialStore& materials) {
    std::vector<bool> isSeeThrough(size_t(materials.Count()));
    for (int i = 0; i < materials.Count(); i++)
        isSeeThrough[size_t(i)] = materials.IsSeeThrough(i);
    return isSeeThrough;
}

QelVector3 NormalOf(const QelSeeThroughFace& face) {
    return Normalized(Cross(face.corners[1] - face.corners[0], face.corners[2] - face.corners[0]));
}

// Whether two triangles share an edge and lie in one plane.
bool AreHalvesOfQuad(const std::array<uint32_t, 3>& a, const QelSeeThroughFace& faceA,
                     const std::array<uint32_t, 3>& b, const QelSeeThroughFace& faceB) {
    const auto isShared = [&](uint32_t corner) { return std::ranges::count(b, corner) > 0; };
    return std::ranges::count_if(a, isShared) == 2 &&
           Dot(NormalOf(faceA), NormalOf(faceB)) > 0.99999f;
}

QelVector3 CentreOf(const QelVector3 (&corners)[3]) {
    return (corners[0] + corners[1] + corners[2]) * (1.0f / 3);
}

QelSSEMatrix SceneToEye(const QelGLView& view) {
    QelDrawItem scene;
    scene.transform = kQelIdentity;
    return QelMeshToEye(view, scene);
}

// Where the order of the faces is wrong, a colour is mixed too early. With depth, what lies behind
// would be missing.
template <typename Draw>
void DrawColorsFirst(const QelPassInput& pass, const QelRenderMode& mode, Draw draw) {
    const QelGLAttributeGuard depth(GL_DEPTH_BUFFER_BIT);
    glDepthMask(GL_FALSE);
    draw(mode);
    if (!mode.pushedBack && !pass.target.depthIsRead) return;
    QelRenderMode depthOnly = mode;
    depthOnly.shading = k3DStyleDepthNoColor;
    depthOnly.lit = false;
    glDepthMask(GL_TRUE);
    draw(depthOnly);
}

} // namespace

QelMaterialShare QelGLSortedTransparencyHandler::ShareBefore(const QelPassInput& pass,
                                                             const QelRenderMode& mode) {
    return ComesLast(pass, mode) ? QelMaterialShare::kSolid : QelMaterialShare::kAll;
}

bool QelGLSortedTransparencyHandler::ComesLast(const QelPassInput& pass,
                                               const QelRenderMode& mode) {
    return !(mode.shading & kQelStylesWithoutGlass) && !mode.exactColors &&
           !QelRenderStatePreviewsMesh(*pass.scene.state) &&
           pass.caches.Materials().AnySeeThrough();
}

bool QelGLSortedTransparencyHandler::IsSorted(const QelPassInput& pass) {
    return !pass.target.interactive && pass.scene.state->faceListCount < 1;
}

void QelGLSortedTransparencyHandler::Draw(const QelPassInput& pass, const QelRenderMode& mode,
                                          const QelFaceFilter& filter) {
    if (!ComesLast(pass, mode)) return;
    if (IsSorted(pass)) return DrawSorted(pass, mode, filter);
    const auto draw = [&](const QelRenderMode& part, QelMaterialShare share) {
        QelDrawScene(pass, part, filter, *QelMakeMaterialBinder(pass, part, share));
    };
    draw(mode, QelMaterialShare::kSolidParts); // they cover each other
    DrawColorsFirst(pass, mode,
                    [&](const QelRenderMode& part) { draw(part, QelMaterialShare::kSoftParts); });
}

void QelGLSortedTransparencyHandler::DrawSorted(const QelPassInput& pass, const QelRenderMode& mode,
                                                const QelFaceFilter& filter) {
    if (!pass.scene.displayList) return;
    std::vector<QelDrawItem> items = QelWalkScene(pass.scene.displayList->rootNode);
    // Faces keep the number of their item, and nobody tells when a ground plane comes or goes.
    std::erase_if(items, [](const QelDrawItem& item) { return item.geometryIndex < 0; });
    std::vector<bool> isSeeThrough = FindSeeThrough(pass.caches.Materials());
    const bool isNew = !fSceneToEye || isSeeThrough != fIsSeeThrough || !filter.DrawsWholeMeshes();
    fIsSeeThrough.swap(isSeeThrough);
    if (isNew) Collect(items, filter);
    const QelSSEMatrix sceneToEye = SceneToEye(pass.view);
    if (isNew || !std::equal(sceneToEye.Data(), sceneToEye.Data() + 16, fSceneToEye->Data())) {
        fSceneToEye = sceneToEye;
        Sort(pass.view.camera->IsOrthographic());
    }
    if (fCorners.empty()) return;

    const QelScenePassState state(pass, mode);
    DrawColorsFirst(pass, mode,
                    [&](const QelRenderMode& part) { DrawRuns(pass, part, filter, items); });
}

void QelGLSortedTransparencyHandler::Collect(const std::vector<QelDrawItem>& items,
                                             const QelFaceFilter& filter) {
    fCorners.clear();
    fSources.clear();
    fParts.clear();
    fParts.resize(items.size());
    std::vector<QelSeeThroughFace> faces;
    for (uint32_t i = 0; i < items.size(); i++)
        if (!items[i].onlyCatchesShadows && !items[i].isVolume)
            CollectItem(i, items[i], filter, &faces);
    QelLogPrint("Total transparent triangles: %d\n", int(faces.size()));
    std::vector<uint32_t> panes = QelFindPanes(faces);
    if (CutWhereCrossing(items, panes, &faces)) panes = QelFindPanes(faces);

    fTree = QelPaneTree(faces, std::move(panes));
    fCells.resize(faces.size());
    tbb::parallel_for(size_t(0), faces.size(),
                      [&](size_t i) { fCells[i] = fTree.CellOf(faces[i]); });
    fCentres.resize(faces.size());
    std::ranges::transform(faces, fCentres.begin(), &QelSeeThroughFace::centre);
}

void QelGLSortedTransparencyHandler::CollectItem(uint32_t index, const QelDrawItem& item,
                                                 const QelFaceFilter& filter,
                                                 std::vector<QelSeeThroughFace>* faces) {
    const QelMesh& mesh = *item.mesh;
    const QelPosedMesh posed(mesh, item.node);
    const QelTriangleRanges ranges(mesh);
    const size_t first = fCorners.size();
    bool isHalf = false; // of a quad: the last triangle
    filter.ForEachFace(item, [&](int face) {
        const int32_t material = std::max(int32_t(mesh.face[face].materialID), 0);
        if (size_t(material) >= fIsSeeThrough.size() || !fIsSeeThrough[size_t(material)]) return;
        for (const Corners& triangle : ranges.TrianglesOf(face)) {
            if (std::ranges::max(triangle) >= posed.places.size()) continue;
            QelSeeThroughFace own;
            for (size_t i = 0; i < 3; i++)
                own.corners[i] = TransformPoint(item.transform, posed.places[triangle[i]]);
            own.centre = CentreOf(own.corners);
            // Large quads, cut along different diagonals, would hide parts of each other: the two
            // sides of a pane, say.
            isHalf = !isHalf && fCorners.size() > first && fSources.back().material == material &&
                     AreHalvesOfQuad(fCorners.back(), faces->back(), triangle, own);
            if (isHalf)
                faces->back().centre = own.centre = (faces->back().centre + own.centre) * 0.5f;
            fCorners.push_back(triangle);
            fSources.push_back({index, material, false});
            faces->push_back(own);
        }
    });
}

bool QelGLSortedTransparencyHandler::CutWhereCrossing(const std::vector<QelDrawItem>& items,
                                                      std::span<const uint32_t> panes,
                                                      std::vector<QelSeeThroughFace>* faces) {
    std::vector<QelPanePart> all = QelCutCrossingPanes(*faces, panes);
    std::erase_if(all, [&](const QelPanePart& part) { // what bends isn't flat
        return items[fSources[part.face].item].mesh->numBones > 0;
    });
    for (const QelPanePart& part : all) {
        const Source source = fSources[part.face];
        const Corners corners = fCorners[part.face];
        const QelSeeThroughFace whole = (*faces)[part.face];
        std::unique_ptr<QelMeshParts>& parts = fParts[source.item];
        if (!parts) parts = std::make_unique<QelMeshParts>(*items[source.item].mesh);
        Corners own;
        QelSeeThroughFace face;
        for (size_t i = 0; i < 3; i++) {
            own[i] = parts->Add(corners, part.corners[i]);
            face.corners[i] = QelWeigh(whole.corners, part.corners[i]);
        }
        face.centre = CentreOf(face.corners);
        fCorners.push_back(own);
        fSources.push_back({source.item, source.material, true});
        faces->push_back(face);
    }
    for (const QelPanePart& part : all) { // nothing is left of the whole faces
        fCorners[part.face] = {0, 0, 0};
        std::ranges::fill((*faces)[part.face].corners, (*faces)[part.face].centre);
    }
    return !all.empty();
}

void QelGLSortedTransparencyHandler::Sort(bool isOrthographic) {
    const QelSSEMatrix& toEye = *fSceneToEye;
    // The distance from the eye tells which side of a pane is the nearer one. The depth doesn't,
    // where one looks across it from the side of the picture.
    const float sideways = isOrthographic ? 0 : 1;
    std::vector<float> depths(fCentres.size());
    std::ranges::transform(fCentres, depths.begin(), [&](const QelVector3& centre) {
        const QelVector3 place = TransformPoint(toEye, centre);
        const float aside = sideways * (place.x * place.x + place.y * place.y);
        return std::copysign(std::sqrt(aside + place.z * place.z), -place.z);
    });
    const float4 eye = isOrthographic ? float4(0, 0, 1, 0) : float4(0, 0, 0, 1);
    const QelSSEMatrix toScene = Inverse(toEye).value_or(QelSSEMatrix::Identity());
    const std::vector<uint32_t> order =
        QelFarthestFirst(depths, fCells, fTree.FarthestFirst(toScene * eye));
    const auto arrange = [&](auto& values) {
        auto arranged = values;
        std::ranges::transform(order, arranged.begin(), [&](uint32_t i) { return values[i]; });
        values.swap(arranged);
    };
    arrange(fCorners);
    arrange(fSources);
    arrange(fCentres);
    arrange(fCells);
}

void QelGLSortedTransparencyHandler::DrawRuns(const QelPassInput& pass, const QelRenderMode& mode,
                                              const QelFaceFilter& filter,
                                              const std::vector<QelDrawItem>& items) const {
    const auto materials = QelMakeMaterialBinder(pass, mode, QelMaterialShare::kSeeThrough);
    std::vector<bool> isShown;
    for (const QelDrawItem& item : items)
        isShown.push_back(filter.Wants(item) && QelMayBeInTile(pass, item));
    const QelDrawItem* current = nullptr;
    const QelGLVertexBuffer* whole = nullptr; // null: the current item isn't drawn
    for (size_t first = 0, next; first < fSources.size(); first = next) {
        const Source source = fSources[first];
        next = first + 1;
        while (next < fSources.size() && fSources[next] == source)
            next++;
        if (const QelDrawItem& item = items[source.item]; &item != current) {
            current = &item;
            whole = isShown[source.item] ? pass.caches.Geometry().Get(item) : nullptr;
            if (!whole) continue;
            glLoadMatrixf(QelMeshToEye(pass.view, item).Data());
            materials->Begin(item);
        }
        if (!whole || !materials->Bind(source.material)) continue;
        const QelGLVertexBuffer& buffer = source.isPart ? fParts[source.item]->Buffer() : *whole;
        buffer.DrawTriangles({fCorners[first].data(), 3 * (next - first)}, *materials);
    }
}
