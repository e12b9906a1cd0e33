#include "gl/materials/QelMapTexture.h"

#include <cstring>

#include "gl/cache/QelMaterialStore.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelMaterial.h"

std::optional<QelMapTexture> QelFindMapTexture(const QelSceneInput& scene,
                                               const QelGLCachedMaterial& material,
                                               QelMapType slot) {
    const QelTextureMatProp& map = material.material->maps[slot];
    const QelTextureOverride* other = scene.textureOverride;
    if (other && map.map[0] && !std::strncmp(other->map, map.map, sizeof map.map - 1))
        return QelMapTexture{other->texture, QelSSEMatrix::Identity()};
    const QelTextureStore::Ref& texture = material.maps[slot];
    if (!texture) return std::nullopt;
    return QelMapTexture{texture->GLID(), texture->Placement(map)};
}
