#include "gl/cache/QelMaterialStore.h"

#include <algorithm>

#include "base/QelLog.h"
#include "gl/cache/QelPreviewMaterials.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/material/QelPreviewMaterials.h"
#include "scene/material/QelTextureKeys.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

const QelMaterial* FindMaterial(const QelSceneInput& scene, const QelPreviewMaterials& previews,
                                int index) {
    const QelMaterial* preview = previews.Get(index);
    return preview ? preview : QelDLGetMaterial(scene.displayList, index);
}

// Nothing for a slot without a map. The picture behind the scene belongs to the ground plane's
// material, but isn't drawn on the ground.
std::optional<QelTextureWish> FindWish(const QelMaterial& material, int slot) {
    QelTextureWish wish;
    wish.slot = QelMapType(slot);
    if (material.isGroundPlaneMaterial &&
        (slot == QelSphereEnvironmentMap || slot == QelImageBasedLightingMap))
        return std::nullopt;
    const std::optional<QelTextureKey> key = QelMaterialGetTextureKey(&material, slot);
    if (!key) return std::nullopt;
    wish.key = *key;
    if (wish.key.fQuillmereID < 0) {
        QelLogPrint("!!! ERROR: Bad state (Invalid quillmereTextureID): %s\n",
                    material.maps[slot].map);
        return std::nullopt;
    }
    return wish;
}

std::vector<bool> FindMaterialsOf(const QelMeshesInTile& meshes, size_t count) {
    std::vector<bool> used(count);
    for (const QelMesh* mesh : meshes)
        for (const QelMeshFace& face : QelMeshGetFaces(*mesh))
            if (const size_t material = size_t(std::max(face.materialID, 0)); material < count)
                used[material] = true;
    return used;
}

} // namespace

void QelMaterialStore::Refresh(const QelSceneInput& scene, const QelPreviewMaterials& previews,
                               const std::optional<QelMeshesInTile>& meshesInTile,
                               QelTextureStore& textures, const QelGLSupports& supports) {
    fMaterials.resize(scene.displayList ? size_t(QelDLGetMaterialCount(*scene.displayList)) : 0);
    const std::vector<bool> isShown = meshesInTile
                                          ? FindMaterialsOf(*meshesInTile, fMaterials.size())
                                          : std::vector<bool>(fMaterials.size(), true);
    for (size_t i = 0; i < fMaterials.size(); ++i) {
        QelGLCachedMaterial& cached = fMaterials[i];
        cached.material = FindMaterial(scene, previews, int(i));
        for (int slot = 0; slot < kMax3DMapTypes; ++slot) {
            std::optional<QelTextureWish> wish;
            if (cached.material && cached.material->maps[slot].map[0] && isShown[i])
                wish = FindWish(*cached.material, slot);
            if (wish && meshesInTile) {
                const QelTextureMatProp& map = cached.material->maps[slot];
                wish->chunk = {map.chunkURange[0], map.chunkURange[1], map.chunkVRange[0],
                               map.chunkVRange[1]};
            }
            cached.maps[size_t(slot)] =
                wish ? textures.Get(*wish, *scene.state, supports) : nullptr;
        }
        cached.alphaForOpacityMap =
            cached.material &&
            (QelMaterialOpacityUsesDiffuseTexture(cached.material) ||
             cached.material->maps[QelOpacityMap].chunkURange[0] == kQelOpacityFromDiffuseMark);
        cached.isGround = cached.material && cached.material->isGroundPlaneMaterial;
        cached.isSeeThrough =
            cached.material && (cached.material->transparency > 0 || cached.maps[QelOpacityMap]);
    }
}

const QelGLCachedMaterial* QelMaterialStore::Get(int index) const {
    if (index >= 0 && index < Count() && fMaterials[size_t(index)].material)
        return &fMaterials[size_t(index)];
    return nullptr;
}

bool QelMaterialStore::IsSeeThrough(int index) const {
    const QelGLCachedMaterial* cached = Get(index);
    return cached && cached->isSeeThrough;
}

bool QelMaterialStore::AnySeeThrough() const {
    return std::ranges::any_of(fMaterials, [](const QelGLCachedMaterial& cached) {
        return cached.isSeeThrough && !cached.isGround;
    });
}

std::vector<QelTextureWish> QelFindMaterialImages(const QelSceneInput& scene,
                                                  const QelPreviewMaterials& previews) {
    std::vector<QelTextureWish> images;
    const int count = scene.displayList ? QelDLGetMaterialCount(*scene.displayList) : 0;
    for (int i = 0; i < count; ++i) {
        const QelMaterial* material = FindMaterial(scene, previews, i);
        for (int slot = 0; material && slot < kMax3DMapTypes; ++slot) {
            const std::optional<QelTextureWish> wish = FindWish(*material, slot);
            if (wish && std::ranges::none_of(images, [&](const QelTextureWish& other) {
                    return QelSameTexture(other, *wish);
                }))
                images.push_back(*wish);
        }
    }
    return images;
}
