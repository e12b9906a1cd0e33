// The keys by which the host knows the textures of a material.
#pragma once

#include <optional>

#include "records/QelMaterial.h"
#include "records/QelTextureKey.h"

// The key of a map slot; none when the slot has no map.
std::optional<QelTextureKey> QelMaterialGetTextureKey(const QelMaterial* material, int slot);

bool QelTextureKeyEquals(const QelTextureKey& a, const QelTextureKey& b);

// Whether the opacity comes from the alpha of the diffuse texture.
bool QelMaterialOpacityUsesDiffuseTexture(const QelMaterial* material);
