#include "scene/contents/QelSceneNodes.h"

#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

QelSceneNodes::QelSceneNodes(QelAnimation* first) : fByName(first) {
    for (QelAnimation* node = first; node; node = node->next)
        fById.try_emplace(node->nodeId, node);
}

QelAnimation* QelSceneNodes::ParentOf(const QelAnimation& node) const {
    if (node.parentId == kQelNoAnimationParent) return nullptr;
    const auto parent = fById.find(node.parentId);
    return parent == fById.end() ? nullptr : parent->second;
}

QelAnimation* QelSceneNodes::RootOf(QelAnimation* node) const {
    for (size_t steps = 0; steps <= fById.size(); ++steps) {
        QelAnimation* parent = ParentOf(*node);
        if (!parent) return node;
        node = parent;
    }
    return nullptr;
}

QelSSEMatrix QelSceneNodes::PlacementOf(const QelAnimation& node) {
    return node.hasPlacement && !IsZero(node.placement) ? node.placement : kQelIdentity;
}

QelSSEMatrix QelSceneNodes::MatrixOf(const QelMesh& mesh) const {
    if (mesh.hasObjectMatrix) return mesh.objectMatrix;
    QelAnimation* node = Find(mesh.name);
    if (!node || mesh.meshKind == kQelMeshGroundPlane) return kQelIdentity;
    QelSSEMatrix place = PlacementOf(*node);
    if (!RootOf(node)) return place; // parents in a circle place nothing
    while ((node = ParentOf(*node)))
        place = PlacementOf(*node) * place;
    return place;
}

QelSSEMatrix QelSceneNodes::PlaceOf(const QelMesh& mesh) const {
    const QelAnimation* node = Find(mesh.name);
    const QelSSEMatrix matrix = MatrixOf(mesh);
    return node && node->hasPivot ? matrix * Translation(-node->pivot) : matrix;
}
