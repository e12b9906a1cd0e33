// The texture that a material wears in a slot of its maps.
#pragma once

#include <cstdint>
#include <optional>

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelMapType.h"

struct QelGLCachedMaterial;
struct QelSceneInput;

struct QelMapTexture {
    uint32_t texture;
    QelSSEMatrix placement; // from the texture coordinates of the mesh
};

// None without a map, or when its image can't be shown.
std::optional<QelMapTexture> QelFindMapTexture(const QelSceneInput& scene,
                                               const QelGLCachedMaterial& material,
                                               QelMapType slot);
