// The materials of the display list with their maps on the graphics card.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "gl/cache/QelTextureStore.h"
#include "gl/frame/QelTileScan.h"
#include "records/QelMaterial.h"

class QelPreviewMaterials;
struct QelSceneInput;

struct QelGLCachedMaterial {
    // The host's, or what a preview shows in its place. Valid until the next Refresh().
    const QelMaterial* material = nullptr;
    // By QelMapType. Null: no map, or none that can be shown.
    std::array<QelTextureStore::Ref, kMax3DMapTypes> maps;
    bool alphaForOpacityMap = false; // the opacity is the alpha of its image
    bool isSeeThrough = false;       // light passes through it somewhere
    bool isGround = false;
};

class QelMaterialStore {
public:
    // Before each frame. Fetches the images that aren't there yet. With `meshesInTile` the picture
    // is a tile of a large one: only their materials get images, and only the parts that the tile
    // shows.
    void Refresh(const QelSceneInput& scene, const QelPreviewMaterials& previews,
                 const std::optional<QelMeshesInTile>& meshesInTile, QelTextureStore& textures,
                 const QelGLSupports& supports);
    void Clear() { fMaterials.clear(); }

    // Null for an index outside the display list's materials.
    const QelGLCachedMaterial* Get(int index) const;
    int Count() const { return int(fMaterials.size()); }

    // Valid also after the host freed its materials.
    bool IsSeeThrough(int index) const;
    bool AnySeeThrough() const; // but for the ground, which has a pass of its own

private:
    std::vector<QelGLCachedMaterial> fMaterials;
};

// The images of all materials, each of them once.
std::vector<QelTextureWish> QelFindMaterialImages(const QelSceneInput& scene,
                                                  const QelPreviewMaterials& previews);
