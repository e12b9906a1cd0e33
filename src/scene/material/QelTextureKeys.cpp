#include "scene/material/QelTextureKeys.h"

#include <cstring>

bool QelMaterialGetTextureKey(QelTextureKey* key, const QelMaterial* material, int slot) {
    memset(key, 0, sizeof(*key));
    key->fQuillmereID = -1;
    if (!material || slot < 0 || slot >= kMax3DMapTypes) return false;

    const QelTextureMatProp& map = material->maps[slot];
    if (!map.map[0]) return false;
    key->fQuillmereID = map.textureID;
    memcpy(key->name, map.textureName, strnlen(map.textureName, sizeof(map.textureName) - 1));
    return true;
}

bool QelTextureKeyEquals(const QelTextureKey& a, const QelTextureKey& b) {
    if (a.fQuillmereID != b.fQuillmereID) return false;
    if (strncmp(a.name, b.name, sizeof(a.name) - 1)) return false;
    if (!a.isSubRect || !b.isSubRect) return !a.isSubRect && !b.isSubRect;
    return a.uRange[0] == b.uRange[0] && a.uRange[1] == b.uRange[1] && a.vRange[0] == b.vRange[0] &&
           a.vRange[1] == b.vRange[1];
}

bool QelMaterialOpacityUsesDiffuseTexture(const QelMaterial* material) {
    QelTextureKey diffuse, opacity;
    return QelMaterialGetTextureKey(&diffuse, material, QelDiffuseMap) &&
           QelMaterialGetTextureKey(&opacity, material, QelOpacityMap) &&
           QelTextureKeyEquals(diffuse, opacity);
}
