// The keys by which the host knows the textures of a material.
#pragma once

#include "records/QelMaterial.h"
#include "records/QelTextureKey.h"

// The key of a map slot. False, with a key that names no texture, when the slot has no map.
bool QelMaterialGetTextureKey(QelTextureKey* key, const QelMaterial* material, int slot);

bool QelTextureKeyEquals(const QelTextureKey& a, const QelTextureKey& b);

// Whether the opacity comes from the alpha of the diffuse texture.
bool QelMaterialOpacityUsesDiffuseTexture(const QelMaterial* material);
