#include "gl/surface/QelWornTexture.h"

#include <cstring>

#include "gl/cache/QelMaterialStore.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelMaterial.h"

std::optional<QelWornTexture> QelFindWornTexture(const QelSceneInput& scene,
                                                 const QelGLCachedMaterial& material,
                                                 QelMapType slot) {
    const QelTextureMatProp& map = material.material->maps[slot];
    const QelTextureOverride* other = scene.textureOverride;
    if (other && map.map[0] && !std::strncmp(other->map, map.map, sizeof map.map - 1))
        return QelWornTexture{other->texture, QelSSEMatrix::Identity()};
    const QelTextureStore::Ref& texture = material.maps[slot];
    if (!texture) return std::nullopt;
    return QelWornTexture{texture->GLID(), texture->Placement(map)};
}
