#include "scene/material/QelTextureKeys.h"

#include <cstring>

std::optional<QelTextureKey> QelMaterialGetTextureKey(const QelMaterial* material, int slot) {
    if (!material || slot < 0 || slot >= kMax3DMapTypes) return std::nullopt;
    const QelTextureMatProp& map = material->maps[slot];
    if (!map.map[0]) return std::nullopt;
    QelTextureKey key = {};
    key.fQuillmereID = map.textureID;
    memcpy(key.name, map.textureName, strnlen(map.textureName, sizeof(map.textureName) - 1));
    return key;
}

bool QelTextureKeyEquals(const QelTextureKey& a, const QelTextureKey& b) {
    if (a.fQuillmereID != b.fQuillmereID) return false;
    if (strncmp(a.name, b.name, sizeof(a.name) - 1)) return false;
    if (!a.isSubRect || !b.isSubRect) return !a.isSubRect && !b.isSubRect;
    return a.uRange[0] == b.uRange[0] && a.uRange[1] == b.uRange[1] && a.vRange[0] == b.vRange[0] &&
           a.vRange[1] == b.vRange[1];
}

bool QelMaterialOpacityUsesDiffuseTexture(const QelMaterial* material) {
    const auto diffuse = QelMaterialGetTextureKey(material, QelDiffuseMap);
    const auto opacity = QelMaterialGetTextureKey(material, QelOpacityMap);
    return diffuse && opacity && QelTextureKeyEquals(*diffuse, *opacity);
}
