// The keys that identify a material's textures to the host.
#pragma once

#include <optional>

#include "records/QelMaterial.h"
#include "records/QelTextureKey.h"

// The key of a map slot; none if the slot has no map.
std::optional<QelTextureKey> QelMaterialGetTextureKey(const QelMaterial* material, int slot);

bool QelTextureKeyEquals(const QelTextureKey& a, const QelTextureKey& b);

// Whether the opacity is the alpha of the diffuse texture.
bool QelMaterialOpacityUsesDiffuseTexture(const QelMaterial* material);
