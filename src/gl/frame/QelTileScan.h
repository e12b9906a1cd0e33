// Finds the meshes that a tile of a large picture shows, so that only they are drawn and get
// textures.
#pragma once

#include <optional>
#include <vector>

struct QelDrawBuffer;
struct QelMesh;
struct QelSceneInput;

using QelMeshesInTile = std::vector<const QelMesh*>; // sorted by address

// None unless the document is rendered in tiles. Ground planes don't count.
std::optional<QelMeshesInTile> QelFindMeshesInTile(const QelSceneInput& scene,
                                                   const QelDrawBuffer& buffer);
