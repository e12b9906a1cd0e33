#include "scene/contents/QelSceneNodes.h"

#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

namespace {

QelSSEMatrix PlacementOf(const QelAnimation& node) {
    return node.hasPlacement && !IsZero(node.placement) ? node.placement : kQelIdentity;
}

} // namespace

QelSceneNodes::QelSceneNodes(QelAnimation* first) : fByName(first) {
    for (const QelAnimation* node = first; node; node = node->next)
        fById.try_emplace(node->nodeId, node);
}

const QelAnimation* QelSceneNodes::ParentOf(const QelAnimation& node) const {
    if (node.parentId == kQelNoAnimationParent) return nullptr;
    const auto parent = fById.find(node.parentId);
    return parent == fById.end() ? nullptr : parent->second;
}

QelSSEMatrix QelSceneNodes::MatrixOf(const QelMesh& mesh) const {
    if (mesh.hasObjectMatrix) return mesh.objectMatrix;
    const QelAnimation* node = Find(mesh.name);
    if (!node || mesh.meshKind == kQelMeshGroundPlane) return kQelIdentity;
    const QelSSEMatrix own = PlacementOf(*node);
    QelSSEMatrix place = own;
    size_t steps = fById.size();
    for (node = ParentOf(*node); node && steps; node = ParentOf(*node), --steps)
        place = PlacementOf(*node) * place;
    return node ? own : place; // parents in a circle place nothing
}

QelSSEMatrix QelSceneNodes::PlaceOf(const QelMesh& mesh) const {
    const QelAnimation* node = Find(mesh.name);
    const QelSSEMatrix matrix = MatrixOf(mesh);
    return node && node->hasPivot ? matrix * Translation(-node->pivot) : matrix;
}
