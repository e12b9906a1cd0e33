// The meshes that rays are followed into: those whose geometry has an object attached, a volume.
// Meshes come and go between renders; render threads only look.
#pragma once

#include "zyn/math/Vector.h"
#include "zyn/ray/MeshSet.h"

namespace ZYN {

void RegisterTransformedMesh(const TransformedGeometry* mesh);
void UnregisterTransformedMesh(const TransformedGeometry* mesh);

// Adds the meshes whose unit cube, as it stands in the world, contains the point.
void CollectMeshesContainingPoint(const float4& point, MeshSet* out);

} // namespace ZYN
