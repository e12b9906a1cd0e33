#include "zyn/geometry/TransformedMeshes.h"

#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

static MeshSet gMeshes;

void RegisterTransformedMesh(const TransformedGeometry* mesh) { gMeshes.insert(mesh); }

void UnregisterTransformedMesh(const TransformedGeometry* mesh) { gMeshes.erase(mesh); }

void CollectMeshesContainingPoint(const float4& point, MeshSet* out) {
    for (const TransformedGeometry* mesh : gMeshes) {
        const float4 p = transform(point, mesh->getInverse());
        if (p.x >= 0 && p.x <= 1 && p.y >= 0 && p.y <= 1 && p.z >= 0 && p.z <= 1) out->insert(mesh);
    }
}

} // namespace ZYN
